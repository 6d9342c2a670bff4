#include "blocks/analog/composite_point.h"

#include "base/arithmetic.h"
#include "base/format.h"
#include "base/pattern.h"
#include "engine/naming.h"
#include "engine/project.h"

TTypeDesc TSAPoint::Describe() {
    TFieldRow command = Again<TFBPAPT>(u"Command");
    command.DataType = dtCommandSU;
    return {.Key = {fkAnalog, 9},
            .Flags = fbLink,
            .Fields = {command, F<&TSAPoint::CfXI>(u"CfXI"_s, u"Коэффициент фильтрации показаний АД"_s, dtTuning),
                       F<&TSAPoint::THold>(u"THold"_s,
                                           u"Время удержания аномального состояния выхода за границы L, H"_s, dtTuning),
                       F<&TSAPoint::TReg>(u"TReg"_s, u"Интервал регулярной передачи с НУ на СУ"_s, dtTuning),
                       F<&TSAPoint::TArj>(u"TArj"_s, u"Интервал между записями в архив на СУ"_s, dtTuningSU),
                       F<&TSAPoint::XSim>(u"XSim"_s, u"Затравка имитации сигнала"_s, dtSetPointSU)},
            .Commands = SimulationCommands(),
            .WholeUndo = true};
}

void TSAPoint::FieldWritten(int n) {
    TFBPAPT::FieldWritten(n);
    if (NodeRole() == nrClient) return;  // it measures nothing
    if (IsField<&TSAPoint::ADMin, &TSAPoint::ADMax, &TSAPoint::XBmin, &TSAPoint::XBmax>(n))
        scale = TAnalogScale::Of(ADMin, ADMax, XBmin, XBmax);
}

void TSAPoint::ExecCommand(int n) {
    if (!IsField<&TFBObj::Command>(n)) return;
    MoveSimulated(XSim);
    Command = 0;
}

QString TSAPoint::ValueName(int n, const TFieldValue& value) const {
    return IsField<&TSAPoint::CfXI>(n) ? QString() : TFBPAPT::ValueName(n, value);
}

void TSAPoint::Start() {
    scale = TAnalogScale::Of(ADMin, ADMax, XBmin, XBmax);
    XADH = XALINT = XAL = XALL = XAH = XAHH = false;
}

bool TSAPoint::Held() {
    if (!holdTimer.Running()) holdTimer.Start();
    if (holdTimer.Elapsed() < quint32(THold)) return false;
    holdTimer.Reset();
    return true;
}

void TSAPoint::Serve() {
    if (!Ok) {
        holdTimer.Reset();
        notifyTimer.Start();
    }
    if (RunsElsewhere()) {
        Ok = true;
    } else {
        Guarded(u"TSAPoint.Serve", this, [this] { Measure(); });  // a filter that fails leaves the bounds watched
        UpdateAlarms();
    }
    NotifyEvery(TArj);
}

void TSAPoint::Measure() {
    XT = AIACP ? Narrow<float>(scale.Value(AIACP.Read())) : XSim;
    if (!Ok) {
        XI = XT;
        Ok = true;
    }
    DXT = XT - XI;
    const auto limited = [this](float limit) { return std::clamp(DXT, -limit, limit); };
    if (!AIACP) {
        DXT = limited(std::fabs(XdBH) / 2);
        SetAlarm(XADH, false);
    } else if (std::fabs(DXT) > XdBH) {
        SetAlarm(XADH, true);
        fastTimer.Start();
        DXT = limited(std::fabs(XdBH));
    } else if (XADH && fastTimer.Elapsed() >= quint32(THold)) {
        SetAlarm(XADH, false);
    }
    XI = Narrow<float>(XI + CfXI * DXT);
}

void TSAPoint::UpdateAlarms() {
    const auto clear = [this](std::initializer_list<TBool*> flags) {
        for (TBool* flag : flags) SetAlarm(*flag, false);
    };
    if (IlAlm && *IlAlm) {
        holdTimer.Reset();
        clear({&XADH, &XAL, &XALL, &XAH, &XAHH});
        SetAlarm(XALINT, XI < XBmin || XI > XBmax);
        return;
    }
    const bool high = XI > XBH;
    if (!high && XI >= XBL) {
        SetAlarm(XALINT, false);
        if ((XAL || XALL || XAH || XAHH) && Held()) clear({&XAL, &XALL, &XAH, &XAHH});
        return;
    }
    TBool &yellow = high ? XAH : XAL, &red = high ? XAHH : XALL;
    if (high)
        clear({&XAL, &XALL});
    else
        clear({&XAH, &XAHH});
    SetAlarm(XALINT, high ? XI > XBmax : XI < XBmin);
    SetAlarm(yellow, true);
    if (XALINT || (high ? XI > XBHH : XI < XBLL)) {
        SetAlarm(red, true);
        holdTimer.Reset();
    } else if (!red) {
        holdTimer.Reset();
    } else if (Held()) {
        SetAlarm(red, false);
    }
}

