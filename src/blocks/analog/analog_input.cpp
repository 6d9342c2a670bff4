#include "blocks/analog/analog_input.h"

#include <algorithm>

#include "base/arithmetic.h"
#include "base/format.h"
#include "base/pattern.h"
#include "engine/naming.h"
#include "engine/project.h"

namespace {

enum TAnalogFilter : quint8 { afNone, afJumpingMedian, afSlidingMedian, afFirstOrder };
const TValueNames filterNames{
    {u"Нет фильтра"_s, u"Скачущая медиана"_s, u"Скользящая медиана"_s, u"Фильтр 1-ого порядка"_s}, {}};

}  // namespace

TTypeDesc TIAPoint::Describe() {
    // On the lower level this point lives in codes, so the fields of the base travel by other channels than usual.
    std::vector<TFieldRow> fields(TFBPAPT::StaticInfo().Fields);
    for (TFieldRow& row : fields) {
        if (row.DataType == dtCommand)
            row.DataType = dtCommandSU;
        else if (row.DataType == dtStatus)
            row.DataType = dtStatusSU;
        else if (row.DataType != dtAlarm)
            row.DataType = TFBPAPT::IsField<&TFBPAPT::ADMin, &TFBPAPT::ADMax>(row.Number) ? dtTuning : dtTuningSU;
    }
    for (const TFieldRow& row : std::initializer_list<TFieldRow>{
             F<&TIAPoint::ACP>(u"ACP"_s, u"Текущее значение АЦП"_s, dtStatus),
             F<&TIAPoint::ACPf>(u"ACPf"_s, u"Среднее значение кода АЦП за время между передачами на СУ"_s, dtStatus),
             F<&TIAPoint::dACPf>(u"dACPf"_s, u"Разность последних фильтрованных значений кода АЦП"_s, dtStatus),
             F<&TIAPoint::ACPf2>(u"ACPf2"_s, u"Фильтрованное значение кода АЦП"_s, dtStatus),
             F<&TIAPoint::XTep>(u"XTep"_s, u"ТЭП (физ. ед.)"_s, dtTEP),
             F<&TIAPoint::wBL>(u"wBL"_s, u"Предупредительная нижняя граница АЦП"_s, dtAutoTuning),
             F<&TIAPoint::wBLL>(u"wBLL"_s, u"Аварийная нижняя граница АЦП"_s, dtAutoTuning),
             F<&TIAPoint::wBH>(u"wBH"_s, u"Предупредительная верхняя граница АЦП"_s, dtAutoTuning),
             F<&TIAPoint::wBHH>(u"wBHH"_s, u"Аварийная верхняя граница АЦП"_s, dtAutoTuning),
             F<&TIAPoint::wDBL>(u"wDBL"_s, u"Зона нечувствительности изменения сигнала"_s, dtAutoTuning),
             F<&TIAPoint::wDBH>(u"wDBH"_s, u"Верхняя граница скорости изменения АЦП"_s, dtAutoTuning),
             F<&TIAPoint::TimH>(u"TimH"_s, u"Время между передачей данных с НУ на СУ"_s, dtTuning),
             F<&TIAPoint::Tim1H>(u"Tim1H"_s, u"Время между усреднением показаний АД"_s, dtTuning),
             F<&TIAPoint::fDBL>(u"fDBL"_s, u"Зона нечувствительности изменения сигнала (физ. ед.)"_s, dtTuningSU),
             F<&TIAPoint::TArj>(u"TArj"_s, u"Интервал между записями в архив на СУ"_s, dtTuningSU),
             F<&TIAPoint::XSim>(u"XSim"_s, u"Затравка имитации сигнала"_s, dtSetPointSU),
             F<&TIAPoint::SimF>(u"SimF"_s, u"Фильтр имитации сигнала"_s, dtTuningSU),
             F<&TIAPoint::Sim>(u"Sim"_s, u"Включена имитация сигнала"_s, dtTuning),
             F<&TIAPoint::SimACP>(u"SimACP"_s, u"Имитируемое значение ACP"_s, dtSavedDirective),
             F<&TIAPoint::FilterType>(u"FilterType"_s, u"Тип фильтра"_s, dtTuningSU).Names(filterNames),
             F<&TIAPoint::MidPts>(u"MidPts"_s, u"Число точек усреднения"_s, dtEditorSU),
             F<&TIAPoint::Pong>(u"Pong"_s, u"Мигалка для передачи XI на СУ"_s, dtStatus),
             F<&TIAPoint::TepSum>(u"TepSum"_s, u"Суммарное значение ТЭП за TepCnt"_s, dtTEP),
             F<&TIAPoint::wSimF>(u"wSimF"_s, u"Коэффициэнт фильтра имитации сигнала на НУ"_s, dtAutoTuning),
             F<&TIAPoint::fHist>(u"fHist"_s, u"Гистерезис"_s, dtTuningSU),
             F<&TIAPoint::wHist>(u"wHist"_s, u"Гистерезис в кодах АЦП"_s, dtAutoTuning)})
        fields.push_back(row);
    return {.Key = {fkAnalog, 6},
            .Flags = fbLink,
            .Fields = std::move(fields),
            .Commands = SimulationCommands(),
            .WholeUndo = true};
}

