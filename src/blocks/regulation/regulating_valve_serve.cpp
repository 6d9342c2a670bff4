// The cycle of a regulating valve: where is it, where should it go, and does what happens agree with what was ordered?
#include "base/arithmetic.h"
#include "base/scoped.h"
#include "blocks/regulation/regulating_valve.h"

namespace {

constexpr int lastCode = 65534;

enum TValveAlarm : quint8 {
    vaTorqueClosing = 16,
    vaTorqueOpening,
    vaSensorJump,
    vaSensorDrift,
    vaTooFast,
    vaNotOpening,
    vaNotClosing,
    vaSensorLow,
    vaSensorHigh,
};

// Rows: the zone, which says where the sensor sees the valve (closed end, middle, open end) and which end switches are
// on. Columns: what the valve does (TMotion).
constexpr quint8 zoneAlarms[14][8] = {
    {8, 8, 26, 3, 5, 8, 8, 8},      // before the closed end
    {0, 10, 26, 3, 14, 0, 0, 8},    // closed end, no switch
    {5, 25, 5, 26, 26, 5, 5, 5},    // the wrong switch
    {0, 0, 3, 3, 14, 0, 0, 0},      // its switch
    {13, 13, 5, 5, 5, 13, 13, 13},  // both
    {0, 15, 0, 3, 14, 0, 0, 4},     // middle, no switch
    {7, 5, 13, 2, 2, 13, 7, 5},     // open switch
    {6, 2, 6, 5, 5, 12, 12, 2},     // closed switch
    {5, 5, 5, 5, 5, 5, 5, 5},       // both
    {0, 15, 0, 9, 11, 0, 27, 4},    // open end, no switch
    {0, 15, 0, 0, 0, 0, 4, 4},      // its switch
    {5, 27, 5, 5, 25, 5, 5, 27},    // the wrong switch
    {12, 5, 12, 12, 12, 12, 5, 5},  // both
    {9, 5, 9, 9, 9, 9, 27, 4},      // behind the open end
};
constexpr quint8 zoneMoves[14][8] = {
    {1, 1, 1, 1, 1, 1, 1, 1},  // before the closed end
    {1, 1, 2, 1, 1, 4, 4, 1},  // closed end, no switch
    {3, 1, 3, 3, 3, 3, 3, 3},  // the wrong switch
    {1, 4, 1, 1, 1, 1, 1, 1},  // its switch
    {1, 1, 1, 1, 1, 1, 1, 1},  // both
    {2, 2, 5, 2, 2, 5, 5, 2},  // middle, no switch
    {2, 3, 2, 3, 3, 2, 2, 3},  // open switch
    {2, 1, 2, 1, 1, 2, 2, 1},  // closed switch
    {2, 2, 2, 2, 2, 2, 2, 2},  // both
    {3, 3, 6, 3, 3, 6, 2, 3},  // open end, no switch
    {3, 3, 3, 3, 6, 3, 3, 3},  // its switch
    {1, 1, 1, 1, 3, 1, 1, 1},  // the wrong switch
    {3, 3, 3, 3, 3, 3, 3, 3},  // both
    {3, 3, 3, 3, 3, 3, 3, 3},  // behind the open end
};

}  // namespace

void TIVC::ServeUnit() {
    SwitchSimulation();
    if (RunsElsewhere()) PosTicks = Round<qint32>(FDiv(int(FB) - FB0, Span()) * CTm);
    FBProc = CodeToValue(FB);
    FollowTarget();
    Learn();
    ApplySetPoint(true);
    ApplyLearnt();

    if (!RunsElsewhere()) {
        EstimateTravel();
        fresh = TakeSample();
        ReadEndSwitches();
        UpdateZone();
        if (fresh) TimeMotion();

        DirectProgram();
        const bool commanded = Command != ucNone;
        ServeCommands();
        if (Mode < umAlarm) {
            SPFB = TargetFB = FB;
            driftReference = FB;
        } else {
            if (Mode >= umManual)
                PlanMove(commanded);
            else if (Mode >= umForced && regulating && Dir)
                SetDirection(true, true);
            ServeEnds();
            // Its sensor may come back only now, and nobody has ordered the valve to where it seemed to be.
            if (Mode == umAlarm && regulating && lastDirective == drClrOuts && !Tmr.Running()) SPFB = TargetFB = FB;
        }
        ServeTorque();
        JudgeMotion();
        previousAlarm = AlarmNo;
    }
    ShowStatus();
}

