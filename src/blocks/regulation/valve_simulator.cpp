// How the simulated actuator moves and what it shows; its rows are in valve_simulator_rows.cpp.
#include "blocks/regulation/valve_simulator.h"

#include "base/arithmetic.h"
#include "base/format.h"
#include "blocks/drives/discrete_output.h"
#include "engine/naming.h"

TIvcI::TIvcI() {
    const int span = Span();
    WSC = quint16(FB0 + span * 25 / 100);
    WSO = quint16(FB0 + span * 75 / 100);
    TMB = TM / 20;
    Gap = TM / 100;
    SW = Dev = KBOff = quint16(span / 200);
    MaxTemp = quint16((100 - MaxOnTime) * TM * 2 / 100);
    AMSOff = quint16(SW * TM * 2 / span);
    SafePos = FB = FB0;
    Outputs[oiS0].Value = Outputs[oiRS].Value = true;
    Outputs[oiRS].Mode = 2;
    Outputs[oiLS].Mode = Outputs[oiAL].Mode = 1;
}

void TIvcI::Start() {
    for (TTickTimer* timer : {&moveTimer, &inputTimer, &countTimer, &sensorTimer, &switchTimer}) timer->Start();
    onTimer.Reset();
    State = Cmd = running = moStand;
    reserve = CurOnTime = 0;
    CurPeriod = MinPeriod;
    switchOns = 0;
    Quick = true;
    SafePos = std::max(SafePos, FB0);
    if (!External()) FB = std::clamp(FB, std::min(FB0, FB100), std::max(FB0, FB100));
    if (sensor && External())
        FB = sensor.Read();
    else if (sensor)
        sensor.Write(FB);
    WriteOutputs();
}

void TIvcI::Serve() {
    if (RunsElsewhere()) {
        FBProc = CodeToValue(External() ? SimFB : FB);
        return;
    }
    // One stage that fails leaves the others running.
    if (!Ok || inputTimer.Elapsed() >= InpScan) Guarded(u"TIvcI.Serve Input", this, [this] { ReadInputs(); });
    const quint32 passed = countTimer.Elapsed();
    if (passed == 0) alternate = false;
    if (!Ok || passed >= 2) Guarded(u"TIvcI.Serve Count", this, [&] { Move(int(std::min(passed, 255u))); });
    const bool sensorDue = !Ok || sensorTimer.Elapsed() >= FBScan;
    const bool switchesDue = !Ok || switchTimer.Elapsed() >= KBScan;
    if (sensorDue || switchesDue) Guarded(u"TIvcI.Serve Out", this, [&] { ShowPosition(sensorDue, switchesDue); });
    Ok = true;
}

// ── Commands ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TIvcI::ReadInputs() {
    inputTimer.Start();
    if (closeIn) Close = *closeIn;
    if (openIn) Open = *openIn;
    if (quickIn) Quick = *quickIn;
    DecodeInputs();
}

void TIvcI::DecodeInputs() {
    const bool closed = Outputs[oiS0].Value, opened = Outputs[oiS1].Value;
    const bool closePulse = Close && !seenClose, openPulse = Open && !seenOpen;
    seenClose = Close, seenOpen = Open;
    bool close = Close, open = Open;
    switch (OutTyp) {
        case otSolenoid:
            open = Close && !opened;
            close = !Close && !closed;
            break;
        case otReversing: break;
        case otTwoPulses:
            if (closePulse != openPulse) latched = closePulse ? moClose : moOpen;
            break;
        case otSlowOutput:
            if (closePulse) latched = latched == moOpen || opened ? moClose : moOpen;
            break;
        case otOnePulse:
            if (closePulse && latched == moStand) latched = SimFB < FB0 + Span() / 2 ? moOpen : moClose;
            break;
        case otBernard: {  // the input that drives it home only holds it against the spring
            const bool homeIsOpen = SafePos > FB0 + Span() / 2;
            Quick = homeIsOpen ? Open : Close;
            (homeIsOpen ? open : close) = false;
            break;
        }
        default: Assert(false, u"Неверный тип управления"_s);
    }
    if (OutTyp >= otTwoPulses && OutTyp <= otOnePulse) {
        if (latched == (opened ? moOpen : closed ? moClose : moBoth)) latched = moStand;
        open = latched == moOpen;
        close = latched == moClose;
    }
    Cmd = quint8(close * 2 + open);
    // Close and Open show the decoded command, unless they are unwired and so written directly.
    if (OutTyp == otBernard) return;
    if (closeIn) Close = close;
    if (openIn || !HasTwoInputs()) Open = open;
}