TIAPoint::TIAPoint() {
    const int range = ADMax - ADMin;
    wDBH = quint16(range / 20);
    wBLL = quint16(ADMin + range / 50);
    wBL = quint16(ADMin + range / 30);
    wBH = quint16(ADMax - wBL);
    wBHH = quint16(ADMax - wBLL);
    CodesToValues();
}

void TIAPoint::InitFieldState(int n) {
    TFBPAPT::InitFieldState(n);
    TFieldState& s = States[size_t(n - 1)];
    const TDataType d = FieldDataType(n);
    if (d == dtStatus || (d == dtTuning && FieldStorageKind(n) == fdtWord)) s.Archive = false;
    if (IsField<&TIAPoint::DXT, &TIAPoint::Pong>(n)) s.Transfer = false;
    if (IsField<&TIAPoint::SimACP, &TIAPoint::TepSum>(n)) s.Archive = s.Transfer = false;
}

QString TIAPoint::ValueName(int n, const TFieldValue& value) const {
    return IsField<&TIAPoint::SimF>(n) ? FormatFloat(u"0.00000", value.Number()) : TFBPAPT::ValueName(n, value);
}

// ── Units and codes ─────────────────────────────────────────────────────────────────────────────────────────────────

void TIAPoint::CodesToValues() {
    const TAnalogScale fresh = TAnalogScale::Of(ADMin, ADMax, XBmin, XBmax);
    const auto bound = [&](float& value, quint16 code) {
        if (fresh.Code(double(value)) != code) value = Narrow<float>(fresh.Value(code));
    };
    const auto difference = [&](float& value, quint16 code) {
        if (fresh.DifferenceCode(double(value)) != code) value = Narrow<float>(fresh.Difference(code));
    };
    bound(XBL, wBL);
    bound(XBLL, wBLL);
    bound(XBH, wBH);
    bound(XBHH, wBHH);
    difference(fDBL, wDBL);
    difference(XdBH, wDBH);
    difference(fHist, wHist);
    scale = fresh;
    if (wSimF == 1)
        SimF = 1;
    else if (wSimF == 0)
        SimF = 0;
    else if (wSimF != 65535)
        SimF = 0.1f / wSimF;
}

void TIAPoint::ValuesToCodes() {
    const TAnalogScale fresh = TAnalogScale::Of(ADMin, ADMax, XBmin, XBmax);
    wBL = fresh.Code(double(XBL));
    wBLL = fresh.Code(double(XBLL));
    wBH = fresh.Code(double(XBH));
    wBHH = fresh.Code(double(XBHH));
    wDBL = fresh.DifferenceCode(double(fDBL));
    wDBH = fresh.DifferenceCode(double(XdBH));
    wHist = fresh.DifferenceCode(double(fHist));
    scale = fresh;
    SimFToCode();
    if (NodeRunsPlant()) Flags |= fbSetPointsChanged;
}

void TIAPoint::SimFToCode() {
    if (double(SimF) >= 0.1)
        wSimF = 1;
    else if (SimF > 0)
        wSimF = quint16(std::clamp(std::nearbyint(0.1 / double(SimF)), 1.0, 65535.0));
    else
        wSimF = 0;
}