void TIVC::ServeCommands() {
    if (Command == ucHalt) {
        Command = ucNone;
        if (Switching() || Tmr.Running()) stopRequested = true;
        ClearAlarm();
    }
    const bool ordered = (Command == ucStart || Command == ucStop) && !std::exchange(endBySetPoint, false);
    const bool regulate = ADir.Byte == pdRegulate;
    {
        const TScoped inside(servesModes, true);
        ServeModes();
    }
    if (regulate) ADir.Byte = pdRegulate;  // an operator's order does not change what the program wants

    // Whoever orders the valve to an end keeps it there, also when he finds it there. A set point that means the end
    // may call it back.
    const bool obeyed = ordered && !GS && Dir != SSF, program = Mode == umAuto && ADir.Byte != pdRegulate;
    const bool interlock = Mode == umForced || Mode == umInterlock;
    if ((LockMode & 1) && (obeyed || program || interlock)) RegLocked = true;
}

void TIVC::ShowStatus() {
    constexpr quint16 halt = 1 << (ucHalt - 1), allowRegulation = 1 << ucHalt, open = 1 << (ucStart - 1);
    UpdateStatusFlags();
    if (RunsElsewhere()) regulating = State == usOn && TargetFB != FB0 && TargetFB != FB100;
    if (regulating) State = TLS != tlStands ? usRegulates : usRegulationPause;
    if (MenuMask & open) MenuMask |= halt;
    if (SureMenuMask & open) SureMenuMask |= halt;
    if (RegLocked) MenuMask |= allowRegulation;
    if (AlarmNo == vaTorqueClosing) WithdrawCommand(ucStop);
    if (AlarmNo == vaTorqueOpening) WithdrawCommand(ucStart);
    if (!HasFlag(fbCommandsChanged)) Command = ucNone;
    knownSP = SP;
    knownSPFB = SPFB;
}

// ── Where is it? ────────────────────────────────────────────────────────────────────────────────────────────────────

void TIVC::EstimateTravel() {
    if (Sensor) {
        PosTicks = Narrow<qint32>(TicksFor(int(FB) - FB0));
        return;
    }
    FollowTravelTime();
    if (travelTimer.Elapsed() >= 5) {
        MoveEstimate(std::min(travelTimer.Elapsed(), 100u));
        travelTimer.Start();
    }
    PosTicks = std::clamp(PosTicks, 0, std::max(CTm, 0));
}

qint64 TIVC::TravelSpeed(bool) const {
    return springReturns ? IDiv(CTm, TMB) + 1 : 1;
}

bool TIVC::TakeSample() {
    const int measured = Sensor ? int(Sensor.Read()) : Narrow<quint16>(FB0 + CodesIn(PosTicks));
    const quint32 passed = sampleTimer.Elapsed();
    springMoved |= springReturns;
    if (!Ok || (noData && *noData)) {
        FB = quint16(measured);
        estimate = driftReference = motionReference = measured;
    }
    if (module ? !*dataArrived && passed <= 100 : passed <= 10) return false;
    sampleTimer.Start();

    // The valve is between where its drive should have brought it and where the last sample would be now, so a single
    // wrong sample does no harm.
    int expected = FB;
    if (lastDirective != drClrOuts) {
        const bool opens = lastDirective == drSet1 || lastDirective == drSupport1;
        const int way = int(CodesIn(std::min(passed, 200u))) * (opens ? 1 : -1);
        expected = std::clamp(expected + way, 0, lastCode);
        estimate = std::clamp(estimate + way, 0, lastCode);
    }
    int position = std::clamp(measured, std::min(expected, estimate), std::max(expected, estimate));
    const bool sprung = std::exchange(springMoved, springReturns);
    if (std::abs(measured - position) <= wDFB)
        position = lastDirective != drClrOuts ? (expected + measured) / 2 : expected + (measured - expected) / 4;
    else if (sprung)
        position = measured;         // the spring is faster than any drive
    if (sprung && !springReturns) {  // the move that took the return back was planned from where the valve had been
        motionReference = position;
        planRequested = planRequested || (regulating && Tmr.Running());
    }
    FB = quint16(position);
    CheckSensor(measured);
    estimate = measured;
    return true;
}

