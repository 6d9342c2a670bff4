// The modes of a control unit, and who may give it orders: commands, interlocks, the local key, faults and the program.
#include "blocks/drives/control_unit.h"

void TUlu::Serve() {
    if (Command == ucClearAlarms) cycleFailed = false;
    try {
        ServeUnit();
    } catch (...) {
        if (RunsElsewhere()) throw;
        StopOnFault();
        if (!std::exchange(cycleFailed, true)) throw;  // told once for each attempt to work
    }
}

// Uses nothing that computes with tunings, since those may be what has failed.
void TUlu::StopOnFault() {
    SwitchOutputsOff();
    Command = ucNone;
    Mode = umNotReady;
    if (Turns())
        SetDirection(false, true);  // its starter may hold itself
    else
        Dir = SSF;
    GS = false;
    Tmr.Stop();
    AlarmNo = anInnerFault;
    Alm = true;
    UpdateStatusFlags();
}

void TUlu::ServeUnit() {
    ServeLogic();
    UpdateStatusFlags();
}

void TUlu::ServeLogic() {
    SwitchSimulation();
    if (RunsElsewhere() || !MayBegin()) return;
    UpdateTravel();
    if (!Ok) RecallState();
    EstimateState();
    if (OutTyp == otReversing && OutputsBusy() && Tmr.Running()) Tmr.Start();  // a pause is no time of the move
    ServeModes();
    Supervise();
    // What is shown as standing is not held on, whoever has switched that output on.
    if (OutTyp == otSolenoid && Mode != umStart && !SSF && !Dir && !BaseSt && DO0 && *DO0) SetDirective(drSupport0);
    // A motor's order is taken back in the cycle of its alarm, or somebody could clear that before.
    if (!Alm || Mode < umForced || !Turns()) return;
    SetMode(umAlarm);
    Supervise();
}

// A contact seems to be open until its module answers. Whoever stops or repairs a drive waits for nobody, and a start
// would come when nobody reckons with it.
bool TUlu::MayBegin() {
    if (Ok || Simulated() || Command == ucStop || Command == ucToRepair) return true;
    if (Command == ucStart || Command == ucFromRepair) ChangeTrustBy(std::exchange(Command, ucNone));
    return HasHeard(*this, false);
}

// What has not been heard yet starts nothing, and stops nothing that may be running. The program of an interlock may
// follow a cycle later.
TUlu::TInterlock TUlu::ReadInterlocks() {
    const bool heard = std::exchange(hears, hears || HasHeard(*this));
    const bool runsOn = Command != ucStart && (Dir || !KnowsItsState());
    const bool il0 = IL0In.Or(false) && (heard || !runsOn), il1 = IL1In.Or(false) && heard;
    return {il0 || il1, il0 && il1 ? bool(ILP) : il1};
}

bool TUlu::ServeModes() {
    if (!Ok) {
        travelTimer.Start();
        Tmr.Reset();
        Mode = umNotReady;
        SetMode(umStart);
        Ok = true;
    }
    pulsed = OutputsBusy();
    CheckImpulse();

    const TInterlock il = ReadInterlocks();
    qint32 command = std::exchange(Command, 0);
    // One mode may lead to the next in the same cycle. More than six passes mean that the rules go round in a circle.
    for (int pass = 1;; ++pass) {
        Assert(pass <= 6, u"Режим УЛУ не устанавливается"_s);
        const quint8 mode = Mode;
        const bool dir = Dir;
        const qint32 asked = command;
        ServePass(command, il);
        if (Mode != mode || Dir != dir || command != asked) continue;
        if (Mode == umStart && command == ucStop) Command = command;  // it waits until the drive has found its state
        return Dir;
    }
}

