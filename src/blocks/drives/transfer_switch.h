#pragma once

#include "blocks/drives/control_unit.h"

// Automatic transfer between two drives that do one job: a duty pump and its reserve. To the operator the pair is one
// unit. It orders its drives about only by their automatic directive, so a drive takes part while it is in "Автомат".
class TABP final : public TFBType<TABP, TUlu> {
public:
    enum TPhase : quint8 { phSteady, phOverlap, phSettle };

    TBool PriorLU;  // False: the first unit has priority
    qint32 TCircle = 360000;
    quint8 PriPrcnt = 50;
    TBool OnOffSeq = true;  // start the other unit before the running one stops
    qint32 RegTime = 1000, TPair = 5000;
    TUlu *LU1 = nullptr, *LU2 = nullptr;
    quint8 Phase = phSteady;  // of a change-over

    static TTypeDesc Describe();
    void Constructed() override { CTm = 2000; }
    const TRefInfo* RefInfo(int n) const override { return TFB::RefInfo(n); }
    void InitRefs() override;
    void Start() override;
    QString CheckConfig() override;
    void ServeStartMode() override;
    void SetAlarmNo(quint8 code) override;
    void ModuleLost(const TOutputs& its, const TOutputs& orderedOn) override;

protected:
    void ServeUnit() override;
    bool Turns() const override { return true; }

private:
    void ReadUnits();
    void WatchPair();
    void WatchRunningUnit();
    void SuperviseOff();
    void SuperviseOn();
    void SuperviseStart();
    void SuperviseStop();
    void Steady();
    void ChangeOver();
    void BeginChange(bool toSecond);
    void SetGroupState(bool stable, bool moving);
    void FallOffTogether();
    void Order(bool first, bool second);
    void OrderOne(bool second) { Order(!second, second); }
    bool Pending(const TUlu& unit) const { return unit.Mode == umAuto && (unit.GS || unit.ADir != unit.SSF); }
    bool AnyPending() const { return Pending(*LU1) || Pending(*LU2); }
    bool Runs(const TUlu& unit) const { return unit.SSF != unit.GS; }

    TBool groupIsLocal, groupIsReady;  // stand in for a key and a readiness signal
    bool runs1 = false, runs2 = false, auto1 = false, auto2 = false;
    bool target = false, current = false;  // the unit that shall run, and the last that ran alone; true is the second
    bool unasked = false;                  // the group was last ordered to stand: a unit that runs does so by hand
    TTickTimer pairTimer, runTimer;
    TTickTimer lost1, lost2;  // since a unit's module was found to have lost its power
};