// ── The drive ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TIvcI::Move(int step) {
    countTimer.Start();
    BrakeOnStone(step);
    if (!Quick && stoneCount == 0) ReturnBySpring(step);
    if ((Cmd == moOpen || Cmd == moClose) && Cmd != running) BeginMove();

    const int position = std::clamp(Drive(), -int(AMSOff), TM + AMSOff);
    if (running != moStand && State == running) FeelTorque(position, step);
    Warm(position != SimPos, step);
    SimPos = Narrow<qint16>(position);
}

// On the stone the drive moves in only one of StoneKind + 1 steps.
void TIvcI::BrakeOnStone(int step) {
    stoneCount = stoneBrakes && stoneCount < StoneKind ? stoneCount + 1 : 0;
    if (stoneCount == 0) return;
    if (moveTimer.Elapsed() < quint32(step))
        moveTimer.Start();
    else
        moveTimer.Adjust(step);
    if (running == moStand || running == moBoth) reserve = 0;
}

void TIvcI::ReturnBySpring(int step) {
    const int home = int(IDiv((qint64(SafePos) - FB0) * TM + Span() / 2, Span()));
    if (safe.Touched && SimPos == home) return;
    Assert(TMB != 0, u"Время быстрого перевода равно 0"_s);
    const int most = (step * TM + TMB / 2) / TMB;
    const auto nearer = [&](int from) { return from + std::clamp(home - from, -most, most); };
    SimPos = Narrow<qint16>(nearer(SimPos));
    moveStart = nearer(moveStart);
    CurOver = 0;
    closingTorque = openingTorque = 0;
}

void TIvcI::BeginMove() {
    reserve = Gap;
    running = Cmd;
    moveTimer.Start();
    moveStart = SimPos;
    if (onTimer.Running()) {
        const int n = switchOns = std::min(switchOns + 1, 10);
        const qint64 period = onTimer.Elapsed();
        const auto mean = [n](qint64 before, qint64 now) { return (before * (n - 1) + now + n / 2) / n; };
        CurPeriod = Narrow<qint32>(mean(CurPeriod, period));
        CurOnTime = Narrow<quint16>(mean(CurOnTime, IDiv(qint64(onTime) * 100 + period / 2, period)));
    }
    onTimer.Start();
}

// Returns the new position in ticks of travel.
int TIvcI::Drive() {
    alternate = !alternate;
    const int travelled = int(std::min<quint32>(moveTimer.Elapsed(), 2u * TM)) + (alternate && stoneCount == 0);
    const auto code = [this](int position) { return int(IDiv(qint64(position) * Span() + TM / 2, TM)); };

    if (running == moOpen || running == moClose) {
        int position = SimPos;
        State = travelled > reserve ? running : quint8(moStand);
        if (State != moStand) position = moveStart + (running == moOpen ? 1 : -1) * (travelled - reserve);
        if (Cmd == moOpen || Cmd == moClose) return position;
        reserve = SW;
        running = Cmd;
        moveTimer.Start();
        onTime = onTimer.Elapsed();
        moveStart = position;
        stopCode = code(position);
        return position;
    }
    running = Cmd;
    if (reserve != 0 && State != moStand) {
        const int position = moveStart + (State == moOpen ? 1 : -1) * travelled;
        if (std::abs(code(position) - stopCode) <= reserve) return position;
    }
    reserve = 0;
    State = moStand;
    moveTimer.Reset();
    return moveStart = SimPos;
}

void TIvcI::FeelTorque(int position, int step) {
    const bool opening = running == moOpen, blocked = opening ? position <= SimPos : position >= SimPos;
    const int most = 3 * MaxOver;
    const auto strain = [=](int torque, bool feed) {
        return feed ? std::min(torque + step, most) : std::max(torque - step, 0);
    };
    CurOver = Narrow<quint16>(strain(CurOver, blocked));
    if (blocked || opening) closingTorque = strain(closingTorque, !opening);
    if (blocked || !opening) openingTorque = strain(openingTorque, opening);
}

// The motor cools while it stands, at such a rate that its rated duty keeps it just warm.
void TIvcI::Warm(bool moving, int step) {
    heat += (moving ? 100 - MaxOnTime : -MaxOnTime) * step;
    const int degrees = heat > 100 || heat < -99 ? heat / 100 : 0;
    heat -= degrees * 100;
    if (CurTemp + degrees <= 65535) CurTemp = quint16(std::max(CurTemp + degrees, 0));
}

// ── What it shows ───────────────────────────────────────────────────────────────────────────────────────────────────

