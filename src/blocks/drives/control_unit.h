// A local control unit: a piece of equipment with one or two outputs, a local/remote key, a readiness signal, an inner
// fault signal, interlocks and up to two end sensors. Motors, valves and other drives differ only in how they judge
// their state and supervise a move; what an operator, the program and the interlocks may order is decided here.
//
// Every drive serves in the same order: simulation switch, travel and state estimates, modes, supervision, status.
// A drive that runs on the lower level only shows its status. A cycle that throws counts as an inner fault: the outputs
// go off, and the drive stays out of order until somebody clears its alarm.
#pragma once

#include "blocks/drives/discrete_output.h"

enum TUluMode : quint8 { umNotReady, umLocal, umStart, umAlarm, umForced, umInterlock, umManual, umAuto };
enum TBaseMode : quint8 { bmOnlyAuto, bmOnlyManual, bmPreferAuto, bmPreferManual, bmOnlyLocal, bmLocalInterlock };
// What people last chose under a restriction that only prefers a mode.
enum TSaveMode : quint8 { svUnknown, svPreferAutoManual, svPreferAutoAuto, svPreferManualManual, svPreferManualAuto };

// The field State. A valve is closed when off; only the regulating valve has the last two.
enum TUluState : quint8 { usOff, usStarting, usOn, usStopping, usRegulates, usRegulationPause };

enum TUluCommand : quint8 {
    ucNone,
    ucAuto,
    ucManual,
    ucStart,
    ucStop,
    ucToRepair,
    ucFromRepair,
    ucFromLocal,
    ucClearAlarms,
};
extern const TValueNames UluModes, UluStates;

constexpr quint8 anInnerFault = 1;      // the alarm that AL_IN raises in every unit
constexpr quint8 anStoppedUnasked = 3;  // of every motor
constexpr quint8 anNotOff = 5;          // of every motor and gate: it has not stopped, or not closed

class TUlu : public TFBType<TUlu, TDoFB> {
public:
    qint32 CTm = 800;
    TBool SSF, GS, Dir;  // last stable state, whether a move runs, where the unit is ordered to
    TTickTimer Tmr;
    quint8 Mode = umNotReady;
    TBool Alm;
    quint8 AlarmNo = 0;
    TBool ILP;
    quint8 BaseMode = bmPreferAuto, SaveMode = 0;
    TBool EnaForce;
    quint8 State = 0;

    TIn<TBool> LSIn, RSIn, ALIn;  // always bound, to constants if need be
    TIn<TBool> S0In, S1In, IL0In, IL1In;
    TBool S0, S1;         // whether the unit stands at either end, by its sensor or else by the estimate
    qint32 PosTicks = 0;  // travel estimate: 0 is state 0, CTm is state 1

    static constexpr TTypeGroup Groups[] = {grControlUnits, grUnitsAndGroups, grUnitsAndPulses};
    static TTypeDesc Describe();
    const TRefInfo* RefInfo(int n) const override;
    void InitRefs() override;
    void Start() override;
    void Serve() override;
    void CommandToNU(int n) override;
    void ModuleLost(const TOutputs& its, const TOutputs& orderedOn) override;
    void PushIsLate() override;
    bool KnowsItsState() const override { return Mode != umStart; }
    TBool* Directive() override { return &ADir; }
    void ToldUnheard(bool on) override { stopIsDue = !on; }
    quint32 PlantRefModes() const override { return Sim & 2 ? quint32(Sim) & ~3u : RefModes; }
    bool SetsGoing(int n, const TFieldValue& kept) const override;
    QString CheckConfig() override;
    quint8 FieldAlarmState(int n) const override;

    // ── What the types replace
    virtual QString AlarmText() const;
    virtual void ServeStartMode() = 0;  // finds the initial state, then leaves the start mode by ApplyModeDirective
    virtual void SwitchSimulation() { SwitchSimulationTo(SimulatedTrust()); }
    virtual void SetState(bool stable, bool moving);
    virtual void StopSwitching();
    virtual void SetDirection(bool dir, bool force);
    // When an alarm has been cleared by "Автомат".
    virtual void ResumeOrder() { SetDirection(brokenOff.value_or(Dir), true); }
    virtual void EnterStartMode() {}
    virtual void SetMode(quint8 mode);
    virtual void ClearAlarm();
    virtual void SetAlarmNo(quint8 code);
    virtual bool DirectionDiffers(bool dir) const { return dir != Dir; }