void TIAPoint::FieldWritten(int n) {
    TFBPAPT::FieldWritten(n);
    const bool range = IsField<&TIAPoint::ADMin, &TIAPoint::ADMax, &TIAPoint::XBmin, &TIAPoint::XBmax>(n);
    if (range) ResetFilter();
    if (range || IsField<&TIAPoint::XBLL, &TIAPoint::XBL, &TIAPoint::XBH, &TIAPoint::XBHH, &TIAPoint::XdBH,
                         &TIAPoint::fDBL, &TIAPoint::fHist>(n))
        ValuesToCodes();
    else if (IsField<&TIAPoint::wBL, &TIAPoint::wBLL, &TIAPoint::wBH, &TIAPoint::wBHH, &TIAPoint::wDBL, &TIAPoint::wDBH,
                     &TIAPoint::wHist>(n))
        CodesToValues();
    else if (IsField<&TIAPoint::SimF>(n))
        SimFToCode();
}

void TIAPoint::ExecCommand(int n) {
    if (IsField<&TIAPoint::SimACP>(n)) simStep = 0;
    if (!IsField<&TFBObj::Command>(n)) return;
    MoveSimulated(XSim);
    Command = 0;
}

// ── The measurement ─────────────────────────────────────────────────────────────────────────────────────────────────

void TIAPoint::Start() {
    CodesToValues();
    SimFToCode();
    averages = averagesSeen = 0;
    ACP = ADMin;
    alarmsCleared = false;
    XADH = false;
    ClearAlarms();
}

void TIAPoint::FirstServe() {
    ACPf = ACPf2 = ACP;
    simStep = 0;
    ACP = SimACP;
    transfer.Restart();
    average.Restart();
    for (TTickTimer* timer : {&simTimer, &filterTimer, &tepTimer, &notifyTimer}) timer->Start();
    ResetFilter();
    tepCnt = XTep != 0 ? TepSum / XTep : 0;
    averagesSeen = quint16(~averages);
    Ok = true;
}

void TIAPoint::Serve() {
    const bool first = !Ok;
    if (first) FirstServe();
    if ((SimPrj() || !AIACP) && Sim) {
        const quint16 code = scale.Code(double(ClampToRange(double(XSim))));
        if (code != SimACP) {
            SimACP = code;
            simStep = 0;
            Flags |= fbDirectivesChanged;
        }
    }
    if (!RunsElsewhere()) {
        if (!ReadInput()) return;
        // A start is no change of the value, and what a channel shows before its module answers is none.
        if (first || (unheard && ACP > ADMin)) {
            ACPf2 = ACP;
            ResetFilter();
            XI = Narrow<float>(scale.Value(ACP));
            transfer.Restart();
            average.Restart();
            unheard = ACP <= ADMin;
        }
        transfer.Take(ACP);
        average.Take(ACP);
        const bool sendNow = transfer.Timer.Elapsed() > quint32(TimH) || transfer.Full();
        if (sendNow && transfer.Count / 2 + 1 < average.Count) average.Timer.StartAt(qint32(quint32(Tim1H) + 1));
        if (average.Timer.Elapsed() > quint32(Tim1H) || average.Full()) Average();
        ACPf = transfer.Mean();
        transfer.Restart();
    }
    XT = Narrow<float>(scale.Value(ACP));
    DXT = Narrow<float>(scale.Difference(dACPf));
    if (averages != averagesSeen || filterTimer.Elapsed() >= 2 * (quint32(TimH) + quint32(Tim1H)))
        Guarded(u"TIAPoint.Serve Filter", this, [this] { Filter(); });
    if (const quint32 ticks = tepTimer.Elapsed(); ticks > 0 && ProjectState().TEPInterval > 0)
        Guarded(u"TIAPoint.Serve TEP", this, [&] { AccumulateTEP(ticks); });
    NotifyEvery(TArj);
}

bool TIAPoint::ReadInput() {
    if (Sim && (SimPrj() || !AIACP)) {
        if (simTimer.Elapsed() >= 10) {
            simTimer.Start();
            StepSimulation();
        }
        return true;
    }
    simTimer.Start();
    if (!AIACP) {
        // These two may stand although the others count as cleared.
        SetAlarm(XADH, false);
        SetAlarm(XALINT, false);
        ClearAlarms();
        Ok = false;
        return false;
    }
    ACP = AIACP.Read();
    return true;
}

