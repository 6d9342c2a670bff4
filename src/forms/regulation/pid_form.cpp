#include "forms/regulation/pid_form.h"

#include "base/ticks.h"
#include "blocks/regulation/pid.h"
#include "forms/regulation/live_chart.h"

namespace {

template <auto... M>
void EditEach(TRows& rows, const TCodec& codec) {
    (rows.Edit<M>({}, codec), ...);
}
template <auto... M>
void CheckEach(TRows& rows) {
    (rows.Check<M>(), ...);
}
template <auto... M>
void ShowEach(TRows& rows, const TCodec& codec) {
    (rows.Show<M>({}, codec), ...);
}
template <auto... M>
void FlagEach(TRows& rows) {
    (rows.Flag<M>(), ...);
}

// A regulator that was given no time of observation shows a minute; none shows more than a day.
TDateTime ObservedBand(const TPid& pid) {
    constexpr double halfSecondsADay = 2 * 86400, aMinute = 120;
    return std::min(1.0, (pid.TimeBand > 0 ? pid.TimeBand : aMinute) / halfSecondsADay);
}

TValueSpan AxisBetween(float low, float high) {
    constexpr double spare = 0.02;  // a curve that runs along a limit stays in sight
    return std::isfinite(low) && std::isfinite(high) ? AxisAround(double(low), double(high), spare) : TValueSpan{0, 1};
}

}  // namespace

void TPidProps::Build() {
    BuildTunings();
    BuildStatus();
    BuildAlarms();
    AddCommandPage();
}

TCodec TPidProps::Decimals() const {
    return {.Write = [&pid = FB<TPid>()](double value) { return TCodec::Fixed(pid.TOL).Write(value); }};
}

// ── Tunings ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TPidProps::BuildTunings() {
    TPropsPage& page = Page(pgTunings);
    page.FromLevel(smTuning);
    AddLawTunings(page.Tab(u"Алгоритм"_s).NamingFields());
    AddLimitTunings(page.Tab(u"Ограничения"_s).NamingFields());
    AddWatchTunings(page.Tab(u"Контроль"_s).NamingFields());
    AddModeTunings(page.Tab(u"Режимы"_s).NamingFields());
}

void TPidProps::AddLawTunings(TRows& t) {
    EditEach<&TPid::KP, &TPid::KPP, &TPid::TI, &TPid::TD, &TPid::TF_PID>(t, Decimals());
    t.Choice<&TPid::TimeBase>(u"Единица измерения времени  (TimeBase)"_s,
                              {{u"Десятки мс"_s, 1}, {u"Секуды"_s, 100}, {u"Минуты"_s, 6000}, {u"Часы"_s, 360000}});
    EditEach<&TPid::KFF, &TPid::Sigin, &TPid::Sigout, &TPid::TFix>(t, Decimals());
    t.Edit<&TPid::TimeBand>(u"Время наблюдения,в  500 мс (TimeBand)"_s);
    t.Check<&TPid::AbsNol>(u"П или ПД алгоритм (AbsNol)"_s);
    CheckEach<&TPid::InvPid, &TPid::FFEnable, &TPid::FBEnable>(t);
}

void TPidProps::AddLimitTunings(TRows& t) {
    EditEach<&TPid::HL_SP, &TPid::LL_SP, &TPid::HRateSP, &TPid::LRateSP>(t, Decimals());
    CheckEach<&TPid::HLimSP, &TPid::LLimSP>(t);
    EditEach<&TPid::HL_OP, &TPid::LL_OP, &TPid::HRateOP, &TPid::LRateOP>(t, Decimals());
    CheckEach<&TPid::HLimOP, &TPid::LLimOP>(t);
}

void TPidProps::AddWatchTunings(TRows& t) {
    EditEach<&TPid::HAA, &TPid::LAA, &TPid::HDV, &TPid::LDV, &TPid::TDV, &TPid::HystV>(t, Decimals());
    EditEach<&TPid::HDZ, &TPid::LDZ, &TPid::TDZ, &TPid::HystZ>(t, Decimals());
    t.Edit<&TPid::N>({}, TCodec().Range(0, 255));
}

void TPidProps::AddModeTunings(TRows& t) {
    CheckEach<&TPid::EnAuto, &TPid::EnaRem, &TPid::DisSL, &TPid::SP_Stat, &TPid::DisSPBal>(t);
    CheckEach<&TPid::EnbTrack, &TPid::SP_Track>(t);
}

