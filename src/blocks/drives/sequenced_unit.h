#pragma once

#include "blocks/calc/sequence.h"
#include "blocks/drives/control_unit.h"

// A control unit whose drive is a step sequence. Four steps stand for its states: parked, starting, working, stopping.
// An order sends the sequence to the starting or the stopping step; the programs of its steps do the rest.
class TSfcUlu final : public TFBType<TSfcUlu, TUlu>, public TSFCOwner {
public:
    TSFCBlock Block;

    static TTypeDesc Describe();
    TSFCBlock& SfcBlock() override { return Block; }
    const TRefInfo* RefInfo(int n) const override { return TFB::RefInfo(n); }
    void InitRefs() override;
    void Start() override;
    void ServeStartMode() override;
    bool KnowsItsState() const override { return true; }  // it begins at rest
    QString ValueName(int n, const TFieldValue& value) const override;
    QString CheckConfig() override;

protected:
    void ServeUnit() override;
    void Supervise() override;

private:
    enum TPhase : quint8 { phNone, phParked, phStarting, phWorking, phStopping };
    static bool Runs(TPhase phase) { return phase == phStarting || phase == phWorking; }
    void ReadPhase();
    void ShowPhase();
    void Lead(TPhase to);

    int steps[5] = {};  // the member that stands for each phase
    TPhase phase = phNone;
    bool hasWorked = false;  // since it was last parked
    TBool faulty;            // sends the sequence to its interlock step
};
