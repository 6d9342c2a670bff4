#pragma once

#include "blocks/drives/control_unit.h"

enum TMotorAlarm : quint8 {
    maRunsUnasked = 2,
    maStoppedUnasked,
    maNoStart,
    maNoStop,
    maEnteredUnasked,  // its running mode, with the starter off
    maLeftUnasked,
    maNotEntered,
    maNotLeft,
};

// An electric motor behind a starter. S0 is the contact that the starter reports by, S1 tells that the motor is in its
// running mode; where one of them is missing, it is reckoned from the time.
class TAnyMotor : public TUlu {
public:
    void ServeStartMode() override;

protected:
    void Supervise() override;
    bool Turns() const override { return true; }
    virtual bool InMode() const { return S1; }
    virtual qint32 StarterTime() const { return CTm; }  // until the contact must have told
    virtual void StarterTurned() {}                     // as the present move wants it
    bool ReadMode() const;                              // S1

private:
    void SuperviseMove(bool contact, bool inMode);
    void SuperviseRest(bool contact);
    bool ContactTells(bool arrived);
    bool PushIsOut() const;
};

// One whose contact tells all.
class TMotor : public TFBType<TMotor, TAnyMotor> {
public:
    TBool AutoBaseSt;

    static TTypeDesc Describe();
    QString CheckConfig() override;

protected:
    void EstimateState() override;
    void HoldOutputs() override;
    bool RunsLeftAlone() const override { return BaseSt && Holds(); }
};
