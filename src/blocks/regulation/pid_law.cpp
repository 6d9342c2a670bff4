// What the regulator does in each cycle. Automatic modes run once a sample period, the others every time.
//
//     OP += KFF * dFF - KP * (KPP * (dPV - dSP) + TS / TI * (PV - SP) + TD / TS * d2PV)
//
// TS, TI and TD are seconds, KP is units of the output per unit of the value, d the change since the last step; InvPid
// makes the minus a plus. Without its integral part: OP = OP0 + KFF * FF - KP * (KPP * (PV - SP0) + TD / TS * dPV).
//
// The filter and the differences of the value run in every cycle all the same, and a step of the output below Sigout is
// not saved up. Both make a loop depend on its cycle, and both stay: the tunings of running plants were found with
// them.
#include "base/arithmetic.h"
#include "blocks/drives/control_unit.h"
#include "blocks/regulation/pid.h"

namespace {

// Unlike std::clamp this bears crossed limits, which anybody can write: the upper one wins.
float Within(float value, float low, float high) {
    return std::min(std::max(value, low), high);
}
bool SameSign(double a, double b) {
    return (a >= 0) == (b >= 0);
}

}  // namespace

void TPid::Start() {
    TInterf::Start();
    N = std::max<quint16>(N, 1);
    TOL = std::max<quint16>(TOL, 4);
    if (!(TS > 0)) TS = 1;
    TimeBase = std::max(TimeBase, 1);
    Mode = OldMode = returnMode = pmManual;
    NotAuto = true;
    selected = -1;
}

void TPid::Serve() {
    if (!Ok) return FirstServe();
    TInterf::Serve();
    if (starting) return FollowFeedback();
    OfferCommands();
    if (!averagingTimer.Running()) averagingTimer.Start();
    const quint8 before = Mode;
    Select();
    followsDrive = followsDrive && DriveIsAway() && Mode == pmManual && EdValOP == knownEdValOP;
    if (Mode != before) balance = true;  // as after a command
    // Without its inputs the regulator cannot regulate, but an operator can still move the output.
    const bool measured = Guarded(u"TPid.Serve Input", this, [this] { UpdateInputs(); });
    if (Automatic() && (!measured || sampleTimer.Elapsed() / 100.0 < TS)) return;
    sampleTimer.Start();

    if (!EnbTrack) SP_Track = false;
    previousSP = SP;
    sampleDPV = PV - std::exchange(samplePV, PV);
    if (RS || LS) return;
    if (Automatic()) {
        bool goesOn = true;
        if (!Guarded(u"TPid.Serve Law", this, [&] { goesOn = Regulate(); })) previousOP = OP;  // the output stays
        if (!goesOn) return;
    } else {
        ClearAlarms();
        NotAuto = true;
        dPV = PV - previousPV;
        if (Mode != pmHold && SP_Track) SP = PV;
        if (Mode == pmManual)
            ServeManual();
        else if (Mode == pmTrack && !holdTrack)
            Mode = OldMode;
    }
    FinishOutput();
}

void TPid::FirstServe() {
    previousPV = PV;
    averagePeriod = 0;
    moves = startServes = 0;
    UpdateInputs();
    // A restart has kept what was entered, and not what was computed from it.
    OP = previousOP = knownEdValOP = EdValOP;
    SP = EdVal;
    if (DisSL) SL = Narrow<float>(EdVal - TrimSP - TrimIn);
    if (AbsNol) {
        SP_Stat = SP_Track = true;
        OP = baseOP = 0;
    }
    sampleTimer.Start();
    balance = false;
    Ok = starting = true;
}

