// A regulating valve: an actuator with two outputs, end switches and a position sensor, brought to any position in
// short moves that allow for backlash and overrun. It compares the sensor with what the drive can have done, so it
// notices a stuck valve, a broken sensor or crossed switches, and it learns its own calibration while it works.
//
// Positions are codes of the sensor: FB0 closed, FB100 open. TLS tells what the drive does: 0 stands, 65535 takes up
// the backlash, 65534 coasts after a stop, anything else is the time of the running move.
#pragma once

#include "blocks/analog/channel.h"
#include "blocks/drives/control_unit.h"
#include "blocks/regulation/valve_limits.h"

class TIVC final : public TFBType<TIVC, TUlu> {
public:
    enum TTls : quint16 { tlStands = 0, tlCoasts = 65534, tlBacklash = 65535 };
    enum TProgramDirective : quint8 { pdClose, pdOpen, pdRegulate };
    enum TCommandNo : quint8 { ucHalt = 9, ucAllowRegulation };

    // Of the base, ADir has a third value here, and CTm is the time of travel, called TM.
    quint16 TLS = tlStands, TMB = 500;
    qint16 LowSP = -1;
    quint16 SPFB = 65535, FB = 0, TargetFB = 0;
    TBool RegLocked;
    quint16 FB0 = 6554, FB100 = 58982;
    qint16 SW = 262, Gap = 15;
    quint16 wDB = 524, wTOff = 284, wDFB = 786, wDOff = 1572, wDOn = 786, wNoReg = 2620, wLim = 1572, wTSW = 92;
    TBool AutoBaseSt;
    quint8 LockMode = 1;
    float DB = 1, Prec = 1, FBMin = 0, FBMax = 100;
    TBool AutoCorrect = true;
    float SP = 0, FBProc = 0;
    float kToff = 3.5, kDFb = 1.5, kDoff = 3, kDon = 1.5, kNoReg = 5, kLim = 3;

    TChannel Sensor;
    TIn<TBool> AMS0In, AMS1In;
    TOut<TBool> DO2;  // off: the spring pulls the valve to its base state
    TIvcLim* Limits = nullptr;

    // What the valve has measured about itself since the start.
    struct TMean {
        float Value = 0;
        qint32 Count = 0;
        void Take(double x);
    };
    struct TLearnt {
        TMean FB0, FB100, TM, SW, Gap;
        TMean MoveError;  // ticks by which a move missed its time
        TMean Overshoot;  // codes left over by a move
    } Learnt;

    TIVC();
    static TTypeDesc Describe();
    void InitRefs() override;
    void Start() override;
    void ExecCommand(int n) override;
    void CommandToNU(int n) override;
    QString ValueName(int n, const TFieldValue& value) const override;
    QString ValueIdent(int n, const TFieldValue& value) const override;
    QString CheckConfig() override;

    QString AlarmText() const override;
    void ServeStartMode() override;
    void SwitchSimulation() override;
    void SetState(bool stable, bool moving) override;
    void StopSwitching() override;
    void SetDirection(bool dir, bool force) override;
    void SetMode(quint8 mode) override;
    void ClearAlarm() override;
    void SetAlarmNo(quint8 code) override;
    void ResumeOrder() override;
    // A set point could lead the valve away from where an interlock wants it, so the interlock takes the mode even if
    // the valve is there.
    bool DirectionDiffers(bool dir) const override { return regulating || !RegLocked || TUlu::DirectionDiffers(dir); }

    float CodeToValue(int code) const;
    qint64 LastTravelTime() const { return Tmr.Elapsed(); }

protected:
    void FieldWritten(int n) override;
    void ServeUnit() override;
    void StopOnFault() override;
    void HoldOutputs() override;
    bool HasLetGo() const override { return TUlu::HasLetGo() && !(DO2 && *DO2); }
    qint64 TravelSpeed(bool dir) const override;

private:
    enum TZone : quint8 { znUnknown = 14 };  // 0..13: where the valve is and what its switches say
    enum TMotion : quint8 {
        mnNone,
        mnClosed,
        mnOpening,
        mnOpeningLong,
        mnOpen,
        mnRegulating,
        mnClosing,
        mnClosingLong,
        mnTooEarly,  // to judge
    };
    enum TMove : quint8 {
        mvNone,
        mvClose,
        mvRegulate,
        mvOpen,
        mvIfStopped
    };  // 4..6: the same three, only with an alarm
    enum TPart : quint8 { paClosed, paMiddle, paOpen };

