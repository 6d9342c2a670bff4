#pragma once

#include "blocks/drives/control_unit.h"

enum TMotorAlarm : quint8 { maRunsUnasked = 2, maStoppedUnasked, maNoStart, maNoStop };

// An electric motor. Without a running signal it counts as running once its control time has passed.
class TMotor final : public TFBType<TMotor, TUlu> {
public:
    TBool AutoBaseSt;

    static TTypeDesc Describe();
    QString CheckConfig() override;
    void ServeStartMode() override;

protected:
    void EstimateState() override;
    void Supervise() override;
    void HoldOutputs() override;
    void HoldBase();
    bool Turns() const override { return !BaseSt || !Holds(); }  // or else it runs when nobody decides
};