// ACP moves towards SimACP by a fraction of the distance. While that fraction is less than one code, it grows.
void TIAPoint::StepSimulation() {
    if (SimACP == ACP || simStep >= wSimF) {
        simStep = 0;
        return;
    }
    const int divisor = wSimF / (simStep + 1), next = ACP + (SimACP - ACP) / divisor;
    if (next == ACP) {
        ++simStep;
    } else {
        ACP = quint16(next);
        simStep = 0;
    }
}

void TIAPoint::Average() {
    const quint16 before = ACPf2;
    ACPf2 = average.Mean();
    average.Restart();
    unheard = false;  // a channel that is silent for so long is judged
    ++averages;
    const int change = ACPf2 - before;
    dACPf = qint16(std::clamp(change, -32768, 32767));
    if (std::abs(change) <= wDBL) {
        ACPf2 = before;
        dACPf = 0;
    }
    UpdateAlarms();
}

void TIAPoint::UpdateAlarms() {
    const auto fastChange = [this](bool fast) {
        if (bool(XADH) != fast) NotifyFieldChange(FieldNo<&TIAPoint::DXT>());
        SetAlarm(XADH, fast);
    };
    if (IlAlm && *IlAlm) {
        ClearAlarms();
        fastChange(false);
        SetAlarm(XALINT, ACPf2 > ADMax || ACPf2 < ADMin);
        return;
    }
    fastChange(std::abs(dACPf) > wDBH);
    if (ACPf2 > wBH) {
        alarmsCleared = false;
        SetAlarm(XAL, false);
        SetAlarm(XALL, false);
        SetAlarm(XAH, true);
        if (ACPf2 > wBHH)
            SetAlarm(XAHH, true);
        else if (ACPf2 <= wBHH - wHist)
            SetAlarm(XAHH, false);
        SetAlarm(XALINT, ACPf2 > ADMax);
    } else if (ACPf2 < wBL) {
        alarmsCleared = false;
        SetAlarm(XAH, false);
        SetAlarm(XAHH, false);
        SetAlarm(XAL, true);
        if (ACPf2 < wBLL)
            SetAlarm(XALL, true);
        else if (ACPf2 >= wBLL + wHist)
            SetAlarm(XALL, false);
        SetAlarm(XALINT, ACPf2 < ADMin);
    } else {
        SetAlarm(XALINT, false);  // XALINT can rise while IlAlm locks the other alarms
        if (alarmsCleared) return;
        if (ACPf2 <= wBH - wHist) SetAlarm(XAH, false);
        if (ACPf2 >= wBL + wHist) SetAlarm(XAL, false);
        alarmsCleared = !XAL && !XAH;
        SetAlarm(XALL, false);
        SetAlarm(XAHH, false);
    }
}

void TIAPoint::ClearAlarms() {
    if (alarmsCleared) return;
    XAL = XAH = XALL = XAHH = XALINT = false;
    NotifyValueChanged();
    alarmsCleared = true;
}

void TIAPoint::ResetFilter() {
    samples.assign(MidPts, 0);
    position = filled = 0;
    filterSum = quint32(ACPf2) * MidPts;
}

void TIAPoint::Filter() {
    averagesSeen = averages;
    filterTimer.Start();
    if (samples.size() != MidPts) ResetFilter();
    if (const std::optional<quint16> code = FilteredCode()) XI = Narrow<float>(scale.Value(*code));
}

std::optional<quint16> TIAPoint::FilteredCode() {
    const bool hasMedian = MidPts > 2;
    switch (FilterType) {
        case afNone: return ACPf2;
        case afJumpingMedian: return hasMedian ? JumpingMedian() : ACPf2;
        case afSlidingMedian: return hasMedian ? SlidingMedian() : ACPf2;
        case afFirstOrder: return MidPts != 0 ? FirstOrderLag() : ACPf2;
        default: throw EAssert(u"Неизвестный тип фильтра"_s);
    }
}

std::optional<quint16> TIAPoint::JumpingMedian() {
    samples[position] = ACPf2;
    position = (position + 1) % MidPts;
    if (position != 0) return {};
    std::ranges::sort(samples);
    return samples[(MidPts - 1u) / 2];
}

