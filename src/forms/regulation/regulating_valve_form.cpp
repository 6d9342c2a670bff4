#include "forms/regulation/regulating_valve_form.h"

#include <QDoubleSpinBox>

#include "base/ask.h"
#include "base/format.h"
#include "forms/drives/measured_value.h"
#include "forms/drives/unit_state.h"
#include "widgets/screen_locale.h"

void TIVCProps::Build() {
    const int setPoint = FieldNo<&TIVC::SP>();
    test.emplace(Valve(),
                 [=, this](float percent) { Access().Write(Valve(), setPoint, TFieldValue::Of(fdtFloat, percent)); });
    connect(&Access(), &TPlantAccess::NotWritten, this, [=, this](const TFB* fb, int field) {
        if (fb == &Valve() && field == setPoint) test->Stop();
    });
    TULUProps::Build();
    ControlTimeRow().VisibleIf([] { return false; });  // it is TM here, among the measured tunings

    TPropsPage& tunings = Page(pgTunings);
    tunings.Interval = 100;
    TRows& own = tunings.Group();
    own.FromLevel(smOper);  // each field's own right decides
    AddMainTunings(own.Tab(u"Основное"_s));
    AddMeasuredTunings(own.Tab(u"Автонастройки"_s));
    AddCoefficients(own.Tab(u"Коэффициенты"_s));
    AddTestButtons(tunings);

    Signals().Signal<&TIVC::AMS0In>();
    Signals().Signal<&TIVC::AMS1In>();
    TRows& beside = Columns().Group();
    AddPosition(beside.Group(u"Положение"_s));
    AddCorrections(beside);
    AddTestButtons(Page(pgSimulate));
}

// Nobody could stop a test whose buttons are gone.
void TIVCProps::Refresh() {
    OffersTests() ? test->Update() : test->Stop();
}

QString TIVCProps::PositionText(int code) const {
    if (Valve().FB100 == Valve().FB0) return {};
    return TCodec::Fixed(1).Write(double(Valve().CodeToValue(code)));
}

// ── Tunings ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TIVCProps::AddMainTunings(TRows& t) {
    t.Edit<&TIVC::DB>(u"Зона нечувствительности изм. уставки в %"_s, TCodec::Fixed(1));
    t.Edit<&TIVC::Prec>(u"Точность датчика в %"_s, TCodec::Fixed(1));
    t.Edit<&TIVC::TMB>(u"Контр. время перевода в безопасное положение"_s);
    t.Choice<&TIVC::LockMode>();
    t.Check<&TIVC::AutoCorrect>();
    t.Check<&TIVC::AutoBaseSt>();
    TRows& groups = t.SideBySide();
    TRows& units = groups.Group(u"Физ. единицы"_s).SideBySide();
    units.Edit<&TIVC::FBMin>(u"Min"_s, TCodec::Fixed(1));
    units.Edit<&TIVC::FBMax>(u"Max"_s, TCodec::Fixed(1));
    AddTestPause(groups.Group(u"Пауза в тестах"_s));
}

void TIVCProps::AddMeasuredTunings(TRows& t) {
    const auto add = [&](int field, TIVC::TMean& mean) {
        AddUluParamTuneFrame(t, Access(), Draft(), field, mean.Value, mean.Count);
    };
    TIVC::TLearnt& learnt = Valve().Learnt;
    add(t.FieldOf<&TIVC::CTm>(), learnt.TM);
    add(t.FieldOf<&TIVC::FB0>(), learnt.FB0);
    add(t.FieldOf<&TIVC::FB100>(), learnt.FB100);
    add(t.FieldOf<&TIVC::SW>(), learnt.SW);
    add(t.FieldOf<&TIVC::Gap>(), learnt.Gap);
}

