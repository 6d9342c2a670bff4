#include "forms/drives/starter_motor_form.h"

#include "blocks/drives/starter_motor.h"

void TMtr2Props::Build() {
    TULUProps::Build();
    Configuration().Edit<&TStarterMotor::TAct>(u"Контрольное время срабатывания пускателя"_s);
    Times().Show<&TStarterMotor::TKB>(u"Текущий TAct"_s);
    Times().Text(u"Средний TAct"_s, [this] { return starterTimes.Text(); }).Of({&FB<TStarterMotor>().TKB});
}

std::pair<qint64, qint64> TMtr2Props::SliderRange() const {
    const auto& motor = FB<TStarterMotor>();
    return {-(motor.TAct / 2), qint64(motor.CTm) + motor.TAct / 2};
}

std::vector<TSliderMark> TMtr2Props::SliderMarks() const {
    const auto& motor = FB<TStarterMotor>();
    const bool on = motor.StarterOn;
    const qint64 contact = motor.ContactPoint, half = motor.TAct / 2;
    std::vector<TSliderMark> marks = TULUProps::SliderMarks();
    marks.push_back({contact, u"ДОС "_s, bool(motor.S0), on});
    marks.push_back({on ? contact + half : contact - half, u"TAct"_s, false, on});
    return marks;
}

void TMtr2Props::ResetStatistics() {
    TULUProps::ResetStatistics();
    starterTimes = {};
}

void TMtr2Props::AddSwitchTime() {
    TULUProps::AddSwitchTime();
    starterTimes.Add(FB<TStarterMotor>().TKB);
}

void TMtr3Props::Build() {
    TMtr2Props::Build();
    Configuration().Check<&TMtr3::OneFromTwo>(u"Использовать один (любой) датчик"_s);
}

void TMtr3Props::AddSensorSignals() {
    TMtr2Props::AddSensorSignals();
    Signals().Signal(Signals().RefOf<&TMtr3::S2In>(), FB<TMtr3>().S2);
}

std::vector<TSliderMark> TMtr3Props::SliderMarks() const {
    const auto& motor = FB<TMtr3>();
    const qint64 half = motor.TAct / 2;
    std::vector<TSliderMark> marks = TMtr2Props::SliderMarks();
    marks.push_back({motor.StarterOn ? motor.CTm - half : half, u"S2"_s, bool(motor.S2), true});
    return marks;
}