quint16 TIAPoint::SlidingMedian() {
    samples[position] = ACPf2;
    position = (position + 1) % MidPts;
    filled = std::min<size_t>(filled + 1, MidPts);
    if (filled < MidPts) return ACPf2;
    std::vector<quint16> sorted = samples;
    std::ranges::sort(sorted);
    return sorted[MidPts / 2u];
}

quint16 TIAPoint::FirstOrderLag() {
    const auto lagged = [this] { return (filterSum + MidPts / 2u) / MidPts; };
    filterSum += ACPf2 - lagged();
    return quint16(lagged());
}

// A mean weighted by time, for the technical and economic figures of a shift.
void TIAPoint::AccumulateTEP(quint32 ticks) {
    tepTimer.Start();
    TepSum = Narrow<float>(TepSum + float(ticks * scale.Value(ACPf)));
    tepCnt += float(ticks);
    XTep = Narrow<float>(FDiv(TepSum, tepCnt));
}

void TIAPoint::ResetTEPField(int n) {
    if (IsField<&TIAPoint::XTep>(n))
        XTep = 0;
    else if (IsField<&TIAPoint::TepSum>(n))
        TepSum = 0;
    else
        return;
    tepCnt = 0;
}

// ── What people are told ────────────────────────────────────────────────────────────────────────────────────────────

QString TIAPoint::CheckConfig() {
    QString text = CheckRanges(true);
    const QString me = DescribeFB(this);
    const auto outside = [](qint32 ticks) { return ticks < 5 || ticks > 300; };
    const double send = TimH / 100.0, mean = Tim1H / 100.0;
    if (outside(TimH))
        AddLine(
            text,
            Format(
                u"В %s время между передачами данных с НУ на СУ (TimH) должно быть от 50 мсек до 3 сек, а не %.3f сек.",
                me, send));
    if (outside(Tim1H))
        AddLine(text, Format(u"В %s время между усреднением показаний датчика (Tim1H) должно быть от 50 мсек до 3 сек, "
                             u"а не %.3f сек.",
                             me, mean));
    if (TimH < Tim1H)
        AddLine(text, Format(u"В %s время между усреднением показаний датчика (Tim1H=%.3f сек) НЕ должно быть больше "
                             u"времени между передачами данных с НУ на СУ (TimH=%.3f сек).",
                             me, mean, send));

    const double whole = std::fabs(double(XBmax) - double(XBmin)), percent = whole / 100;
    const double dead = double(fDBL), fast = double(XdBH);
    const auto units = [&](bool wrong, QStringView pattern, double a, double b) {
        if (wrong) AddLine(text, Format(pattern, me, a, EU, b, EU));
    };
    units(dead > 10 * percent,
          u"В %s зона нечувствительности изменения сигнала (fDBL=%.3f %s) НЕ должно быть больше 10%% диапазона (%.3f "
          u"%s).",
          dead, whole);
    units(dead >= fast,
          u"В %s зона нечувствительности изменения сигнала (fDBL=%.3f %s) НЕ должно быть больше XdBH (%.3f %s).", dead,
          fast);
    units(4.5 * percent > fast,
          u"В %s верхняя граница отклонения XT на такте опроса (XdBH=%.3f %s) НЕ должно быть меньше 4.5%% диапазона "
          u"(%.3f %s).",
          fast, whole);
    units(fast > whole,
          u"В %s верхняя граница отклонения XT на такте опроса (XdBH=%.3f %s) НЕ должно быть больше 100%% диапазона "
          u"(%.3f %s).",
          fast, whole);
    if (SimF < 0 || (double(SimF) > 0.1 && SimF != 1))
        AddLine(text, Format(u"В %s фильтр имитации сигнала (SimF=%.3f) должен быть в диапазоне 0.0-0.1 или равен 1.",
                             me, double(SimF)));
    const double third = std::fabs(double(XBH) - double(XBL)) / 3;
    if (third <= double(fHist))
        AddLine(text, Format(u"В %s гистерезис (fHist=%.3f %s) должен быть меньше трети разницы (%.3f %s) верхней "
                             u"(XBH=%.3f %s) и нижней (XBL=%.3f %s) жёлтой границ.",
                             me, double(fHist), EU, third, EU, double(XBH), EU, double(XBL), EU));
    return text;
}
