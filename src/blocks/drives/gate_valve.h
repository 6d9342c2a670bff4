#pragma once

#include "blocks/drives/control_unit.h"

// A motorised gate valve with two end switches and, where there are two outputs, two torque switches that trip when the
// gate meets resistance. S0 is the closed end, S1 the open one.
class TVLV2 final : public TFBType<TVLV2, TUlu> {
public:
    qint32 TOff = 200;
    TBool Ena1KB;
    quint8 EnaRclk0 = 0;
    quint16 TKB = 0, TMB = 500;
    TBool AutoBaseSt;
    TIn<TBool> AMS0In, AMS1In;

    static TTypeDesc Describe();
    const TRefInfo* RefInfo(int n) const override;
    void InitRefs() override;
    void Start() override;
    QString CheckConfig() override;
    quint8 FieldAlarmState(int n) const override;

    void ServeStartMode() override;
    void EnterStartMode() override;
    void SwitchSimulation() override;
    void SetState(bool stable, bool moving) override;
    void StopSwitching() override;
    void SetAlarmNo(quint8 code) override;

protected:
    void ServeUnit() override;
    void EstimateState() override;
    void Supervise() override;
    void HoldOutputs() override;
    qint64 TravelSpeed(bool dir) const override;

private:
    void TorqueEvent(bool active, bool dir, quint8 code);
    void TorqueWhileMoving(bool active, bool dir, quint8 code);
    void SuperviseRest();
    void SuperviseMove();
    void RollBack(qint64 moved);
    void DistrustStuckSwitch();
    bool RollsBack() const { return EnaRclk0 > 0 && SSF && GS; }
    bool TorqueAlarm() const;
    bool TrustsBothEnds() const;

    TTorque torque{};
    bool outputOrders = false;  // when the start mode ends, the gate goes where its held output wants it
    bool fastMove = false;      // the spring pulls the gate to its base position
    quint8 previousAlarm = 0;
    qint32 rollBackTime = 0;
    qint64 rollBackDeadline = 0;  // 0: no roll-back runs
    int rollBacks = 0;
};
