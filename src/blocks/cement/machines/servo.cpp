#include "blocks/cement/machines/servo.h"

#include <algorithm>
#include <cmath>

#include "base/arithmetic.h"
#include "base/format.h"
#include "blocks/modules/module.h"
#include "engine/device.h"
#include "engine/naming.h"

namespace {

// The ticks within which a new feedback arrives.
qint64 ServicePeriod(const TFBIO* module) {
    constexpr qint64 usual = 100;
    return module && module->Is(kyCodeInputs) ? module->MaxNoServe : usual;
}

}  // namespace

TTypeDesc TIServo::Describe() {
    return {
        .Key = {fkUlu, 7},
        .Flags = fbLink,
        .Fields = {F<&TIServo::UseShim>(u"UseShim"_s, u"Использовать ШИМ"_s, dtEditor),
                   F<&TIServo::ADMin>(u"ADMin"_s, u"Минимум диапазона показаний аналогового датчика (код АЦП)"_s,
                                      dtEditor),
                   F<&TIServo::ADMax>(u"ADMax"_s, u"Максимум диапазона показаний аналогового датчика (код АЦП)"_s,
                                      dtEditor),
                   F<&TIServo::XBmin>(u"XBmin"_s, u"Минимум диапазона показаний аналогового датчика (физ. ед.)"_s,
                                      dtEditorSU),
                   F<&TIServo::XBmax>(u"XBmax"_s, u"Максимум диапазона показаний аналогового датчика (физ. ед.)"_s,
                                      dtEditorSU),
                   F<&TIServo::TM>(u"TM"_s, u"Полное время перемещения"_s, dtTuning),
                   F<&TIServo::TZH>(u"TZH"_s, u"Дополнительное время для отработки в одну сторону"_s, dtTuning),
                   F<&TIServo::TMAX>(u"TMAX"_s, u"Контрольное время вхождения в зону нечувствительности"_s, dtTuning),
                   F<&TIServo::DB>(u"DB"_s, u"Зона нечувствительности (физ. ед.)"_s, dtTuningSU),
                   F<&TIServo::IDB>(u"IDB"_s, u"Зона нечувствительности (код АЦП)"_s, dtTuning),
                   F<&TIServo::Corr>(u"Corr"_s, u"Коррекция на разбег(-) и выбег(+) (физ. ед.)"_s, dtTuningSU),
                   F<&TIServo::ICorr>(u"ICorr"_s, u"Коррекция на разбег(-) и выбег(+) (код АЦП)"_s, dtAutoTuning),
                   F<&TIServo::CntBH>(u"CntBH"_s, u"Максимальное количество импульсов отработки"_s, dtTuning),
                   F<&TIServo::TXT>(u"TXT"_s, u"Период передачи IXT с НУ на СУ"_s, dtTuning),
                   F<&TIServo::SP>(u"SP"_s, u"Уставка в физических единицах"_s, dtCommandSU),
                   F<&TIServo::ISP>(u"ISP"_s, u"Уставка в кодах АЦП"_s, dtSavedDirective),
                   F<&TIServo::XT>(u"XT"_s, u"Сигнал обратной связи (физ. ед.)"_s, dtStatusSU),
                   F<&TIServo::IXT>(u"IXT"_s, u"Сигнал обратной связи (код АЦП)"_s, dtStatus),
                   F<&TIServo::IXTPred>(u"IXTPred"_s, u"IXT в момент конца импульса отработки (код АЦП)"_s, dtStatus),
                   F<&TIServo::GS>(u"GS"_s, u"Состояние: останов/отработка"_s, dtStatus),
                   F<&TIServo::LocMode>(u"LocMode"_s, u"Местный режим"_s, dtStatus),
                   F<&TIServo::AL_NOUP>(u"AL_NOUP"_s, u"Нет отработки <больше>"_s, dtAlarm).Alarm(6),
                   F<&TIServo::AL_NODOWN>(u"AL_NODOWN"_s, u"Нет отработки <меньше>"_s, dtAlarm).Alarm(6),
                   F<&TIServo::AL_TMO>(u"AL_TMO"_s, u"Нет вхождения в зону нечувствительности"_s, dtAlarm).Alarm(4)},
        .Refs = {R<&TDoFB::DO0>(rkBoolOut, u"DO0"_s, u"Дискретный выход <меньше>"_s, acRequiredRW),
                 R<&TDoFB::DO1>(rkBoolOut, u"DO1"_s, u"Дискретный выход <больше>"_s, acRequiredRW),
                 R<&TIServo::Feedback>(rkFloatIn, u"AIXT"_s, u"Сигнал обратной связи"_s, acRequired),
                 R<&TIServo::LocalKey>(rkBoolIn, u"LS"_s, u"Ключ МПУ"_s, acTrusted)},
        .WholeUndo = true};
}

void TIServo::Constructed() {
    OutTyp = otReversing;
    MenuMask = 1;
}