// The first rule that applies decides, so the order is that of authority: faults, repair, the local panel, then people,
// alarms, interlocks and the program.
void TUlu::ServePass(qint32& command, TInterlock il) {
    const quint8 mode = Mode;
    const bool local = LSIn.Or(false), ready = RSIn.Or(true), fault = InnerFault();
    const auto isOne = [](int value, auto... of) { return ((value == of) || ...); };

    if (fault)
        SetAlarmNo(anInnerFault);
    else if (AlarmNo == anInnerFault)
        ClearAlarm();

    if (command == ucStop && StopsOutOfOrder()) {
        SetDirection(false, true);
        command = ucNone;
    }
    if (AlarmNo == anInnerFault) {
        SetMode(umNotReady);
        SetAlarmNo(anInnerFault);  // the change of mode has cleared it
    } else if (command == ucClearAlarms) {
        ClearAlarm();
        if (Mode == umAlarm) SetMode(umStart);
        command = ucNone;
    } else if (isOne(command, ucToRepair, ucFromRepair)) {
        ChangeTrustBy(std::exchange(command, ucNone));
    } else if (!ready) {
        SetMode(umNotReady);
    } else if (command == ucFromLocal) {
        ChangeTrustBy(std::exchange(command, ucNone));
    } else if (il.On && BaseMode == bmLocalInterlock) {
        SetMode(umInterlock);
        SetDirection(il.Dir, mode != umInterlock);
    } else if (local || isOne(BaseMode, bmOnlyLocal, bmLocalInterlock)) {
        SetMode(umLocal);
    } else if (Mode == umStart) {
        Assert(BaseMode <= bmLocalInterlock && SaveMode <= svPreferManualAuto, u"Неверное ограничение режима УЛУ"_s);
        ServeStartMode();
    } else if (isOne(command, ucStart, ucStop) && TakesMoves()) {
        ClearAlarm();
        SetDirection(command == ucStart, true);
        switch (Mode) {
            case umAlarm: ApplyModeDirective(); break;
            case umAuto: ADir = Dir; break;
            case umInterlock:
                if (il.Dir != Dir) SetMode(umForced);
                break;
        }
        command = ucNone;
    } else if (command == ucAuto && isOne(Mode, umAlarm, umManual) && MayBeAuto()) {
        ClearAlarm();
        if (Mode == umAlarm) ResumeOrder();
        SetMode(umAuto);
        command = ucNone;
    } else if (command == ucManual && isOne(Mode, umAlarm, umAuto) && MayBeManual()) {
        ClearAlarm();
        SetMode(umManual);
        command = ucNone;
    } else if (Alm) {
        SetMode(umAlarm);
        if (Turns() && il.On && !il.Dir && Dir) SetDirection(false, true);  // a motor may run on in an alarm
    } else if (il.On && InterlockMode()) {
        if (il.Dir == Dir) SetMode(umInterlock);
        if (Mode == umInterlock) SetDirection(il.Dir, false);
    } else if (il.On && DirectionDiffers(il.Dir)) {
        SetMode(umInterlock);
        command = ucNone;
    } else {
        switch (Mode) {
            case umNotReady:
            case umLocal: SetMode(umStart); break;
            case umAlarm:
            case umForced:
            case umInterlock: ApplyModeDirective(); break;
            case umAuto: SetDirection(ADir, false); break;
            case umManual: break;
            default: Assert(false, u"Неверный режим УЛУ"_s);
        }
    }
}

bool TUlu::TakesMoves() const {
    return Mode == umAlarm || Mode >= umManual || (InterlockMode() && MayForce());
}

void TUlu::UpdateStatusFlags() {
    if (Ok || RunsElsewhere()) State = quint8(SSF * 2 + GS);  // until it begins, it tells how the last server left it

    const auto bit = [](bool offered, TUluCommand command) { return offered ? 1 << (command - 1) : 0; };
    const bool alarm = Mode == umAlarm, manual = Mode == umManual, automatic = Mode == umAuto;
    const bool move = alarm || manual || (InterlockMode() && MayForce()) || (automatic && SecurityLevel() == smTuning);
    const int repair = RefTrustMode(ReadyRef());
    MenuMask =
        quint16(bit((alarm || manual) && MayBeAuto(), ucAuto) | bit((alarm || automatic) && MayBeManual(), ucManual) |
                bit(move, ucStart) | bit(move || StopsOutOfOrder(), ucStop) | bit(repair == tmTrue, ucToRepair) |
                bit(repair == tmFalse, ucFromRepair) |
                bit(Mode != umNotReady && RefTrustMode(LocalKeyRef()) == tmTrue, ucFromLocal) |
                bit(alarm || AlarmNo != 0, ucClearAlarms));

    // Against an interlock only the order that defies it asks for confirmation.
    const bool sureStop = alarm || automatic || (InterlockMode() && (Mode != umInterlock) != Dir);
    const bool sureStart = alarm || automatic || (InterlockMode() && !sureStop);
    SureMenuMask = quint16(bit(true, ucToRepair) | bit(true, ucFromRepair) | bit(true, ucFromLocal) |
                           bit(sureStart, ucStart) | bit(sureStop, ucStop));
}

void TUlu::WithdrawCommand(TUluCommand command) {
    const quint16 others = quint16(~(1 << (command - 1)));
    MenuMask &= others;
    SureMenuMask &= others;
}

// The lower level executes the command. A change of a trust mode is made here too, because both levels keep them.
void TUlu::CommandToNU(int n) {
    if (!RunsElsewhere() || !IsField<&TFBObj::Command>(n) || AlarmNo == anInnerFault) return;
    if (Command != ucFromLocal || Mode != umNotReady) ChangeTrustBy(Command);
}

void TUlu::ChangeTrustBy(qint32 command) {
    if (command == ucToRepair) ChangeTrust(ReadyRef(), tmTrue, tmFalse);
    if (command == ucFromRepair) ChangeTrust(ReadyRef(), tmFalse, tmTrue);
    if (command == ucFromLocal) ChangeTrust(LocalKeyRef(), tmTrue, tmFalse);
}