// The output begins where the actuator stands. A valve or servo also tells that by its own set point, and a silent
// module reads like a broken wire.
void TPid::FollowFeedback() {
    UpdateInputs();
    followsDrive = outputOut && dynamic_cast<const TDoFB*>(RefTarget(RefNo<&TPid::outputOut>()).FB);
    const bool heard = !followsDrive || (FB_PID >= XBMin && FB_PID <= XBMax);
    if (feedbackIn && !feedbackBad.Or(false) && heard)
        OP = previousOP = EdValOP = knownEdValOP = FB_PID;
    else if (followsDrive)
        OP = previousOP = EdValOP = knownEdValOP = *outputOut;
    starting = startServes++ < 2;
}

// It takes no set point. Perhaps its sensor has not been heard since the start, and it does not know where it stands.
bool TPid::DriveIsAway() const {
    const auto* unit = dynamic_cast<const TUlu*>(RefTarget(RefNo<&TPid::outputOut>()).FB);
    return unit && unit->Mode <= umAlarm;
}

void TPid::UpdateInputs() {
    RS = notReadyIn.Or(RS);
    LS = localIn.Or(LS);
    if (valueIn) rawPV = *valueIn;
    previousPV = PV;
    TF_PID = std::max(TF_PID, TS);
    const double pace = Ok && !starting ? FDiv(TS, TF_PID) : 1;  // the filter begins with the value, not with 0
    PV = Narrow<float>(previousPV + pace * (double(rawPV) - previousPV));
    const auto take = [](const TIn<float>& input, float& field) { field = Narrow<float>(input.Or(field)); };
    take(feedbackIn, FB_PID);
    take(forwardIn, FF);
    if (forwardBad.Or(false)) FF = 0;
    take(remoteIn, RemSP);
    take(trimIn, TrimSP);
}

void TPid::Select() {
    for (const TSelection& s : Selections) {
        if (!s.Condition.Or(false)) {
            holdTrack = false;
            if (Mode == pmTrack || Mode == pmHold) Mode = returnMode;
            continue;
        }
        // In manual mode the output is the operator's again once it has got the value.
        const int pair = int(&s - Selections.data());
        if (s.Value && (s.Mode != pmManual || selected != pair)) {
            OP = Narrow<float>(*s.Value);
            if (s.Mode == pmManual) EdValOP = OP;
        }
        selected = pair;
        if (s.Mode != Mode) {
            OldMode = Mode;
            if (s.Mode == pmAuto) EnterAuto();
            if (s.Mode == pmRemote) {
                EnterRemote();
                NotAuto = true;  // until the next sample step
            }
        }
        Mode = s.Mode;
        if (Mode != pmRemote) {
            NotAuto = Mode != pmAuto;
            F_Man = Mode == pmManual;
            F_Auto = Mode == pmAuto;
        }
        if (Mode == pmTrack || Mode == pmHold) {
            if (OldMode != pmTrack && OldMode != pmHold) returnMode = OldMode;
            if (Mode == pmTrack) holdTrack = true;
        }
        return;
    }
    selected = -1;
}

void TPid::ClearAlarms() {
    for (TBool* alarm : {&FHiLimOP, &FLoLimOP, &FHiLimSP, &FLoLimSP, &HighDV, &LowDV, &HighAbs, &LowAbs, &HighDZ,
                         &LowDZ, &TooSlow, &CAlarms, &FTaumMax})
        *alarm = false;
    FTiZero = FTiZero && TI == 0 && !AbsNol;  // it says why the regulator cannot be automatic
}

void TPid::ServeManual() {
    previousOP = OP;
    if (followsDrive) EdValOP = *outputOut;
    OP = EdValOP;
    if (!AbsNol || !(freezeTimer.Elapsed() > TFix)) return;
    Order(pmAuto);
    freezeTimer.Reset();
    TInterf::Serve();
}

// ── Automatic modes ─────────────────────────────────────────────────────────────────────────────────────────────────

