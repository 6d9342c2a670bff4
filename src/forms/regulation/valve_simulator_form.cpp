#include "forms/regulation/valve_simulator_form.h"

#include "base/format.h"

void TIvcImitProps::Build() {
    BuildTunings();
    BuildSimulation();
}

// While the cycle is halted, the form itself keeps the actuator alive.
void TIvcImitProps::Refresh() {
    if (IsActive(Page(pgSimulate)) && Access().Role() == nrRunner && !Access().Project().OnlineMode)
        Guarded(u"TIvcImitProps.SimTimerTimer Serve", &FB(), [this] { FB().Serve(); });
}

// ── Tunings ─────────────────────────────────────────────────────────────────────────────────────────────────────────

// The travel and its ends stand first, so that they are stored before the percents that depend on them.
void TIvcImitProps::BuildTunings() {
    TRows& halves = Page(pgTunings).SideBySide();
    TRows& left = halves.Group();
    travelRow = &AddWord(left, left.FieldOf<&TIvcI::TM>());
    AddWord(left, left.FieldOf<&TIvcI::TMB>());
    closedRow = &AddWord(left, left.FieldOf<&TIvcI::FB0>());
    openRow = &AddWord(left, left.FieldOf<&TIvcI::FB100>());
    AddPercent(left, left.FieldOf<&TIvcI::WSC>(), poPosition);
    AddPercent(left, left.FieldOf<&TIvcI::WSO>(), poPosition);
    AddPercent(left, left.FieldOf<&TIvcI::SafePos>(), poPosition);
    AddPercent(left, left.FieldOf<&TIvcI::SW>(), poSpan);
    AddPercent(left, left.FieldOf<&TIvcI::Gap>(), poTravel);
    AddPercent(left, left.FieldOf<&TIvcI::Dev>(), poSpan);
    AddPercent(left, left.FieldOf<&TIvcI::KBOff>(), poSpan);
    AddPercent(left, left.FieldOf<&TIvcI::AMSOff>(), poTravel);

    TRows& right = halves.Group();
    AddWord(right, right.FieldOf<&TIvcI::MaxTemp>());
    AddWord(right, right.FieldOf<&TIvcI::MaxOver>());
    AddWord(right, right.FieldOf<&TIvcI::MaxOnTime>());
    AddWord(right, right.FieldOf<&TIvcI::MinPeriod>());
    AddWord(right, right.FieldOf<&TIvcI::FBScan>());
    AddWord(right, right.FieldOf<&TIvcI::KBScan>());
    AddWord(right, right.FieldOf<&TIvcI::InpScan>());
    AddWord(right, right.FieldOf<&TIvcI::StoneKind>());
    right.Choice<&TIvcI::OutTyp>();
    TRows& units = right.Group(u"Физические единицы"_s).SideBySide();
    units.Edit<&TIvcI::FBMin>(u"Min"_s, TCodec::Fixed(1));
    units.Edit<&TIvcI::FBMax>(u"Max"_s, TCodec::Fixed(1));
}

TEditRow& TIvcImitProps::AddWord(TRows& rows, int field) {
    const auto checked = [name = FB().FieldName(field)](double typed) {
        if (typed <= std::numeric_limits<quint16>::max()) return typed;
        throw EError(Format(u"Значение, заданнное для поля %s, (%.0f) должно быть в диапазоне 0-65535", name, typed));
    };
    return rows.Edit(field, {}, TCodec{.ToStored = checked}.DigitsOnly());
}

TIvcImitProps::TPercentBase TIvcImitProps::BaseOf(TPercentOf of) const {
    const auto value = [this](const TEditRow* row) { return Draft().Value(row->Field).Number(); };
    if (of == poTravel) return {0, value(travelRow)};
    return {of == poPosition ? value(closedRow) : 0, value(openRow) - value(closedRow)};
}

void TIvcImitProps::AddPercent(TRows& rows, int field, TPercentOf of) {
    const auto toPercent = [this, of](double stored) {
        const auto [zero, whole] = BaseOf(of);
        return (stored - zero) / whole * 100;
    };
    const auto toStored = [this, of](double percent) {
        const auto [zero, whole] = BaseOf(of);
        return zero + std::nearbyint(std::clamp(percent, 0.0, 100.0) / 100 * whole);
    };
    const QString caption =
        FB().FieldHint(field).replace(of == poTravel ? u"тиках таймера"_s : u"кодах АЦП"_s, u"процентах"_s);
    rows.Edit(field, caption, TCodec::Mapped(toPercent, toStored, u"0.000"_s))
        .StoreAlsoIf([this, of] {
            const bool baseEdited =
                of == poTravel ? travelRow->IsEdited() : closedRow->IsEdited() || openRow->IsEdited();
            return baseEdited && BaseOf(of).Whole != 0;
        })
        .KnownIf(
            [this, of] { return of == poTravel ? travelRow->IsKnown() : closedRow->IsKnown() && openRow->IsKnown(); });
}

// ── The simulation ──────────────────────────────────────────────────────────────────────────────────────────────────