bool TIVC::FaultOrTorque() const {
    return AlarmNo == anInnerFault || AlarmNo == vaTorqueClosing || AlarmNo == vaTorqueOpening;
}

void TIVC::CheckSensor(int measured) {
    if (TLS == tlStands && !FaultOrTorque()) {
        if (std::abs(measured - FB) > 2 * wDFB) {
            SetAlarmNo(vaSensorJump);
        } else if (std::abs(FB - driftReference) > 2 * wDFB) {
            SetAlarmNo(vaSensorDrift);
            driftReference = FB;
        }
    }
    if (wLim < FB0 && FB < FB0 - wLim)
        SetAlarmNo(vaSensorLow);
    else if (FB100 + wLim < lastCode && FB > FB100 + wLim)
        SetAlarmNo(vaSensorHigh);
}

// S0 and S1 stand for closed and open. Without a switch an end reaches less far once the valve is sent away from it, or
// a valve that is sent back at once would count as closed where it is. A sensor hardly ever shows exactly the end, so
// near it is enough when the time of the move is up, or when somebody else may have moved the valve.
void TIVC::ReadEndSwitches() {
    const bool late = GS && qint64(Tmr.Elapsed()) >= budget;
    const auto reach = [&](bool open, bool was) {
        return was || Mode < umAlarm ? (Leaves(open) ? wDOn : wDOff) : late ? wDOn : quint16(0);
    };
    if (S0In && *S0In && !S0) PosTicks = 0;
    S0 = S0In ? bool(*S0In) : FB <= FB0 + reach(false, S0);
    if (S1In && *S1In && !S1) PosTicks = CTm;
    S1 = S1In ? bool(*S1In) : FB >= FB100 - reach(true, S1);
}

void TIVC::UpdateZone() {
    previousZone = zone;
    zone = quint8(4 * PartOf(FB) + 2 * S0 + S1 + 1);
    if (zone == 1 && FB0 >= wDOn && FB <= FB0 - wDOn) zone = 0;
    if (zone == 9 && FB >= FB100 + wDOn) zone = 13;
}

// TLS runs on only while the valve visibly moves.
void TIVC::TimeMotion() {
    const quint16 before = TLS;
    const int moved = std::abs(FB - motionReference);
    bool moves = zone != std::exchange(sampledZone, zone) || moved >= wDFB / 3;
    if (lastDirective != drClrOuts) {
        if (TLS == tlBacklash && !springReturns) moves = (PartOf(FB) == paMiddle && moved >= wDFB) || MovedFor(wTOff);
        if (moves) TLS = MoveTime();
    } else if (TLS != tlStands && !(Tmr.Running() && TLS == tlBacklash)) {
        if (standTimer.Elapsed() < wTSW) {
            TLS = tlCoasts;
        } else {
            TLS = tlStands;
            driftReference = FB;
            standTimer.Reset();
        }
    }
    if (TLS != before || moves) motionReference = FB;
}

// ── Where should it go? ─────────────────────────────────────────────────────────────────────────────────────────────

void TIVC::PlanMove(bool commanded) {
    RequestMove(commanded);
    if (planRequested) {
        planRequested = false;
        if (MeansClosed(SPFB))
            SetDirection(false, !GS);
        else if (MeansOpen(SPFB))
            SetDirection(true, !GS);
        else
            MoveToSetPoint();
    } else if (fresh && regulating && !GS && SPFB == TargetFB && lastDirective != drClrOuts && MovedFor(wTOff)) {
        SuperviseMove();
    }
}

void TIVC::RequestMove(bool commanded) {
    deadBandMove = false;
    if (LowSP >= 0) {
        const quint16 target = Narrow<quint16>(FB0 + (Span() * LowSP + 50) / 100);
        if (target != SPFB) {
            const bool end = MeansClosed(target) || MeansOpen(target);
            if (LockMode & (end ? 3 : 2)) RegLocked = true;
            planRequested = true;
            SPFB = target;
        }
    }
    if (commanded) {
        planRequested = false;
    } else if (SPFB != TargetFB) {
        planRequested = planRequested || !RegLocked;
    } else if (fresh && !planRequested && !RegLocked && (TLS == tlStands || TLS == tlCoasts) &&
               !(MeansClosed(SPFB) && AtEnd(false)) && !(MeansOpen(SPFB) && AtEnd(true))) {
        const int distance = std::abs(SPFB - FB);
        planRequested = distance >= wDB && distance >= (TLS == tlCoasts ? 2 * SW : SW);
        deadBandMove = planRequested && !MeansClosed(SPFB) && !MeansOpen(SPFB);
    }
}