    int Span() const { return int(FB100) - FB0; }
    TPart PartOf(int code) const;
    bool MeansClosed(int code) const { return code <= FB0 + wNoReg; }
    bool MeansOpen(int code) const { return code >= FB100 - wNoReg; }
    bool AtEnd(bool open) const { return open ? S1 && PartOf(FB) == paOpen : S0 && PartOf(FB) == paClosed; }
    bool BesideEnd() const;
    // The drive leaves that end, whose switch may still be on; it waits for the pause before a reversal.
    bool Leaves(bool open) const { return lastDirective == (open ? drSet0 : drSet1); }
    bool Reverses() const { return lastDirective == drClrOuts && Tmr.Running(); }
    qint64 CodesIn(qint64 ticks) const;  // how far the drive goes in a time, and how long it takes for a distance
    qint64 TicksFor(qint64 codes) const;
    int CoastTime() const;  // how long a stopped valve may go on moving

    // Set point and calibration
    void RecalcZones();
    void FollowTarget();
    quint16 SetPointCode();
    void ApplySetPoint(bool fromServe);
    void OrderEnd(bool open);
    void DirectProgram();
    void ServeCommands();
    void ShowStatus();
    void Learn();
    void ApplyLearnt();

    // Where the valve is
    void EstimateTravel();
    bool TakeSample();
    bool FaultOrTorque() const;  // the present alarm outranks what the valve finds about its motion
    void CheckSensor(int measured);
    void ReadEndSwitches();
    void UpdateZone();
    void TimeMotion();

    // Moves
    void GoTo(quint8 move);
    void EnterRegulation();
    void BeginMove(bool open, bool toEnd);
    void PlanMove(bool commanded);
    void RequestMove(bool commanded);
    void SuperviseMove();
    void MoveToSetPoint();
    void ServeEnds();
    void CheckArrival();
    void AdvancePosition(int low, int high);
    quint16 MoveTime() const;  // for TLS
    quint16 TimeAtStop() const;
    void ServeTorque();
    void TorqueEvent(bool active, quint8 code);
    quint8 MotionNow() const;
    void JudgeMotion();
    void StopHere(bool alarmed);

    const TFB* module = nullptr;  // the sensor's input module; the next two are its fields
    const TBool* dataArrived = nullptr;
    const TBool* noData = nullptr;

    bool fresh = false;                                         // a new sample in this cycle
    int estimate = 0;                                           // the previous sample plus the travel since then
    int driftReference = 0, motionReference = 0;                // positions at the last stop, and when TLS last changed
    qint64 budget = 0, initialBudget = 0, referenceBudget = 0;  // ticks for the running move
    quint8 zone = znUnknown, previousZone = znUnknown, sampledZone = znUnknown, motion = mnNone;
    bool regulating = false;  // sent to a position between the ends
    bool planRequested = false, stopRequested = false, springReturns = false, servesModes = false;
    bool deadBandMove = false;
    bool endBySetPoint = false;  // the pending command comes from the set point alone
    float enteredSP = NAN;       // by people or a command, not by a regulator that is wired to SP
    bool springMoved = false;    // since the last sample
    quint8 previousAlarm = 0;
    quint16 knownTarget = 0, knownSPFB = 65535;  // as the last cycle left them
    float knownSP = 0;
    TTickTimer sampleTimer, standTimer, correctTimer;

    // What the learning compares, from the last change of TLS.
    struct {
        quint16 TLS = tlStands, TLSBefore = tlStands, FB = 0;
        quint8 State = 0;
    } seen;
    int strokeStart = 0;  // 0: not known
    int coastStart = 0;
};
