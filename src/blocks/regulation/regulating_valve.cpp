// Set point, diagnostic zones and what the regulating valve changes in the control unit. Its cycle is in
// regulating_valve_serve.cpp.
#include "blocks/regulation/regulating_valve.h"

#include "base/arithmetic.h"
#include "engine/device.h"

TIVC::TIVC() {
    CTm = 6300;
    OutTyp = otReversing;
    ADir.Byte = pdRegulate;
}

void TIVC::InitRefs() {
    TUlu::InitRefs();
    module = nullptr;
    dataArrived = noData = nullptr;
    if (RefTrustMode(RefNo<&TIVC::Sensor>()) != tmReal || !Device()) return;
    const auto range = ModuleRangeOf(*this, RefNo<&TIVC::Sensor>());
    if (!range || !range->Module->Is(kyCodeInputs)) return;
    module = range->Module;
    const auto mark = [this](QStringView name) {
        return static_cast<const TBool*>(module->FieldAddr(module->FieldNumberByName(name)));
    };
    dataArrived = mark(u"DataArrived");
    noData = mark(u"Al_NoData");
}

void TIVC::Start() {
    TUlu::Start();
    sampleTimer.Start();
    standTimer.Reset();
    correctTimer.Start();
    FB = FB0;
    TLS = tlStands;
    zone = previousZone = sampledZone = znUnknown;
    motion = mnNone;
    LowSP = -1;
    SPFB = knownSPFB = 65535;
    if (Limits) RecalcZones();
    SP = FBProc = knownSP = FBMin;
    Learnt = {{float(FB0)}, {float(FB100)}, {float(CTm)}, {float(SW)}, {float(Gap)}, {}, {}};
    seen = {};
    strokeStart = 0;
}

void TIVC::SwitchSimulation() {
    SwitchSimulationTo(SimulatedTrust() | Trust(RefNo<&TIVC::Sensor>(), tmNone) |
                       Trust(RefNo<&TIVC::AMS0In>(), tmFalse) | Trust(RefNo<&TIVC::AMS1In>(), tmFalse));
}

// ── Scales and zones ────────────────────────────────────────────────────────────────────────────────────────────────

float TIVC::CodeToValue(int code) const {
    return Narrow<float>(FBMin + (double(code) - FB0) * FDiv(double(FBMax) - FBMin, Span()));
}
qint64 TIVC::CodesIn(qint64 ticks) const {
    return IDiv(Span() * ticks + CTm / 2, CTm);
}
qint64 TIVC::TicksFor(qint64 codes) const {
    return IDiv(codes * CTm + Span() / 2, Span());
}
TIVC::TPart TIVC::PartOf(int code) const {
    return code <= FB0 + wDOff ? paClosed : code >= FB100 - wDOff ? paOpen : paMiddle;
}

int TIVC::CoastTime() const {
    const qint32 time = Round<qint32>(FDiv(SW, Span()) * CTm + 60);
    return std::max({time, 75, Round<qint32>(double(CTm) * DB / 200 + 60)});
}

void TIVC::RecalcZones() {
    const double codes = double(Span()) * Prec / 100, ticks = double(CTm) * Prec / 100;
    const auto factor = [this](QStringView zone, float own) { return double(Limits ? Limits->Factor(zone) : own); };
    wDB = Round<quint16>(double(Span()) * DB / 100);
    wTOff = Narrow<quint16>(Gap + 1 + Round<qint64>(ticks * factor(u"wTOff", kToff)));
    wDFB = Round<quint16>(codes * factor(u"wDFB", kDFb));
    wDOff = Round<quint16>(codes * factor(u"wDOff", kDoff));
    wDOn = Round<quint16>(codes * factor(u"wDOn", kDon));
    wNoReg = std::max({Round<quint16>(codes * factor(u"wNoReg", kNoReg)), wDB, wDOff});
    wLim = Round<quint16>(codes * factor(u"wLim", kLim));
    wTSW = Narrow<quint16>(CoastTime());
    if (NodeRunsPlant()) Flags |= fbSetPointsChanged;
}

void TIVC::FieldWritten(int n) {
    TUlu::FieldWritten(n);
    if (IsField<&TIVC::wDB>(n)) DB = Narrow<float>(std::nearbyint(FDiv(wDB * 100.0, Span()) * 100) / 100);
    if (IsField<&TIVC::CTm, &TIVC::FB0, &TIVC::FB100, &TIVC::SW, &TIVC::Gap, &TIVC::wDB, &TIVC::DB, &TIVC::Prec>(n) ||
        IsField<&TIVC::kToff, &TIVC::kDFb, &TIVC::kDoff, &TIVC::kDon, &TIVC::kNoReg, &TIVC::kLim>(n))
        RecalcZones();
}

// ── Set point ───────────────────────────────────────────────────────────────────────────────────────────────────────

// A set point within wNoReg of an end is moved to that end.
quint16 TIVC::SetPointCode() {
    const double range = double(FBMax) - FBMin, near = wNoReg * FDiv(range, Span());
    if (range < 0) ThrowOutOfRange();  // each end would mean the other, and the drive would reverse in every cycle
    if (SP <= FBMin + near)
        SP = FBMin;
    else if (SP >= FBMax - near)
        SP = FBMax;
    return Narrow<quint16>(FB0 + Round<qint32>((double(SP) - FBMin) * FDiv(Span(), range)));
}

