#include "forms/cement/air_meter_form.h"

#include "blocks/analog/analog_base.h"
#include "blocks/cement/manager/air_meter.h"
#include "widgets/screen_locale.h"

namespace {

TCodec FiveDigits() {
    return {.Write = [](double v) { return FormatFixed(v, 5, 2, ScreenLocale); }};
}

}  // namespace

void TAirMtrProps::Build() {
    BuildTunings();
    Page(pgStatus).Show<&TAirMtr::XT>(u"Текущее значение показаний аналогового датчика (XT)"_s, FiveDigits());
    Page(pgStatus).Show<&TAirMtr::XTep>(u"Технико-экономический показатель (Xtep)"_s, FiveDigits());
    BuildAlarms();
}

void TAirMtrProps::BuildTunings() {
    TRows& limits = Page(pgTunings).Group();
    limits.FromLevel(smTuning);
    limits.Edit<&TAirMtr::XBLL>(u"Значение критической нижней границы (XBLL)"_s, FiveDigits());
    limits.Edit<&TAirMtr::XBL>(u"Значение предупредительной нижней граница (XBL)"_s, FiveDigits());
    limits.Edit<&TAirMtr::XBH>(u"Значение предупредительной верхней граница (XBH)"_s, FiveDigits());
    limits.Edit<&TAirMtr::XBHH>(u"Значение критической верхней границы (XBHH)"_s, FiveDigits());

    TRows& plate = Page(pgTunings).Group();
    plate.FromLevel(smEditor);
    plate.Edit<&TAirMtr::ExtD>(u"Диаметр трубопровода в нормальных условиях (ExtD)"_s, FiveDigits());
    plate.Edit<&TAirMtr::IntD>(u"Диаметр диафрагмы в нормальных условиях (IntD)"_s, FiveDigits());
    // Steel grows by some millionths with a degree; two decimals would show every such coefficient as 0.
    plate.Edit<&TAirMtr::kExt_D>(u"Коэффициент температурного расширения трубопровода (kExt_D)"_s);
    plate.Edit<&TAirMtr::kInt_D>(u"Коэффициент температурного расширения диафрагмы (kInt_D)"_s);
    plate.Edit<&TAirMtr::Kpr>(u"Коэффициент притупления кромки диафрагмы (Kpr)"_s, FiveDigits());
    plate.Edit<&TAirMtr::EU>(u"Инженерные единицы измерения (EU)"_s);
}

void TAirMtrProps::BuildAlarms() {
    const TAirMtr& meter = FB<TAirMtr>();
    TRows& a = Page(pgAlarms);
    const auto bound = [&](TAirBounds crossed, const QString& caption) {
        a.Flag(caption, [&meter, crossed] { return meter.XAlBounds == crossed; }).Of({&meter.XAlBounds});
    };
    const auto ofDrop = [&](TBool TFBPAPT::*low, TBool TFBPAPT::*high, const QString& caption) {
        a.Flag(caption, [&meter, low, high] { return meter.APdP && (meter.APdP->*low || meter.APdP->*high); })
            .KnownIf([&meter, low, high] {
                return meter.APdP && meter.APdP->KnowsMember(&(meter.APdP->*low)) &&
                       meter.APdP->KnowsMember(&(meter.APdP->*high));
            })
            .VisibleIf([&meter] { return meter.APdP != nullptr; });
    };
    a.Flag<&TAirMtr::XAlm>(u"Неисправность аналогового(ых) датчика(ов). Недостоверные данные (XAlm)"_s);
    bound(abBelowCritical, u"Выход за нижнюю аварийную границу (XALL) "_s);
    bound(abBelowWarning, u"Выход за нижнюю границу (XAL)"_s);
    bound(abAboveWarning, u"Выход за верхнюю границу (XAH)"_s);
    bound(abAboveCritical, u"Выход за верхнюю аварийную границу (XAHH) "_s);
    a.Flag<&TAirMtr::XACalc>(u"Ошибка при вычислении - недопустимые данные (XACalc)"_s);
    ofDrop(&TFBPAPT::XAL, &TFBPAPT::XAH,
           u"Выход за нижнюю или верхнюю границу датчиком перепада давления (XAdP_L_H)"_s);
    ofDrop(&TFBPAPT::XALL, &TFBPAPT::XAHH,
           u"Выход за нижнюю или верхнюю аварийную границу датчиком перепада давления (XAdP_LL_HH)"_s);
}
