// Motors whose starter reports by an auxiliary contact, apart from the unit that reports to be in its running mode.
#pragma once

#include "blocks/drives/motor.h"

class TStarterMotor : public TAnyMotor {
public:
    qint32 TAct = 200;
    quint16 TKB = 0;
    qint32 ContactPoint = 0;  // travel at which the contact is taken to change, when nothing is wired to it
    bool StarterOn = true;

    void Start() override;

protected:
    static TTypeDesc DescribeMotor(TFBKey key, std::vector<TFieldRow> fields, std::vector<TRefRow> refs);
    void EstimateState() override;
    void Supervise() override;
    qint32 StarterTime() const override { return TAct; }
    void StarterTurned() override;
};

class TMtr2 final : public TFBType<TMtr2, TStarterMotor> {
public:
    static TTypeDesc Describe();
};

// With two signals of the running mode: both must agree, unless either suffices.
class TMtr3 final : public TFBType<TMtr3, TStarterMotor> {
public:
    quint8 OneFromTwo = 0;
    TIn<TBool> S2In;
    TBool S2;

    static TTypeDesc Describe();
    void SwitchSimulation() override;

protected:
    void EstimateState() override;
    bool InMode() const override { return OneFromTwo ? S1 || S2 : S1 && S2; }
};