// ── State ───────────────────────────────────────────────────────────────────────────────────────────────────────────

void TPidProps::BuildStatus() {
    TRows& halves = Page(pgStatus).SideBySide();
    TRows& left = halves.Group().NamingFields();
    AddValues(left);
    left.Flag<&TPid::LS>(u"Управление местное (LS)"_s);
    left.Flag<&TPid::RS>(u"Готовность (RS)"_s);
    FlagEach<&TPid::CAlarms, &TPid::FHiLimOP, &TPid::FLoLimOP, &TPid::FHiLimSP, &TPid::FLoLimSP>(left);
    AddCharts(halves.Group());
}

void TPidProps::AddValues(TRows& rows) {
    const TPid& pid = FB<TPid>();
    const TCodec number = Decimals();
    rows.Show<&TPid::Mode>();
    rows.Text(u"Предыдущий режим работы (OldMode)"_s,
              [&pid, mode = rows.FieldOf<&TPid::Mode>()] {
                  return TCodec::Named().ToText(pid, mode, {fdtByte, pid.OldMode});
              })
        .Of({&pid.OldMode});
    ShowEach<&TPid::PV, &TPid::SP, &TPid::SL, &TPid::RemSP, &TPid::TrimSP>(rows, number);
    rows.Show<&TPid::ER>(u"Рассогласование (ER)"_s, number);
    ShowEach<&TPid::OP, &TPid::FB_PID>(rows, number);
    rows.Show<&TPid::ERZ>(u"Рассогласование по выходу (ERZ)"_s, number);
    rows.Show<&TPid::FF>({}, number);
    rows.Show<&TPid::TrimIn>(u"Компенсатор на входе (TrimIn)"_s, number);
    rows.Show<&TPid::TrimOut>(u"Компенсатор на выходе (TrimOut)"_s, number);
    rows.Text(u"Цикл выполнения программы,дес мс (TS)"_s, [&pid, number] { return number.Write(double(pid.TS) * 100); })
        .Of({&pid.TS});
    rows.Text(u"Среднее время переключения (TMdl)"_s,
              [&pid, number] { return number.Write(double(pid.AveragePeriod())); });
}

void TPidProps::AddCharts(TRows& rows) {
    valueChart = new TLiveChart(u"Регулируемая величина (PV)"_s, {Qt::red});
    outputChart = new TLiveChart(u"Управляющее воздействие (OP) и его фактическая отработка (FB_PID)"_s,
                                 {Qt::blue, Qt::darkGreen});
    for (TLiveChart* chart : {valueChart, outputChart}) {
        rows.Add(chart, true);
        chart->OnDoubleClick = chart->OnUndoZoom = [this] { UndoZoom(); };
        Page(pgStatus).OnHide([chart] { chart->Interrupt(); });
    }
    UndoZoom();
    rows.OnRefresh([this, &pid = FB<TPid>()] {
        if (!IsActive(Page(pgStatus))) return;
        const TDateTime now = CachedNow();
        const auto known = [&pid](const float& value) { return pid.KnowsMember(&value) ? value : float(SeriesGap); };
        valueChart->Append(now, {known(pid.PV)});
        outputChart->Append(now, {known(pid.OP), known(pid.FB_PID)});
    });
}

void TPidProps::UndoZoom() {
    const auto locked = Lock();
    const TPid& pid = FB<TPid>();
    valueChart->Follow(ObservedBand(pid), AxisBetween(pid.LAA, pid.HAA));
    outputChart->Follow(ObservedBand(pid), AxisBetween(pid.LL_OP, pid.HL_OP));
}

void TPidProps::BuildAlarms() {
    TRows& a = Page(pgAlarms).NamingFields();
    FlagEach<&TPid::HighAbs, &TPid::LowAbs, &TPid::HighDV, &TPid::LowDV, &TPid::HighDZ, &TPid::LowDZ>(a);
    FlagEach<&TPid::TooSlow, &TPid::F_Man, &TPid::F_Auto>(a);
    a.Flag<&TPid::FTiZero>(u"Не корректное значение Ti (<=0)"_s);
    a.Flag<&TPid::FTaumMax>(u"слишком частое переключение ИМ"_s);
}