void TIServo::InitFieldState(int n) {
    TDoFB::InitFieldState(n);
    if (IsField<&TIServo::ISP>(n)) States[size_t(n - 1)].Archive = false;
}

void TIServo::InitRefs() {
    TDoFB::InitRefs();
    module = FeedbackModule();
}

const TFBIO* TIServo::FeedbackModule() const {
    return dynamic_cast<const TFBIO*>(RefTarget(RefNo<&TIServo::Feedback>()).FB);
}

void TIServo::ExecCommand(int n) {
    if (!IsField<&TFBObj::Command>(n) || Command != 1) return;
    if (AL_TMO && !ordered) {
        lastISP = ISP = IXT;
        lastSP = SP = XT;
    }
    tracking = tracking || AL_TMO;
    ClearAlarms();
    Command = 0;
}

QString TIServo::CheckConfig() {
    const QString self = DescribeFB(this);
    QString text;
    if (OutTyp != otReversing)
        text = u"ФБ "_s + self + u" может работать только при дифференциальном управлении."_s +
               u" Установите OutTyp в TRUE."_s;
    const TFBIO* source = FeedbackModule();
    if (!source) return text;

    const qint64 period = ServicePeriod(source);
    const QString input = Device()->RefToText(RefAt(RefNo<&TIServo::Feedback>()));
    if (period >= TZH)
        AddLine(text, Format(u"В ФБ %s значение поля TZH (%d) должно быть больше %s (%d)", self, TZH, input, period));
    if (!UseShim && Travel(period) >= IDB)
        AddLine(text, Format(u"В ФБ %s значение поля DB (%d) должно быть больше пробега за %s (%d). Увеличьте DB или "
                             u"установите UseShim",
                             self, IDB, input, Travel(period)));
    if (!UseShim && period >= TZH)
        AddLine(
            text,
            Format(u"В ФБ %s значение поля TZH (%d) должно быть больше %s (%d). Увеличьте TZH или установите UseShim",
                   self, TZH, input, period));
    if (Travel(1) >= IDB)
        AddLine(text, Format(u"В ФБ %s значение поля DB (%d) должно быть больше пробега за 10 ms (%d).", self, IDB,
                             Travel(1)));
    return text;
}

// ── Codes and physical units ────────────────────────────────────────────────────────────────────────────────────────

// Empty ranges count as the first serve will repair them.
TAnalogScale TIServo::Scale() const {
    const double units = XBmax == XBmin ? 1 : double(XBmax) - XBmin;
    return {units / (ADMax == ADMin ? 1 : ADMax - ADMin), ADMin, XBmin};
}

int TIServo::CodeSpan() const {
    return std::max(std::abs(ADMax - ADMin), 1);
}

qint64 TIServo::Travel(qint64 ticks) const {
    return Round<qint64>(double(CodeSpan()) * double(ticks) / std::max(TM, 1));
}

// A code beyond the range would drive the actuator against its end, or the other way once it has wrapped.
quint16 TIServo::SetPointCode() const {
    if (!std::isfinite(SP)) return ISP;
    const int otherEnd = ADMax == ADMin ? ADMin + 1 : ADMax;
    return quint16(std::clamp<int>(Scale().Code(SP), std::min<int>(ADMin, otherEnd), std::max<int>(ADMin, otherEnd)));
}

void TIServo::PhysToCodes() {
    const TAnalogScale scale = Scale();
    if (!std::isfinite(scale.PerCode)) return;  // a workstation mirrors whatever it is sent
    ISP = SetPointCode();
    if (std::isfinite(DB)) IDB = scale.DifferenceCode(DB);
    if (std::isfinite(Corr)) ICorr = Round<qint16>(std::clamp<double>(Corr / scale.PerCode, INT16_MIN, INT16_MAX));
    if (NodeRunsPlant()) Flags |= fbSetPointsChanged;
}

void TIServo::CodesToPhys() {
    const TAnalogScale scale = Scale();
    SP = Narrow<float>(scale.Value(ISP));
    DB = Narrow<float>(scale.Difference(IDB));
    Corr = Narrow<float>(scale.Difference(ICorr));
}

void TIServo::FieldWritten(int n) {
    TDoFB::FieldWritten(n);
    if (IsField<&TIServo::DB, &TIServo::Corr>(n)) PhysToCodes();
    if (IsField<&TIServo::IDB, &TIServo::ICorr>(n)) CodesToPhys();
    if (IsField<&TIServo::SP>(n) && NodeRunsPlant()) renewed = true;
}

// ── The cycle ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TIServo::SetUp() {
    ClearAlarms();
    tracking = false;
    GS = false;
    StopPulse();
    feedbackTimer.Start();
    simulationTimer.Start();
    if (ADMin == ADMax) ADMax < UINT16_MAX ? ++ADMax : --ADMin;
    if (XBmin == XBmax) XBmax += 1;
    lastISP = ISP;
    // Only the code outlives a restart. With SP left behind, the next change of DB would move the actuator.
    ordered = SetPointCode() != ISP;
    if (ordered && !renewed) SP = Narrow<float>(Scale().Value(ISP));
    lastSP = renewed ? NAN : SP;  // somebody may have entered one since the server's start
    simulatedPosition = IXT = ISP;
}

