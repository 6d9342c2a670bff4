#include "blocks/dosers/feeder.h"

#include "base/arithmetic.h"
#include "base/format.h"
#include "base/text.h"
#include "engine/naming.h"

TTypeDesc TFeeder::Describe() {
    return {.Key = {fkUlu, 5},
            .Flags = fbUpperOnly,
            .Fields = {F<&TFeeder::St>(u"St"_s, u"Статус+Алармы"_s, dtStatus),
                       F<&TFeeder::FB>(u"FB"_s, u"Текущая производительность"_s, dtStatus),
                       F<&TFeeder::CmpPercent>(u"CmpPercent"_s, u"Процент ввода компонента"_s, dtStatus),
                       F<&TFeeder::LoadPercent>(u"LoadPercent"_s, u"Процент нагрузки на ленту"_s, dtStatus),
                       F<&TFeeder::Mass>(u"Mass"_s, u"Масса, набранная дозатором"_s, dtStatus),
                       F<&TFeeder::HourMass>(u"HourMass"_s, u"Наработка за 1 час"_s, dtTEP),
                       F<&TFeeder::MAX_OUTPUT>(u"MAX_OUTPUT"_s, u"Максимальная производительность"_s, dtTuning),
                       F<&TFeeder::EdVal>(u"EdVal"_s, u"Введенный процент"_s, dtSetPoint),
                       F<&TFeeder::XBMin>(u"XBMin"_s, u"Нижняя граница графиков "_s, dtTuning),
                       F<&TFeeder::XBMax>(u"XBMax"_s, u"Верхняя граница графиков"_s, dtTuning),
                       F<&TFeeder::Mass_old>(u"Mass_old"_s, u"Масса, набранная дозатором в пред.перод"_s, dtStatus)},
            .OwnRefsOnly = true};
}

void TFeeder::Serve() {
    if (InputPending()) Edited = true;
    Accept(false);
    // What the hour had gathered comes back after a restart, its base doesn't.
    if (!std::exchange(Ok, true)) Mass_old = Narrow<float>(double(Mass) - HourMass);
    HourMass = Narrow<float>(double(Mass) - Mass_old);
}

QString TFeeder::CheckConfig() {
    QString text = TInterf::CheckConfig();
    if (MAX_OUTPUT == 0) AddLine(text, Format(u"В %s не задан MAX_OUTPUT: расход останется нулевым", DescribeFB(this)));
    return text;
}

void TFeeder::ResetTEPField(int n) {
    if (IsField<&TFeeder::HourMass>(n)) Mass_old = Mass, HourMass = 0;
}