void TIvcI::ShowPosition(bool sensorDue, bool switchesDue) {
    // The lower level computes this in 16 bits and so gives only every second code; the same is done here.
    SimFB = External()
                ? FB
                : FB0 + 2 * int(IDiv(qint64(SimPos) * (Span() / 2) + TM / 4, TM)) + (TM % 2 == 1 && SimPos >= TM / 2);
    UpdateStone();
    if (sensorDue) {
        sensorTimer.Start();
        Guarded(u"TIvcI.Serve Out Sensor", this, [this] { TransferPosition(); });
    }
    if (switchesDue) {
        switchTimer.Start();
        Guarded(u"TIvcI.Serve Out Switches", this, [this] { ServeSwitches(); });
        WriteOutputs();
    }
}

void TIvcI::UpdateStone() {
    const int beyond = SimFB - Stone, near = (3 * KBOff + 2) / 4;
    stoneBrakes = Stone != 0 && (std::abs(beyond) < near || (running == moClose && beyond >= 0 && beyond <= KBOff) ||
                                 (running == moOpen && beyond <= 0 && beyond >= -KBOff));
}

void TIvcI::TransferPosition() {
    if (External()) {
        if (sensor) FB = sensor.Read();
    } else {
        double deviation = 0;
        if (Dev != 0)
            deviation = std::clamp(std::normal_distribution(0.0, Dev / 2.0)(noise), -double(Dev), double(Dev));
        FB = quint16(std::clamp(SimFB + int(deviation), 0, 65535));
        if (sensor) sensor.Write(FB);
    }
    FBProc = CodeToValue(FB);
}

void TIvcI::ServeSwitches() {
    Touch(Outputs[oiWS0], WSC);
    Touch(Outputs[oiWS1], WSO);
    Touch(safe, SafePos);
    const bool closed = SimFB <= FB0, opened = SimFB >= FB100;
    bool& lastOpened = Outputs[oiS2].Touched;
    lastOpened = opened || (lastOpened && !closed);
    const bool hot = CurTemp > MaxTemp, longOn = CurOnTime > MaxOnTime, often = CurPeriod < MinPeriod;

    const bool values[] = {closed,
                           opened,
                           lastOpened,
                           Outputs[oiWS0].Touched,
                           Outputs[oiWS1].Touched,
                           CurOver > MaxOver,
                           hot,
                           longOn,
                           often,
                           closingTorque > MaxOver,
                           openingTorque > MaxOver,
                           false,
                           true,
                           hot || longOn || often};
    for (int i = 0; i < outputCount; ++i) Show(TOutput(i), values[i]);
}

// A switch on the way is pressed when the position reaches it and let go when it has passed.
void TIvcI::Touch(TSignal& s, int threshold) {
    const int beyond = SimFB - threshold;
    s.Touched = std::abs(beyond) <= KBOff && (s.Touched || (s.Above ? beyond <= 0 : beyond >= 0));
    s.Above = beyond > 0;
}

void TIvcI::Show(TOutput output, bool value) {
    enum { omNormal, omOff, omOn, omChatter };
    TSignal& s = Outputs[output];
    Assert(s.Mode <= omChatter && s.Chatter <= 2, u"Неверный режим выхода имитатора клапана"_s);
    switch (s.Mode) {
        case omOff: value = false; break;
        case omOn: value = true; break;
        case omChatter:
            // A chattering output shows a change, takes it back once, and then keeps it.
            if (s.Chatter == 0 && value != bool(s.Value))
                s.Chatter = 1;
            else if (s.Chatter == 1)
                value = !value, s.Chatter = 2;
            else
                s.Chatter = 0;
    }
    s.Value = value;
}

void TIvcI::WriteOutputs() {
    for (const TSignal& s : Outputs)
        if (s.Target) *s.Target = s.Value;
}

// ── Scales and the hand ─────────────────────────────────────────────────────────────────────────────────────────────

float TIvcI::CodeToValue(qint32 code) const {
    return Narrow<float>(FBMin + (double(code) - FB0) * FDiv(double(FBMax) - FBMin, Span()));
}
int TIvcI::PosToSlider(int code) const {
    return Round<qint32>(FDiv(code - FB0, Span()) * TM);
}
int TIvcI::SliderToPos(int ticks) const {
    return Round<qint32>(FDiv(ticks, TM) * Span() + FB0);
}

void TIvcI::MoveTo(int ticks) {
    const int distance = ticks - SimPos;
    if (running != moStand && State == running) FeelTorque(ticks, 2 * (std::abs(distance) + 1));
    moveStart += distance;
    SimPos = Narrow<qint16>(ticks);
}

QString TIvcI::CheckConfig() {
    QString text = TFB::CheckConfig();
    if (TMB == 0 && (RefAt(RefNo<&TIvcI::quickIn>()) || OutTyp == otBernard))
        AddLine(text, Format(u"В %s поле TMB (%3.2f) должно быть БОЛЬШЕ 0 секунд", DescribeFB(this), TMB / 100.0));
    return text;
}
