#include "blocks/data/shifts.h"

#include <QRegularExpression>

#include "engine/project.h"

void TFBShift::Constructed() {
    if (!Project() || IsWorkingCopy()) return;
    Assert(!Project()->Shifts, u"В проекте может быть только один ФБ \"Рабочие смены\""_s);
    Project()->Shifts = &shifts;
}

void TFBShift::Done() {
    if (Project() && Project()->Shifts == &shifts) Project()->Shifts = nullptr;
    TFB::Done();
}

void TFBShift::LoadExtra(TByteReader& block, quint32) {
    shifts = {};
    while (!block.AtEnd()) {
        const double begin = block.Get<double>();
        shifts.Add({begin, block.Get<double>()});
    }
    shifts.UpdateCurrent();
}

void TFBShift::SaveExtra(TByteWriter& block, quint32) {
    for (int i = 0; i < shifts.Count(); ++i) {
        block.Put<double>(shifts.GetShift(i).Begin);
        block.Put<double>(shifts.GetShift(i).End);
    }
}

// @shift 20:00 8:00
void TFBShift::Define(const QString& what, const QString& text) {
    static const QRegularExpression form(u"^(\\d\\d?):([0-5]\\d)\\s+(\\d\\d?):([0-5]\\d)$"_s);
    const auto m = form.match(text);
    const auto time = [&m](int i) { return (m.captured(i).toInt() * 60 + m.captured(i + 1).toInt()) / 1440.0; };
    if (what != u"shift" || !m.hasMatch() || time(1) > 1 || time(3) > 1) return TFB::Define(what, text);
    shifts.Add({time(1), time(3)});
}
