#pragma once

#include "engine/aggregate.h"

// An aggregate whose like members form the rows of a table; one row is active.
class TTableAgr : public TFBType<TTableAgr, TAgr> {
public:
    quint16 iRow = 0;  // from 1; 0: none

    static TTypeDesc Describe();
    void InitRefs() override;
    void Start() override;
    void Done() override;
    void ExecCommand(int n) override;

    void CollectRows();
    const std::vector<TFB*>& Rows() const { return rows; }
    QString RowNames() const;  // each followed by "/"
    QStringList RowPaths() const;

protected:
    std::vector<TFB*> rows;
};