QString TSAPoint::CheckConfig() {
    QString text = CheckRanges(false);
    const QString me = DescribeFB(this);
    if (TReg < 10 || TReg > 500)
        AddLine(text, Format(u"В %s время между передачами данных с НУ на СУ (TReg) должно быть от 100 мсек до 5 сек, "
                             u"а не %.3f сек.",
                             me, TReg / 100.0));
    if (TArj > 60000)
        AddLine(text, Format(u"В %s время между архивациями (TArj) должно быть меньше 10 минут, а не %.3f минут.", me,
                             TArj / 6000.0));
    else if (TArj != 0 && (TReg == 0 || TArj % TReg != 0))
        AddLine(text, Format(u"В %s время между архивациями (TArj) должно быть кратно TReg (%.3f сек), а не %.3f сек.",
                             me, TReg / 100.0, TArj / 100.0));
    return text;
}

// ── The output ──────────────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TIAOut::Describe() {
    return {.Key = {fkAnalog, 11},
            .Flags = fbLink,
            .Fields = {F<&TIAOut::Cmd>(u"Cmd"_s, u"Задание в кодах АЦП"_s, dtSavedDirective),
                       F<&TIAOut::Step>(u"Step"_s, u"Max измннение за 10 мсек"_s, dtAutoProject),
                       F<&TIAOut::TM>(u"TM"_s, u"Полное время перехода ADMin-ADMax"_s, dtTuningSU),
                       F<&TIAOut::ADMin>(u"ADMin"_s, u"АЦП. Минимум диапазона показаний АД"_s, dtEditorSU),
                       F<&TIAOut::ADMax>(u"ADMax"_s, u"АЦП. Максимум диапазона показаний АД"_s, dtEditorSU),
                       F<&TIAOut::XBmin>(u"XBmin"_s, u"Минимум диапазона показаний АД (физ. ед.)"_s, dtEditorSU),
                       F<&TIAOut::XBmax>(u"XBmax"_s, u"Максимум диапазона показаний АД (физ. ед.)"_s, dtEditorSU)},
            .Refs = {R<&TIAOut::SP>(rkFloat, u"SP"_s, u"Задание (физ.ед.)"_s, acRequiredSU),
                     R<&TIAOut::AO>(rkFloatOut, u"AO"_s, u"Выход ЦАП"_s, acRequiredRW)},
            .WholeUndo = true};
}

void TIAOut::FieldWritten(int n) {
    TFB::FieldWritten(n);
    if (NodeRole() == nrClient) return;
    if (IsField<&TIAOut::TM, &TIAOut::ADMin, &TIAOut::ADMax, &TIAOut::XBmin, &TIAOut::XBmax>(n)) Rescale();
}

void TIAOut::Start() {
    rampTimer.Reset();
    Rescale();
}

void TIAOut::Rescale() {
    scale = TAnalogScale::Of(ADMin, ADMax, XBmin, XBmax);
    Step = TM == 0 ? 65535 : quint16(std::max(1, std::abs(ADMax - ADMin) / (TM + 1)));
}

void TIAOut::Serve() {
    const bool begins = !Ok;
    Ok = SP && AO;
    if (!Ok) return;
    // Its module has held that over a restart. After a long stop a feeder would run until the ramp has taken it back.
    if (begins && Cmd && !RunsElsewhere() && !Project()->StoodLong) AO.Write(Cmd);
    const quint16 code = scale.Code(double(*SP));
    if (code != Cmd) {
        Cmd = code;
        Flags |= fbDirectivesChanged;
    }
    if (RunsElsewhere()) return;
    if (AO.Read() == Cmd) {
        rampTimer.Stop();  // a timer left running would let the next ramp begin with a jump
    } else if (!rampTimer.Running()) {
        rampTimer.Start();
        moved = 0;
        Move(1);
    } else if (const quint32 elapsed = rampTimer.Elapsed(); elapsed > moved) {
        Move(elapsed - std::exchange(moved, elapsed));
    }
}

void TIAOut::Move(quint32 ticks) {
    const int limit = int(std::min<quint64>(quint64(Step) * ticks, 65535)), now = AO.Read();
    AO.Write(quint16(now + std::clamp(Cmd - now, -limit, limit)));
}

QString TIAOut::CheckConfig() {
    if (XBmin < XBmax) return {};
    return Format(u"В %s минимум диапазона АД (%s) должен быть МЕНЬШЕ максимума (%s)", DescribeFB(this),
                  FormatGeneral(double(XBmin)), FormatGeneral(double(XBmax)));
}