// The move is shortened by the distance that the valve coasts. The time budget ends it if the sensor does not.
void TIVC::MoveToSetPoint() {
    const bool turns = TLS != tlStands && (SPFB >= FB) != (TargetFB >= FB);
    const bool driven = lastDirective != drClrOuts && !springReturns;  // the spring goes no further than it is let
    // During the backlash the way counts from where this move began. The last stop may lie far behind when the valve
    // has turned without standing, and the move would get so much time that it is taken for too fast.
    const int distance = std::abs(SPFB - (TLS == tlBacklash ? motionReference : FB));
    int way = 0;
    if (distance > SW) {
        way = distance - SW;
        if (TLS == tlCoasts)
            way = turns ? distance : std::max(distance - (SW + SW / 2), 0);
        else if (turns && driven)
            way = distance + SW;
    }
    qint64 time = TicksFor(way);
    if (time > 0) {
        const bool runsOn = !turns && driven && TLS != tlBacklash;
        time += runsOn ? qint64(Tmr.Elapsed()) : qint64(Gap);
        Assert(time <= 65535, u"Время перемещения клапана слишком велико"_s);
        if (deadBandMove) Learnt.Overshoot.Take(turns ? -distance : distance);
    }
    budget = initialBudget = referenceBudget = time;
    if (time > 0 || GS) EnterRegulation();  // a move to an end is over also where the set point is just being passed
    if (time > 0 && (turns || !driven)) BeginMove(SPFB > FB, false);
    TargetFB = SPFB;
}

// Compares the time that the move now looks to need with the time that was planned for it.
void TIVC::SuperviseMove() {
    const int distance = std::abs(SPFB - FB);
    const qint64 time = Tmr.Elapsed() + (distance > SW ? TicksFor(distance - SW) : 0);
    budget += budget <= time ? (time - budget + 2) / 4 : -((budget - time + 2) / 4);
    if (std::abs(budget - referenceBudget) >= wTOff / 4) {
        Learnt.MoveError.Take(double(time - referenceBudget));
        referenceBudget = budget;
    }
    if (FaultOrTorque()) return;
    if (budget >= initialBudget + 2 * wTOff)
        SetAlarmNo(lastDirective == drSet1 ? vaNotOpening : vaNotClosing);
    else if (initialBudget >= budget + wTOff)
        SetAlarmNo(vaTooFast);
}

void TIVC::ServeEnds() {
    // The time of a move does not run during the pause before a reversal.
    if (Reverses() && (GS || (regulating && budget > 0))) {
        Tmr.Start();
        TLS = tlBacklash;
        motionReference = FB;
    }
    if (GS) return;
    if (Dir != SSF) {
        const bool open = Dir;
        if (AtEnd(open) && !Leaves(open)) {
            GoTo(open ? mvOpen : mvClose);
        } else {
            SetState(!open, true);
            SPFB = open ? FB100 : FB0;
            BeginMove(open, true);
        }
        LowSP = -1;
    } else if (SSF && ((regulating && lastDirective != drClrOuts) || Tmr.Running())) {
        CheckArrival();
    }
}

void TIVC::CheckArrival() {
    bool stop = fresh && ((lastDirective == drSet1 && FB >= SPFB - SW) || (lastDirective == drSet0 && FB <= SPFB + SW));
    if (!stop && MovedFor(Narrow<qint32>(budget))) {
        stop = TLS != tlBacklash || qint64(Tmr.Elapsed()) > Gap || budget == 0;
    } else if (!stop) {
        stop = !Tmr.Running();
    }
    if (!stop) return;
    if (!fresh) AdvancePosition(0, lastCode);
    TLS = TimeAtStop();
    motionReference = FB;
    StopSwitching();
    stopRequested = false;
}

