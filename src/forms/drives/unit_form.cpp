#include "forms/drives/unit_form.h"

#include <QPushButton>

#include "base/arithmetic.h"
#include "base/scoped.h"
#include "forms/drives/unit_state.h"

QString TMeanTime::Text() const {
    return QString::number(Count ? Round<qint64>(double(Sum) / double(Count)) : 0);
}

void TULUProps::Build() {
    BuildTunings();
    BuildStatus();
    BuildSimulation();
}

TPropsPageId TULUProps::FirstPage() const {
    return pgSimulate;  // where it is hidden, the tunings come next
}

void TULUProps::BuildTunings() {
    Page(pgTunings).FromLevel(smTuning);
    TRows& t = *(configuration = &Page(pgTunings).Group(u"Конфигурация:"_s));
    t.Choice<&TUlu::BaseSt>(u"Базовое состояние (BaseSt)"_s);
    t.Choice<&TUlu::ILP>(u"Приоритетная блокировка (ILP)"_s);
    TEditRow& control = t.Choice<&TUlu::OutTyp>(u"Управление  (OutTyp)"_s);
    t.Choice<&TUlu::BaseMode>(u"Ограничения режима работы"_s);
    TEditRow& impulse = t.Edit<&TUlu::ImpulsTime>();
    controlTime = &t.Edit<&TUlu::CTm>(u"Контрольное время отработки директивы, дес.мс "_s);

    // What the impulse time means depends on the kind of control, and follows the choice before it is stored.
    const auto nameImpulse = [this, &control, &impulse] {
        TUlu& copy = EditFB<TUlu>();
        const TScoped chosen(copy.OutTyp, quint8(control.Typed().Raw));
        impulse.Label->setText(copy.FieldHint(impulse.Field));
    };
    control.OnEdited(nameImpulse).OnLoad(nameImpulse);
}

void TULUProps::BuildStatus() {
    auto* state = new TUluHumanStateFrame;
    state->SetFB(&Unit());
    Page(pgStatus).Add(state, true).OnRefresh([state] { state->UpdateState(); });
}

// ── The simulation ──────────────────────────────────────────────────────────────────────────────────────────────────

void TULUProps::BuildSimulation() {
    TPropsPage& page = Page(pgSimulate);
    TUlu& unit = Unit();
    page.Interval = 100;
    lastStable = unit.SSF;
    page.OnShow([this, &unit] {
        lastStable = unit.SSF;
        ResetStatistics();
    });
    page.OnRefresh([this, &unit] {
        if (!unit.GS && std::exchange(lastStable, unit.SSF) != unit.SSF) AddSwitchTime();
    });

    TRows& top = page.SideBySide();
    TEditRow& simulated = top.Check<&TUlu::Sim>(u"Имитация включена"_s, 0).Direct();
    // A tick would do nothing where simulation is not permitted, and wake up when it is.
    simulated.FromLevel(smSimulate).EnabledIf([&unit] { return unit.SimPrj() || (unit.Sim & 1); });
    auto* brake = new QPushButton(u"Тормоз"_s);
    brake->setCheckable(true);
    brake->setAutoDefault(false);
    top.Add(brake).VisibleIf([this] { return !Unit().RunsElsewhere(); }).EnabledIf([this] {
        return Access().RunsPlant();
    });
    page.Add(slider = new TMarkedSlider)
        .VisibleIf([this] { return ShowsSlider() && Position(); })
        .EnabledIf([&, this] { return Access().RunsPlant() && simulated.IsEnabled() && (unit.Sim & 1); })
        .OnRefresh([this, brake] { MoveSlider(brake->isChecked()); });
    slider->OnMoved = [this, &unit](int position) {
        const auto locked = Lock();
        unit.PosTicks = position;
    };

    auto* state = new TUluStateFrame;
    state->SetFB(&unit);
    page.Add(state).OnRefresh([state] { state->UpdateState(); });
    columns = &page.SideBySide();
    signalRows = &columns->Group(u"Сигналы"_s);
    AddSensorSignals();
    Signals().Signal<&TUlu::LSIn>();
    Signals().Signal<&TUlu::RSIn>();
    Signals().Signal<&TUlu::ALIn>();
    timeRows = &columns->Group(u"Время, дес.мс"_s);
    AddTimeRows();
    page.Group(u"Алармы"_s).Lines([&unit] { return unit.AlarmText(); }).Of({&unit.Alm, &unit.AlarmNo});
}

// S0 and S1 are what the unit takes its ends to be, by a sensor or else by its estimate.
void TULUProps::AddSensorSignals() {
    TUlu& unit = Unit();
    for (const auto& [ref, state] :
         {std::pair(Signals().RefOf<&TUlu::S0In>(), &unit.S0), std::pair(Signals().RefOf<&TUlu::S1In>(), &unit.S1)})
        if (const TRefInfo* info = unit.RefInfo(ref); info && info->Access != acUnused) Signals().Signal(ref, *state);
}

void TULUProps::AddTimeRows() {
    Times().Text(u"Тек. CTm"_s, [this] { return QString::number(CurrentSwitchTime()); }).Of({&Unit().Tmr});
    Times().Text(u"Avg CTm"_s, [this] { return switchTimes.Text(); }).Of({&Unit().Tmr, &Unit().SSF, &Unit().GS});
}

std::pair<qint64, qint64> TULUProps::SliderRange() const {
    const qint64 travel = Unit().CTm;
    return {-(travel / 10), travel + travel / 2};
}

std::vector<TSliderMark> TULUProps::SliderMarks() const {
    return {{0, u"0"_s}, {Unit().CTm, u"1"_s, false, true}};
}

std::optional<qint64> TULUProps::Position() const {
    return Unit().KnowsMember(&Unit().PosTicks) ? std::optional<qint64>(Unit().PosTicks) : std::nullopt;
}

// The brake takes back every fourth step of the travel, so that a drive that is too slow can be tried out.
void TULUProps::MoveSlider(bool braked) {
    const std::optional<qint64> position = Position();
    if (!ShowsSlider() || !position) return;
    const auto [min, max] = SliderRange();
    slider->SetRange(min, max);
    slider->SetMarks(SliderMarks());
    brakePhase = braked ? (brakePhase + 1) % 4 : 1;
    if (Access().RunsPlant() && (slider->IsDragged() || brakePhase == 0))
        Unit().PosTicks = slider->Value();
    else
        slider->SetValue(int(*position));
}

void TULUProps::AddSwitchTime() {
    switchTimes.Add(Unit().Tmr.Elapsed());
}

qint64 TULUProps::CurrentSwitchTime() {
    constexpr int halfARefresh = 5;  // ticks by which the start is noticed late
    const TTickTimer& timer = Unit().Tmr;
    // A workstation too gets the timer from another machine.
    if (!Unit().RunsElsewhere() && !Access().Server()) return timer.Elapsed();
    if (timer.Running() != ownTimer.Running()) timer.Running() ? ownTimer.Start() : ownTimer.Reset();
    return timer.Running() ? ownTimer.Elapsed() + halfARefresh : timer.Elapsed();
}