void TIVCProps::AddCoefficients(TRows& t) {
    const TIVC& valve = Valve();
    t.EnabledIf([&valve] { return !valve.Limits; });  // the vector of limits has its own
    const auto add = [&](const QString& caption, int field, QStringView zoneText, const quint16& zone) {
        TRows& line = t.Line(caption);
        line.Edit(field, {}, TCodec::Fixed(1));
        QWidget* text = line.Text({}, [zoneText, &zone] { return Format(zoneText, zone); }).Of({&zone}).Control;
        text->setMinimumWidth(text->fontMetrics().horizontalAdvance(u"wTOff = 00000 тиков таймера"_s) + 12);
    };
    add(u"Коэффициент времени контроля схода с конечника"_s, t.FieldOf<&TIVC::kToff>(), u"wTOff = %d тиков таймера",
        valve.wTOff);
    add(u"Коэффициент предела расхождения сравниваемых оценок ДП"_s, t.FieldOf<&TIVC::kDFb>(), u"wDFB = %d кодов АЦП",
        valve.wDFB);
    add(u"Коэффициент зоны схода с конечника"_s, t.FieldOf<&TIVC::kDoff>(), u"wDoff = %d кодов АЦП", valve.wDOff);
    add(u"Коэффициент зоны установки с конечника"_s, t.FieldOf<&TIVC::kDon>(), u"wDOn = %d кодов АЦП", valve.wDOn);
    add(u"Коэффициент зоны отсутствия регулирования"_s, t.FieldOf<&TIVC::kNoReg>(), u"wNoReg = %d кодов АЦП",
        valve.wNoReg);
    add(u"Коэффициент зоны неверного ДП"_s, t.FieldOf<&TIVC::kLim>(), u"wLim = %d кодов АЦП", valve.wLim);
}

// ── Tests ───────────────────────────────────────────────────────────────────────────────────────────────────────────

void TIVCProps::AddTestPause(TRows& rows) {
    constexpr double longest = 3600;
    auto* seconds = new QDoubleSpinBox;
    seconds->setLocale(QLocale(ScreenLocale.Decimal == u',' ? QLocale::Russian : QLocale::C));
    KeepReadable(*seconds);
    seconds->setSuffix(u" с"_s);
    seconds->setMaximum(longest);
    seconds->setValue(test->Pause);
    test->Pause = seconds->value();
    connect(seconds, &QDoubleSpinBox::valueChanged, this, [this](double value) { test->Pause = value; });
    rows.VisibleIf([this] { return OffersTests(); });
    rows.Add(seconds).EnabledIf([this] { return test->CanStart({}); });
}

void TIVCProps::AddTestButtons(TRows& rows) {
    TRows& line = rows.SideBySide();
    line.VisibleIf([this] { return OffersTests(); });
    for (const TValveStroke stroke : {TValveStroke{0, 100}, {20, 80}, {40, 50}})
        line.Button(Format(u"Тест %d-%d", stroke.Low, stroke.High), [this, stroke] { StartTest(stroke); })
            .EnabledIf([this, stroke] { return test->CanStart(stroke); });
    line.Button(u"Стоп"_s, [this] { test->Stop(); }).EnabledIf([this] { return test->IsRunning(); });
}

void TIVCProps::StartTest(TValveStroke stroke) {
    QString doubt;
    if (const auto locked = Lock(); stroke.IsFull() && Valve().DO2)
        doubt = Format(
            u"Вы используете быстрый перевод в безопасное состояние (назначена ссылка DO2). В таком режиме "
            u"нельзя точно измерить TM и %s. Рекомендуется отключить DO2. Выполнять тест?",
            Valve().BaseSt ? u"FB100"_s : u"FB0"_s);
    if (!doubt.isEmpty() && Ask(akWarning, doubt, anYes | anNo) != anYes) return;
    Access().CheckNotLost();
    const auto locked = Lock();
    test->Start(stroke);
}

// ── State and simulation ────────────────────────────────────────────────────────────────────────────────────────────