// Between two samples FB is advanced by the time that the drive has run since its last visible motion.
void TIVC::AdvancePosition(int low, int high) {
    const qint64 unseen = qint64(Tmr.Elapsed()) - TLS;
    if (!Switching() || unseen <= 0) return;
    const qint64 way = CodesIn(unseen);
    FB = quint16(std::clamp<qint64>(motionReference + (lastDirective == drSet1 ? way : -way), low, high));
}

quint16 TIVC::MoveTime() const {
    return quint16(std::min<quint32>(Tmr.Elapsed(), tlCoasts - 1));
}

// A move that is given up before it has begun leaves the valve coasting from the one before.
quint16 TIVC::TimeAtStop() const {
    return Tmr.Elapsed() != 0 ? MoveTime() : quint16(tlCoasts);
}

// ── Moves ───────────────────────────────────────────────────────────────────────────────────────────────────────────

void TIVC::EnterRegulation() {
    SetState(true, false);
    regulating = true;
    HoldOutputs();
}

// Declares the valve closed, regulating or open, and asks for a stop if the drive still runs.
void TIVC::GoTo(quint8 move) {
    if (move == mvNone) return;
    if (move >= mvIfStopped) move -= mvIfStopped - mvClose;
    if (Switching() || Tmr.Running()) stopRequested = true;
    if (move == mvRegulate) {
        EnterRegulation();
    } else {
        SetState(move == mvOpen, false);
        SPFB = SSF ? FB100 : FB0;
    }
    TargetFB = SPFB;
}

void TIVC::BeginMove(bool open, bool toEnd) {
    springReturns = DO2 && toEnd && BaseSt == open;
    Switch(DO2, !springReturns);
    const quint8 directive = open ? drSet1 : drSet0;
    SetDirective(springReturns ? quint8(open ? drSupport1 : drSupport0) : directive);
    // A reversal may have to wait, and then nothing drives the valve yet.
    if (lastDirective == (open ? drSet0 : drSet1)) lastDirective = drClrOuts;
    if (springReturns) lastDirective = directive;
    if (toEnd) {
        const qint64 reserve = std::max<qint64>(50, TicksFor(2 * wDOn) + Gap);
        budget = springReturns ? TMB : std::min<qint64>(CTm + reserve, 65535);
    }
    TargetFB = SPFB;
    TLS = tlBacklash;
    motionReference = FB;
    Tmr.Start();
}

void TIVC::HoldOutputs() {
    bool held = (SSF != BaseSt) != GS;
    if (Mode == umNotReady || (AutoBaseSt && (Mode == umStart || Mode == umAlarm)))
        held = false;
    else if (Mode < umAlarm || regulating)
        held = true;
    Switch(DO2, held);
    springReturns = DO2 && GS && !held;
}

// ── Does it agree? ──────────────────────────────────────────────────────────────────────────────────────────────────

void TIVC::ServeTorque() {
    const TTorque tripped{previousAlarm == vaTorqueClosing, previousAlarm == vaTorqueOpening};
    const bool oneWire = RefAt(RefNo<&TIVC::AMS0In>()) == RefAt(RefNo<&TIVC::AMS1In>());
    const TTorque torque = ReadTorque({AMS0In.Or(false), AMS1In.Or(false)}, oneWire, tripped);
    const auto serve = [this](bool active, quint8 code, quint8 against, quint8 away) {
        if (AlarmNo == anInnerFault) return;
        const bool known = AlarmNo == code;
        if (active != known || (active && (lastDirective == against || Alm != (lastDirective != away))))
            TorqueEvent(active, code);
    };
    serve(torque.Closing, vaTorqueClosing, drSet0, drSet1);
    serve(torque.Opening, vaTorqueOpening, drSet1, drSet0);
}

void TIVC::TorqueEvent(bool active, quint8 code) {
    ClearAlarm();
    if (!active) return;
    SetAlarmNo(code);
    if (Alm && (lastDirective != drClrOuts || Tmr.Running())) stopRequested = true;
}

// A torque alarm does not stop a move away from the resistance.
void TIVC::SetAlarmNo(quint8 code) {
    if (code == AlarmNo) return;
    AlarmNo = code;
    Alm = code != 0 && !(code == vaTorqueClosing && lastDirective == drSet1) &&
          !(code == vaTorqueOpening && lastDirective == drSet0);
}