// SP follows a target that a command or an interlock has changed, unless a new SP was written in the same cycle. What
// people enter during an alarm holds once that is cleared.
void TIVC::FollowTarget() {
    const bool waits = Mode == umAlarm && SP == enteredSP;
    if (TargetFB != std::exchange(knownTarget, TargetFB) && SP == knownSP && !waits) {
        SP = CodeToValue(TargetFB);
        if (SPFB != TargetFB) {
            SPFB = TargetFB;
            Command = ucNone;
            Flags &= quint16(~fbDirectivesChanged);
        }
    }
}

void TIVC::ApplySetPoint(bool fromServe) {
    if (Mode < umManual) return;
    const bool ordered = SP == std::exchange(enteredSP, NAN);
    if (!ordered && SP == CodeToValue(TargetFB)) return;  // one that was stopped near an end does not go on to it
    const quint16 code = SetPointCode();
    const TPart part = PartOf(code);
    if (part != paMiddle && part == PartOf(FB)) return;
    // Whoever enters 0 or 100 moves a locked valve too. A regulator would send it from end to end for ever, since
    // nothing in between is obeyed.
    if ((part == paMiddle ? RegLocked || LowSP >= 0 : RegLocked && !ordered) && !RunsElsewhere()) {
        SPFB = TargetFB;  // the target of the lower level holds
        return;
    }
    if (std::abs(code - SPFB) < double(Span()) * Prec / 400) return;
    if (TLS != tlStands && (code >= FB) != (TargetFB >= FB)) strokeStart = 0;
    SPFB = code;
    Flags |= fbDirectivesChanged;
    if (fromServe && MeansClosed(SPFB))
        OrderEnd(false);
    else if (fromServe && MeansOpen(SPFB))
        OrderEnd(true);
}

void TIVC::OrderEnd(bool open) {
    const qint32 order = open ? ucStart : ucStop;
    if (Command == order) return;
    Command = order;
    endBySetPoint = true;
    RunCommand(*CommandFieldInfo());
    enteredSP = NAN;  // nobody has
}

// A new set point at one end turns an ADir for the other end round, or the two would send the valve back and forth.
void TIVC::DirectProgram() {
    if (Mode != umAuto || SPFB == knownSPFB) return;
    if (MeansClosed(SPFB) && ADir.Byte == pdOpen) ADir.Byte = pdClose;
    if (MeansOpen(SPFB) && ADir.Byte == pdClose) ADir.Byte = pdOpen;
}

void TIVC::ExecCommand(int n) {
    if (IsField<&TIVC::SP>(n)) enteredSP = SP;
    if (!IsField<&TFBObj::Command>(n)) return;
    if ((Command == ucStart || Command == ucStop) && TakesMoves()) SP = enteredSP = Command == ucStart ? FBMax : FBMin;
    if (Command == ucAllowRegulation && !RunsElsewhere()) {
        RegLocked = false;
        LowSP = -1;
        ADir.Byte = pdRegulate;
    }
}

void TIVC::CommandToNU(int n) {
    TUlu::CommandToNU(n);
    if (!IsField<&TFBObj::Command>(n)) return;
    if (Command == ucStart || Command == ucStop) SP = Command == ucStart ? FBMax : FBMin;
    if (Command == ucAllowRegulation) Flags |= fbDirectivesChanged;
    ApplySetPoint(false);
}

// ── What differs from other control units ───────────────────────────────────────────────────────────────────────────

void TIVC::SetState(bool stable, bool moving) {
    regulating = false;
    TUlu::SetState(stable, moving);
}

void TIVC::StopSwitching() {
    budget = initialBudget = referenceBudget = 0;
    if (TLS != tlStands) standTimer.Start();
    TUlu::StopSwitching();
}

void TIVC::StopOnFault() {
    if (TLS != tlStands && !standTimer.Running()) standTimer.Start();
    Switch(DO2, false);
    regulating = planRequested = stopRequested = springReturns = false;
    TUlu::StopOnFault();
}

void TIVC::SetDirection(bool dir, bool force) {
    if (servesModes && Mode == umAuto && !force) {
        if (ADir.Byte == pdRegulate) return;
        force = regulating && ADir.Byte == pdOpen;
    }
    TUlu::SetDirection(dir, force);
}

// After an alarm a regulating valve goes on from where it stands.
void TIVC::ResumeOrder() {
    if (!regulating) TUlu::ResumeOrder();
}

void TIVC::SetMode(quint8 mode) {
    const bool regulate =
        mode == umAuto && Mode != umAuto && !stopIsDue && (ADir.Byte == pdRegulate || regulating || !RegLocked);
    TUlu::SetMode(mode);
    if (regulate) ADir.Byte = pdRegulate;
}

// The zones are judged anew, so that a fault that lasts comes back.
void TIVC::ClearAlarm() {
    if (!Alm && AlarmNo == 0) return;
    TUlu::ClearAlarm();
    zone = znUnknown;
}