void TIVCProps::BuildStatus() {
    Page(pgStatus).Interval = 100;
    TRows& halves = Page(pgStatus).SideBySide();
    auto* state = new TUluHumanStateFrame;
    state->SetFB(&Unit());
    halves.Add(state, true).OnRefresh([state] { state->UpdateState(); });

    TRows& position = halves.Group(u"Положение"_s);
    position.Show<&TIVC::SP>(u"Уставка"_s, TCodec::Fixed(1));
    position.Text(u"Позиция"_s, [this] { return PositionText(Valve().FB); }).Of({&Valve().FB});
    position.Text(u"Цель перемещения"_s, [this] { return PositionText(Valve().TargetFB); }).Of({&Valve().TargetFB});
    position.Show<&TIVC::TLS>(u"Таймер отработки"_s);
    position.Text(u"Время отработки"_s, [this] { return QString::number(Valve().LastTravelTime()); })
        .Of({&Valve().Tmr});
}

void TIVCProps::AddSensorSignals() {
    TULUProps::AddSensorSignals();
    Signals().Signal(Signals().RefOf<&TIVC::Sensor>(), nullptr);
}

void TIVCProps::AddTimeRows() {
    Times().Show<&TIVC::TLS>(u"Таймер"_s);
    Times()
        .Text(u"Время"_s, [this] { return QString::number(Valve().LastTravelTime()); })
        .Of({&Valve().Tmr})
        .EnabledIf([this] { return !Valve().RunsElsewhere(); });
}

void TIVCProps::AddPosition(TRows& rows) {
    rows.Text(u"Позиция"_s, [this] { return Format(u"%s/%d", PositionText(Valve().FB), Valve().FB); })
        .Of({&Valve().FB});
    rows.Text(u"Цель"_s, [this] { return PositionText(Valve().TargetFB); }).Of({&Valve().TargetFB});
    TRows& line = rows.Line(u"Уставка"_s);
    TEditRow& setPoint = line.Edit<&TIVC::SP>({}, TCodec::Pattern(u"0.#"_s).Range(-INFINITY, 100)).Direct();
    setPoint.EnabledIf([this] { return Valve().Mode == umManual; });
    line.Button(u"Задать"_s, [&setPoint] { setPoint.WriteNow(); }).Hint(u"Задать уставку"_s).EnabledIf([&, this] {
        return setPoint.IsEnabled() && !Valve().RegLocked;
    });
}

void TIVCProps::AddCorrections(TRows& rows) {
    const auto add = [&](const QString& title, TIVC::TMean& mean) {
        AddUluParamShowFrame(rows, Access(), title, mean.Value, mean.Count)
            .VisibleIf([this, &mean] { return OffersTests() && Valve().KnowsMember(&mean.Count); })
            .EnabledIf([this] { return !Valve().RunsElsewhere(); });
    };
    add(u"Коррекция в тиках таймера"_s, Valve().Learnt.MoveError);
    add(u"Доводка в кодах АЦП"_s, Valve().Learnt.Overshoot);
}

// A workstation follows the sensor.
std::optional<qint64> TIVCProps::Position() const {
    const TIVC& valve = Valve();
    if (const auto estimate = TULUProps::Position()) return estimate;
    if (!valve.KnowsMember(&valve.FB) || valve.FB100 == valve.FB0) return {};
    return std::llround(double(int(valve.FB) - valve.FB0) * valve.CTm / (int(valve.FB100) - valve.FB0));
}

std::pair<qint64, qint64> TIVCProps::SliderRange() const {
    constexpr qint64 beyondEnds = 50;
    return {-beyondEnds, Valve().CTm + beyondEnds};
}

std::vector<TSliderMark> TIVCProps::SliderMarks() const {
    std::vector<TSliderMark> marks = TULUProps::SliderMarks();
    if (Valve().KnowsMember(&Valve().S0)) marks.push_back({0, u"КВ0"_s, bool(Valve().S0), true});
    if (Valve().KnowsMember(&Valve().S1)) marks.push_back({Valve().CTm, u"КВ1"_s, bool(Valve().S1), false});
    return marks;
}