quint8 TIVC::MotionNow() const {
    if (Mode < umAlarm) return mnNone;
    // A valve that leaves an end had coasted beyond it.
    const bool early = qint64(Tmr.Elapsed()) < wTOff + TicksFor(2 * std::max<int>(SW, 0));
    if (GS) {
        if (qint64(Tmr.Elapsed()) >= budget) return SSF ? mnClosingLong : mnOpeningLong;
        if (springReturns || springMoved || Reverses() || (early && PartOf(FB) == (SSF ? paOpen : paClosed)))
            return mnTooEarly;
        return SSF ? mnClosing : mnOpening;
    }
    if (!SSF) return mnClosed;
    if (!regulating) return mnOpen;
    const bool moves = lastDirective != drClrOuts || Reverses();
    return (moves ? early : TLS != tlStands) ? mnTooEarly : mnRegulating;
}

void TIVC::JudgeMotion() {
    const quint8 before = std::exchange(motion, MotionNow());
    quint8 move = mvNone;
    if ((zone != previousZone || motion != before) && zone != znUnknown && motion != mnTooEarly) {
        move = zoneMoves[zone][motion];
        const quint8 alarm = zoneAlarms[zone][motion];
        if (alarm != 0 && AlarmNo == 0) SetAlarmNo(alarm);
        if (alarm == 0 && move >= mvIfStopped) move = mvNone;
    }
    const bool goes = move != mvNone && move < mvIfStopped, alarmed = Alm && Mode >= umForced;
    if (stopRequested || alarmed || (goes && (lastDirective != drClrOuts || Tmr.Running())))
        StopHere(alarmed);
    else if (goes)
        GoTo(move);
    if (alarmed) SetMode(umAlarm);
}

// Taken for closed or open, it would soon have left that end without an order.
bool TIVC::BesideEnd() const {
    const TPart part = PartOf(FB);
    return part != paMiddle && (Leaves(part == paOpen) || !AtEnd(part == paOpen));
}

void TIVC::StopHere(bool alarmed) {
    stopRequested = planRequested = false;
    const bool beside = BesideEnd();
    if (Switching()) {
        if (!fresh && !alarmed) AdvancePosition(std::max(FB0 - wDOn, 0), std::min(FB100 + wDOn, lastCode));
        // The valve coasts on by SW, so the target lies that far ahead.
        const int ahead = lastDirective == drSet1 ? FB + SW : SW < 0 || SW >= FB ? 0 : FB - SW;
        SPFB = quint16(std::min(ahead, lastCode));
        TLS = TimeAtStop();
        motionReference = FB;
    } else {
        SPFB = FB;
    }
    if (!regulating && S0 && SPFB <= FB0 + wDOff)
        SPFB = FB0;
    else if (!regulating && S1 && SPFB >= FB100 - wDOff)
        SPFB = FB100;
    TargetFB = SPFB;
    const TMotion likely = regulating ? mnRegulating : SSF ? mnClosing : mnOpening;
    const quint8 seenAs = motion != mnTooEarly ? motion : quint8(likely);
    quint8 move = zone == znUnknown ? quint8(mvNone) : zoneMoves[zone][seenAs];
    if (move != mvNone && beside && !alarmed) move = mvRegulate;
    StopSwitching();
    GoTo(move);
}

void TIVC::ServeStartMode() {
    Assert(AlarmNo != anInnerFault);
    StopSwitching();
    SPFB = TargetFB = FB;
    if (zone == znUnknown) return;
    const quint8 alarm = zoneAlarms[zone][mnNone];
    GoTo(alarm == 0 && BesideEnd() ? quint8(mvRegulate) : zoneMoves[zone][mnNone]);
    const bool sensorOrTorque =
        (AlarmNo >= vaTorqueClosing && AlarmNo <= vaSensorJump) || AlarmNo == vaSensorLow || AlarmNo == vaSensorHigh;
    if (alarm != 0 && !sensorOrTorque) SetAlarmNo(alarm);
    if (AlarmNo != 0) {
        SetMode(umAlarm);
    } else {
        ClearAlarm();
        ApplyModeDirective();
    }
}