void TIServo::Serve() {
    if (!std::exchange(Ok, true)) SetUp();
    TakeSetPoint();
    if (!RunsElsewhere()) Control();
    XT = Narrow<float>(Scale().Value(IXT));
}

void TIServo::TakeSetPoint() {
    if (LocMode) {
        SP = XT;
        ISP = IXT;
    } else if (SP != lastSP && SetPointCode() != ISP) {
        ISP = SetPointCode();
        Flags |= fbDirectivesChanged;
    }
    lastSP = SP;
}

void TIServo::Control() {
    ReadFeedback();
    ReadLocalKey();
    CheckImpulse();
    if (LocMode) lastISP = ISP = IXT;
    ordered = ordered && !LocMode;
    const bool again = std::exchange(renewed, false) && AL_TMO;  // the same set point is an order too
    if (std::exchange(lastISP, ISP) != ISP || again) {
        ClearAlarms();
        tracking = ordered = true;
        approachTimer.Reset();
    }
    if (!pausing) {
        if (tracking) Track();
    } else if (pulseTime.Elapsed() > ServicePeriod(module)) {
        pulseTime.Reset();
        pausing = false;
    }
    // After a restart, or once a wire is mended, it does not set out by itself, but tells while it stands elsewhere. A
    // pulse ends at the edge of the zone, where its sensor may tremble.
    if (!tracking && !LocMode) AL_TMO = FeedbackLost() || std::abs(ISP - IXT) > (AL_TMO ? 1 : 2) * IDB;
}

void TIServo::ReadFeedback() {
    if (Simulated()) return SimulateFeedback();
    simulatedPosition = IXT = Feedback ? Feedback.Read() : 0;
}

void TIServo::SimulateFeedback() {
    if (simulationTimer.Elapsed() > 0) {
        simulationTimer.Start();
        const int step = int(std::max<qint64>(Travel(1), 1));
        const auto [lowest, highest] = std::minmax(ADMin, ADMax);
        if (GS)
            simulatedPosition = quint16(std::clamp<int>(simulatedPosition + (ADir ? step : -step), lowest, highest));
    }
    if (feedbackTimer.Elapsed() >= ServicePeriod(module)) {
        feedbackTimer.Start();
        IXT = simulatedPosition;
    }
}

void TIServo::ReadLocalKey() {
    if (!LocalKey) LocMode = false;
    if (!LocalKey || *LocalKey == LocMode) return;
    LocMode = *LocalKey;
    if (LocMode) {
        tracking = false;
        if (GS) StopPulse();
        StopPulse();  // and no pause either
    } else {
        IXTPred = IXT;
    }
    ClearAlarms();
}

// ── Pulses ──────────────────────────────────────────────────────────────────────────────────────────────────────────

// A broken wire. The actuator would run to its end.
bool TIServo::FeedbackLost() const {
    const int slack = CodeSpan() / 10;
    return IXT < std::min(ADMin, ADMax) - slack || IXT > std::max(ADMin, ADMax) + slack;
}

void TIServo::Track() {
    if (FeedbackLost()) return GiveUp();
    const int error = ISP - IXT;
    if (std::abs(error) > IDB) {
        Drive(error > 0, std::abs(error));
    } else {
        approachTimer.Reset();  // also when the feedback has come in a pause: a later drift is a new approach
        if (!GS) return;
        StopPulse();
        pulseTime.Reset();
        pausing = false;
        ClearAlarms();
    }
    if (!GS) return;
    if (UseShim && pulseTime.Elapsed() >= pulseDuration) StopPulse();
    if (qint64(approachTimer.Elapsed()) > TMAX || pulseCount > CntBH) GiveUp();
}

void TIServo::GiveUp() {
    StopPulse();
    approachTimer.Reset();
    AL_TMO = true;
    tracking = false;
}

void TIServo::Drive(bool up, int distance) {
    if (!GS || ADir != up) {
        StartPulse(distance);
        ADir = up;
        SetDirective(up ? drSet1 : drSet0);
    }
    if (pulseTime.Elapsed() <= TZH + pulseDuration) return;
    StopPulse();
    (up ? AL_NOUP : AL_NODOWN) = true;
}

void TIServo::StartPulse(int distance) {
    GS = true;
    pulseTime.Start();
    if (!approachTimer.Running()) {
        approachTimer.Start();
        pulseCount = 0;
    }
    ++pulseCount;
    pulseDuration = std::max<qint64>(qint64(distance - ICorr) * std::max(TM, 1) / CodeSpan(), 1);
}

void TIServo::StopPulse() {
    pausing = GS && UseShim;
    if (std::exchange(GS, false)) IXTPred = IXT;
    if (pausing)
        pulseTime.Start();
    else
        pulseTime.Reset();
    SetDirective(drClrOuts);
}
