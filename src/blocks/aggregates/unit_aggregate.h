#pragma once

#include "blocks/drives/control_unit.h"
#include "engine/aggregate.h"

// A technological aggregate: to the rest of the plant its members are one control unit. Either one of them is the
// master, or the signals of the whole are named one by one.
class TUluAgr final : public TFBType<TUluAgr, TAgr> {
public:
    TUlu* MasterUlu = nullptr;
    TFB* GroupMode = nullptr;
    TIn<TBool> DirIn, SSFIn, GSIn;

    static TTypeDesc Describe();
    const TRefInfo* RefInfo(int n) const override { return TFB::RefInfo(n); }
    void InitRefs() override;
    void Serve() override;
    void ExecCommand(int n) override;
    QString CommandList(TCommandListKind kind) const override {
        return MasterUlu ? MasterUlu->CommandList(kind) : QString();
    }
    QString CheckConfig() override;

private:
    // The address of a status field: the master's field, else what its reference names, else a constant 0.
    template <auto Master, auto Input>
    static void* StateAt(TFB& fb);
    static void* ModeAt(TFB& fb);

    TIn<quint8> groupModeIn;
    TBool ownDirective, noState;
    quint8 noMode = 0;
};
