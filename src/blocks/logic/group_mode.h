#pragma once

#include "blocks/logic/logic_condition.h"

// The summary of a group of drives: whether any of them is out of order, local, interlocked or in alarm, and whether
// all of them are on or in automatic mode. Groups may hold groups.
class TGroupMode final : public TFBType<TGroupMode, TLogicCond> {
public:
    TBool NRstate, LocState, AlmState, AutoState, OnState;
    quint32 NRbitStates = 0, LocBitStates = 0, AlmBitStates = 0, AutoBitStates = 0, OnBitStates = 0;
    quint8 Mode = 0;

    static TTypeDesc Describe();
    const TRefInfo* RefInfo(int n) const override;
    void InitRefs() override;
    void Serve() override;
    QString CheckConfig() override;
    QString ValueName(int n, const void* value) const override;

private:
    std::vector<TFB*> units;
};
