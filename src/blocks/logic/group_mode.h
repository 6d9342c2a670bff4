#pragma once

#include "blocks/logic/logic_condition.h"

class TUlu;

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
    void StartNext();  // starts the first drive that has not reached its state, if it is in automatic mode
    QString CheckConfig() override;
    QString ValueName(int n, const TFieldValue& value) const override;

private:
    // What a reference names, found out once and not in every cycle. A block of another kind is neither.
    struct TMember {
        bool IsBound = false;
        TUlu* Unit = nullptr;
        const TGroupMode* Group = nullptr;
    };

    bool IsInPlace(const TUlu& unit, size_t i) const;

    std::vector<TMember> units;
};