// False: the step ends before it has moved the output.
bool TPid::Regulate() {
    NotAuto = false;
    UpdateSetPoint();
    if (valueBad.Or(false)) {  // the output stays where it is
        Order(pmManual);
        F_Man = true;
        F_Auto = false;
        previousOP = OP;
        return true;
    }
    LimitSetPoint();
    Differences();
    if (!AbsNol) Watch(ER, {HDV, LDV, HystV, TDV, HighDV, LowDV, deviationTimer});
    if (feedbackIn) Watch(ERZ, {HDZ, LDZ, HystZ, TDZ, HighDZ, LowDZ, responseTimer});

    dE = dPV - dSP;
    if (std::abs(ER) < Sigin / 2) dE = d2PV = ER = 0;
    previousOP = OP;
    previousDOP = dOP;

    if (AbsNol)
        PositionalLaw();
    else if (!IncrementalLaw())
        return false;
    TooSlow = TS > TI / 10;
    EdValOP = knownEdValOP = OP;
    return true;
}

void TPid::UpdateSetPoint() {
    if (AbsNol) return FollowOperator();
    if (Mode == pmAuto) {
        if (DisSL)
            EdVal = Narrow<float>(SL + TrimSP + TrimIn);
        else if (EdVal != knownEdVal)
            SL = Narrow<float>(EdVal - TrimSP - TrimIn);
        SP = Narrow<float>(SL + TrimSP + TrimIn);
        return;
    }
    if (remoteIn) SP = RemSP;
    if (!remoteBad.Or(false)) return;
    // The set point of the other place goes on as the local one, which may be hours old or was never entered.
    SP = previousSP;
    Order(pmAuto);
    F_Man = false;
    F_Auto = true;
    EdVal = SP;
    SL = Narrow<float>(SP - TrimSP - TrimIn);
}

// Under the positional law an operator may move the output at any time: the law stands still for a while and then goes
// on from there.
void TPid::FollowOperator() {
    SP = EdVal;
    if (EdValOP != knownEdValOP) {
        if (!freezeTimer.Running()) {
            freezeTimer.Start();
            TrimOut = Narrow<float>(TrimOut + (EdValOP - OP));
            OP = knownEdValOP = EdValOP;
            Order(pmManual);
        } else if (freezeTimer.Elapsed() > TFix) {
            freezeTimer.Reset();
        }
    }
    knownEdValOP = EdValOP;
}

void TPid::LimitSetPoint() {
    SP = Within(SP, LL_SP, HL_SP);
    FLoLimOP = OP <= LL_OP;
    FHiLimOP = OP >= HL_OP;
    if ((SP > previousSP && FHiLimSP) || (SP < previousSP && FLoLimSP)) SP = previousSP;
    if (HLimSP && HRateSP != 0) SP = std::min(SP, Narrow<float>(previousSP + HRateSP));
    if (LLimSP && LRateSP != 0) SP = std::max(SP, Narrow<float>(previousSP - LRateSP));
    FHiLimSP = (InvPid ? FLoLimOP : FHiLimOP) || SP == HL_SP;
    FLoLimSP = (InvPid ? FHiLimOP : FLoLimOP) || SP == LL_SP;
    dSP = SP - previousSP;

    // A new set point is reached by the integral part alone, without a kick.
    if (Mode == pmAuto && std::exchange(knownEdVal, EdVal) != EdVal) balance = true;
    if (balance && !DisSPBal) {
        dSP = 0;
        balance = false;
    }
}

void TPid::Differences() {
    dFF = forwardBad.Or(false) ? 0 : FF - previousFF;
    const float before = dPV;
    dPV = Narrow<float>(PV - previousPV);
    d2PV = dPV - before;
    ER = Narrow<float>(PV - SP);
    ERZ = Narrow<float>(FB_PID - OP);
}

void TPid::Watch(float deviation, const TWatch& w) {
    const bool high = deviation >= w.High, low = deviation <= w.Low;
    if (!high && !low)
        w.Timer.Reset();
    else if (!w.Timer.Running())
        w.Timer.Start();
    if (w.Timer.Running() && w.Timer.Elapsed() >= double(TimeBase) * w.Time) {
        (high ? w.TooHigh : w.TooLow) = true;
        w.Timer.Reset();
    }
    if (deviation < w.High - w.Hysteresis) w.TooHigh = false;
    if (deviation > w.Low + w.Hysteresis) w.TooLow = false;
}

