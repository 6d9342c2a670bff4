#pragma once

#include "engine/data_container.h"

// A value that an operator enters; the kind of value is the project's choice. One cycle after an entry Edited is True.
class TFBDataInp final : public TFBType<TFBDataInp, TFB> {
public:
    quint8 DataType = fdtFloat;
    TFieldCell XT;
    TBool Edited;
    TIn<TBool> Enabled;

    static TTypeDesc Describe();
    void Start() override { entered = Edited = false; }
    void Serve() override;
    void ExecCommand(int) override { Enter(); }
    void CommandToNU(int) override { Enter(); }
    QString CheckConfig() override;

protected:
    void FieldWritten(int n) override;
    const TFieldInfo* OwnFieldInfo(int n) const override;

private:
    void Enter();
    TStorage Kind() const { return DataType < StorageCount ? TStorage(DataType) : fdtUnknown; }

    TBool entered;
    mutable TFieldInfo value;
};