void TIvcImitProps::BuildSimulation() {
    TPropsPage& page = Page(pgSimulate);
    page.Interval = 100;
    const auto takesStones = [this] { return Simulator().CanOperatorSetField(FieldNo<&TIvcI::Stone>()); };
    page.Add(slider = new TMarkedSlider).EnabledIf(takesStones).OnRefresh([this] {
        Guarded(u"TIvcImitProps.RxSliderDrawPoints", &FB(), [this] { MoveSlider(); });
    });
    slider->OnMoved = [this](int ticks) {
        const auto locked = Lock();
        Guarded(u"TIvcImitProps.RxSliderChanged", &FB(), [&] { Simulator().MoveTo(ticks); });
    };
    slider->OnDoubleClick = [this](int ticks) {
        const auto locked = Lock();
        Guarded(u"TIvcImitProps.RxSliderDblClick", &FB(), [&] { ToggleStone(ticks); });
    };

    TRows& top = page.SideBySide();
    AddInputs(top.Group(u"Входы"_s));
    AddPosition(top.Group(u"Положение"_s));
    TRows& outputs = page.Group(u"Выходы"_s).SideBySide();
    AddOutputs(outputs.Group(), 0, TIvcI::outputCount / 2);
    AddOutputs(outputs.Group(), TIvcI::outputCount / 2, TIvcI::outputCount);
}

void TIvcImitProps::AddInputs(TRows& rows) {
    const TIvcI& drive = Simulator();
    for (const auto& [name, input] :
         {std::pair(u"Close"_s, &drive.Close), {u"Open"_s, &drive.Open}, {u"Quick"_s, &drive.Quick}})
        rows.Signal(drive.TypeInfo().RefNamed(name), *input);
}

void TIvcImitProps::AddPosition(TRows& rows) {
    rows.Show<&TIvcI::FB>(u"FB"_s).VisibleIf(
        [this, sensor = FB().TypeInfo().RefNamed(u"FB")] { return KnowsSignal(FB(), sensor); });
    rows.Show<&TIvcI::FBProc>(u"FBProc"_s, TCodec::Fixed(1));
    rows.Choice<&TIvcI::FBMode>(u"FBMode"_s).Direct().Hint(FB().FieldHint(rows.FieldOf<&TIvcI::FBMode>()));
}

// Values, modes and references of the outputs each stand together, in the same order.
void TIvcImitProps::AddOutputs(TRows& rows, int from, int to) {
    const TTypeInfo& type = FB().TypeInfo();
    for (int i = from; i < to; ++i) {
        const int value = type.FieldNamed(u"S0") + i, mode = type.FieldNamed(u"S0Mode") + i;
        TRows& line = rows.Line(FB().FieldHint(value) + u" ("_s + FB().FieldName(value) + u')');
        const TBool& output = Simulator().Outputs[size_t(i)].Value;
        line.OnOff(type.RefNamed(u"S0") + i, [&output] { return bool(output); }).Of({&output});
        line.Choice(mode).Direct().Hint(FB().FieldHint(mode));
    }
}

// An actuator that is simulated elsewhere is only followed, by its sensor.
void TIvcImitProps::MoveSlider() {
    TIvcI& drive = Simulator();
    const bool local = !drive.RunsElsewhere() && Access().RunsPlant();
    slider->SetReadOnly(!local);
    slider->SetRange(-2 * drive.AMSOff, drive.TM + 2 * drive.AMSOff);
    slider->SetMarks(SliderMarks());
    if (slider->IsDragged())
        drive.MoveTo(slider->Value());
    else if (local)
        slider->SetValue(drive.SimPos);
    else if (HasTravel())
        slider->SetValue(drive.PosToSlider(drive.FB));
}

std::vector<TSliderMark> TIvcImitProps::SliderMarks() const {
    const TIvcI& drive = Simulator();
    const auto on = [&](TIvcI::TOutput output) { return bool(drive.Outputs[output].Value); };
    std::vector<TSliderMark> marks{{0, u"S0"_s, on(TIvcI::oiS0), true}, {drive.TM, u"S1"_s, on(TIvcI::oiS1), false}};
    if (!HasTravel()) return marks;
    marks.push_back({drive.PosToSlider(drive.WSC), u"WS0"_s, on(TIvcI::oiWS0), true});
    marks.push_back({drive.PosToSlider(drive.WSO), u"WS1"_s, on(TIvcI::oiWS1), false});
    const auto addFacingMiddle = [&](int code, const QString& text, bool red) {
        const int at = drive.PosToSlider(code);
        marks.push_back({at, text, red, at <= drive.TM / 2});
    };
    if (drive.SafePos != drive.FB0 && drive.SafePos != drive.FB100)
        addFacingMiddle(drive.SafePos, u"Safe"_s, drive.AtSafePosition());
    if (drive.Stone != 0) addFacingMiddle(drive.Stone, u"Stone"_s, drive.StoneBrakes());
    return marks;
}

// A click on the stone, or outside the travel, takes it away.
void TIvcImitProps::ToggleStone(int ticks) {
    TIvcI& drive = Simulator();
    const int code = HasTravel() ? drive.SliderToPos(ticks) : 0;
    const bool onStone = drive.Stone != 0 && std::abs(code - drive.Stone) <= drive.KBOff;
    const bool lays = code > 0 && ticks < drive.TM && !onStone;
    Access().Write(drive, FieldNo<&TIvcI::Stone>(), FittedValue(lays ? code : 0, fdtWord));
}