bool TPid::IncrementalLaw() {
    FTiZero = TI == 0;
    if (FTiZero) {
        Order(pmManual);
        return false;
    }
    const double law = FDiv(TD, TS) * d2PV + FDiv(TS, TI) * ER + double(KPP) * dE;
    dOP = Narrow<float>(double(KFF) * dFF + Action() * KP * law);
    if (dOP > HRateOP && HLimOP && HRateOP != 0)
        dOP = HRateOP;
    else if (dOP < -LRateOP && LLimOP && LRateOP != 0)
        dOP = -LRateOP;
    OP = Narrow<float>(OutputBase() + dOP);
    return true;
}

// When the output turns round while its actuator is still ahead of it, the step starts from where the actuator is.
float TPid::OutputBase() const {
    const bool ahead = feedbackIn && !feedbackBad.Or(false) && !FBEnable && FFEnable && !SameSign(dOP, previousDOP) &&
                       SameSign(FB_PID - previousOP, dOP);
    return ahead ? FB_PID : previousOP;
}

// While the value presses the output against a limit, the law takes a new start there, so that the output leaves the
// limit as soon as the value turns. The value may change in any cycle, so dPV, that of one cycle, does not tell.
void TPid::PositionalLaw() {
    if (freezeTimer.Running()) return;
    const double gain = Action() * KP, slope = gain * KPP, press = Action() * double(sampleDPV);
    const double rest = double(KFF) * FF + gain * FDiv(TD, TS) * dPV + TrimOut + baseOP;
    const double wanted = rest + slope * (double(PV) - SP - shiftSP);
    const bool stays = (FHiLimOP && press > 0 && wanted >= HL_OP) || (FLoLimOP && press <= 0 && wanted <= LL_OP);
    if (stays && !DisSPBal && slope != 0)
        shiftSP = Narrow<float>(PV - SP - FDiv(OP - rest, slope));
    else
        OP = Narrow<float>(wanted);
}

// ── The output ──────────────────────────────────────────────────────────────────────────────────────────────────────

void TPid::FinishOutput() {
    if (!forwardBad.Or(false)) previousFF = FF;
    if (!Automatic()) {
        deviationTimer.Reset();
        responseTimer.Reset();
    }
    HighAbs = PV > HAA;
    LowAbs = PV < LAA;
    OP = Automatic() ? Within(OP, LL_OP, HL_OP) : Within(OP, XBMin, XBMax);
    if ((OP > previousOP && FHiLimOP) || (OP < previousOP && FLoLimOP)) OP = previousOP;
    CountMoves();
    EdValOP = knownEdValOP = OP;
    if (outputOut && !followsDrive) *outputOut = OP;

    CAlarms =
        HighAbs || LowAbs || HighDV || LowDV || HighDZ || LowDZ || F_Man || F_Auto || TooSlow || FTiZero || FTaumMax;
}

// Applies the dead band of the output, and raises FTaumMax when the actuator is moved so often that it wears out.
void TPid::CountMoves() {
    if (std::abs(OP - previousOP) >= Sigout) {
        moveTimer.Reset();
        const int averaged = std::max<int>(N, 1);
        if (++moves <= averaged) return;
        averagingTimer.Stop();
        averagePeriod = float(TimeBase * (double(averagingTimer.Elapsed()) / averaged));
        moves = 0;
        FTaumMax = Automatic() && averagePeriod < TAum;
        return;
    }
    OP = previousOP;
    if (!Automatic()) {
        FTaumMax = false;
    } else if (FTaumMax) {
        if (!moveTimer.Running()) moveTimer.Start();
        if (moveTimer.Elapsed() > std::nearbyint(5.0 * TAum * TimeBase)) {
            FTaumMax = false;
            moveTimer.Reset();
        }
    }
}