    // The references that the logic also knows by their trust modes; 0 in a type that has none.
    int LocalKeyRef() const { return TypeInfo().FindRef<&TUlu::LSIn>(); }
    int ReadyRef() const { return TypeInfo().FindRef<&TUlu::RSIn>(); }

protected:
    virtual void ServeUnit();  // the whole cycle; Serve guards it
    virtual void StopOnFault();
    virtual void EstimateState() {}                       // S0 and S1, before the modes are served
    virtual void Supervise() {}                           // the ordered move, after them
    virtual void HoldOutputs() {}                         // sets the held outputs after a change of state or mode
    virtual qint64 TravelSpeed(bool) const { return 1; }  // of the estimate towards state 0 or 1

    // Outputs as wired; LS and AL_IN read False, RS True; no end sensors.
    static quint32 SimulatedTrust();
    static constexpr quint32 Trust(int ref, TTrustMode mode) { return quint32(mode) << (2 * ref - 2); }
    void SwitchSimulationTo(quint32 trustModes);
    bool Simulated() const override { return (Sim & 2) && SimPrj(); }
    // How a drive writes the outputs that it has beside DO0 and DO1: simulation moves nothing in the plant.
    void Switch(const TOut<TBool>& output, bool on) const {
        if (output && !Simulated()) *output = on;
    }
    // A motor, which may run on without an output: where a valve is left alone, it is stopped.
    virtual bool Turns() const { return false; }
    virtual bool RunsLeftAlone() const { return false; }  // in an alarm, too
    // Nothing in the plant waits for this unit to switch it off, so simulation may begin.
    virtual bool HasLetGo() const {
        return !(DO0 && *DO0) && !(DO1 && *DO1) && !OutputsBusy() && !(Turns() && (SSF || GS));
    }
    bool MayBegin();
    void ServeLogic();  // the cycle without UpdateStatusFlags
    bool ServeModes();  // commands, interlocks, modes; the result is Dir
    void ApplyModeDirective();
    void TakeOrderBack(quint8 mode);  // which nobody's orders outlive
    void UpdateTravel();
    void FollowTravelTime();         // the estimate keeps its place when CTm has changed
    void MoveEstimate(qint64 step);  // of the travel, by ticks of the applied directive
    void UpdateStatusFlags();
    void WithdrawCommand(TUluCommand command);  // from the menus, until the status is next updated
    void StartMove(bool there);                 // to the state opposite to SSF, which the signals may show already
    void BeginIn(bool state);                   // as found at the start; a move that was taken over goes on
    bool MovedFor(qint32 ticks) const { return qint64(Tmr.Elapsed()) >= ticks; }
    QString OutTypText(quint8 type) const;
    QString CheckAutoBaseSt(bool autoBaseSt) const;  // for the types that have this field
    QString CheckSpringTime(quint16 tmb) const;
    void ChangeTrust(int ref, TTrustMode from, TTrustMode to);
    static TRefInfo Changed(TRefInfo info, TRefAccess access, const QString& caption);

    // The torque switches of a valve. "oneWire": both references name the same signal. "tripped": which of them was the
    // alarm of the last cycle.
    struct TTorque {
        bool Closing, Opening;
    };
    TTorque ReadTorque(TTorque switches, bool oneWire, TTorque tripped) const;
    bool TakesMoves() const;  // an order to start or stop would be obeyed in this mode
    bool StopsOutOfOrder() const { return Mode == umNotReady && Turns() && SSF; }  // the first stop has not got through

    bool stopIsDue = false;  // by a sequence, when the start mode ends
    bool InnerFault() const { return cycleFailed || ALIn.Or(false); }

    TTickTimer travelTimer;
    bool pulsed = false;  // an output was busy in the last cycle

private:
    struct TInterlock {
        bool On, Dir;
    };
    TInterlock ReadInterlocks();
    void ServePass(qint32& command, TInterlock il);
    void ChangeTrustBy(qint32 command);
    void RecallState();
    bool InterlockMode() const { return Mode == umForced || Mode == umInterlock; }
    bool MayForce() const { return EnaForce || SecurityLevel() == smTuning; }
    bool MayBeAuto() const { return BaseMode == bmOnlyAuto || BaseMode == bmPreferAuto || BaseMode == bmPreferManual; }
    bool MayBeManual() const { return BaseMode >= bmOnlyManual && BaseMode <= bmPreferManual; }

    void StartToggle(bool to, bool there);
    void Push(bool to);

    bool cycleFailed = false;
    std::optional<bool> brokenOff;  // where the present alarm found the drive on its way to
    qint32 realTravel = 0;          // where simulation has left the real unit
    qint32 knownCTm = 0;
    bool hears = false;  // all has been heard that the interlocks go by
};
