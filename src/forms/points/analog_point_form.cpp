#include "forms/points/analog_point_form.h"

#include <QLineEdit>

#include "base/ask.h"
#include "blocks/analog/analog_input.h"

void TAPointProps::Build() {
    BuildTunings();
    BuildStatus();
    BuildAlarms();
    BuildSimulation();
}

void TAPointProps::BuildTunings() {
    const TCodec units = TCodec::Named();
    TRows& t = Page(pgTunings).Group(u" Настраиваемые параметры: "_s).NamingFields();
    t.Edit<&TIAPoint::XBmin>(u"Минимум диапазона показаний аналогового датчика - физические единицы (XBMin) "_s, units);
    t.Edit<&TIAPoint::XBmax>(u"Максимум диапазона показаний аналогового датчика - физические единицы (XBMax)"_s, units);
    t.Edit<&TIAPoint::EU>();
    t.Edit<&TIAPoint::ADMin>();
    t.Edit<&TIAPoint::ADMax>();
    t.Edit<&TIAPoint::XBLL>({}, units);
    t.Edit<&TIAPoint::XBL>({}, units);
    t.Edit<&TIAPoint::XBH>({}, units);
    t.Edit<&TIAPoint::XBHH>({}, units);
    t.Edit<&TIAPoint::fHist>(u"Гистерезис (fHist)"_s, units);
    t.Edit<&TIAPoint::fDBL>(u"Зона нечувствительности изменения сигнала (физ. ед.) (xDBL)"_s, units);
    t.Edit<&TIAPoint::XdBH>({}, units);
    t.Edit<&TIAPoint::TimH>(u"Время между передачей данных на ВУ - дес. мсек. (TimH)"_s, TCodec().NotNegative());
    t.Edit<&TIAPoint::Tim1H>(u"Время между усреднением показаний - дес. мсек. (Tim1H)"_s, TCodec().NotNegative());
    t.Edit<&TIAPoint::TArj>(u"Интервал между записями в архив на СУ - секунды (TArj)"_s,
                            TCodec::Scaled(100, u"0.00"_s).NotNegative());
}

void TAPointProps::BuildStatus() {
    TPropsPage& page = Page(pgStatus);
    const auto showInUnits = [&](int field, const QString& caption) {
        page.Text(caption,
                  [&point = FB<TIAPoint>(), field] {
                      return (TCodec::Named().ToText(point, field, point.FieldValue(field)) + u' ' + point.EU.trimmed())
                          .trimmed();
                  })
            .KnownIf([&point = FB<TIAPoint>(), field] { return point.KnowsField(field); });
    };
    showInUnits(page.FieldOf<&TIAPoint::XT>(), u"Текущее значение показаний аналогового датчика (XT)"_s);
    showInUnits(page.FieldOf<&TIAPoint::XI>(), u"Фильтрованное значение показаний аналогового датчика (XI)"_s);
    showInUnits(page.FieldOf<&TIAPoint::XTep>(), u"Технико-экономический показатель (Xtep)"_s);

    TRows& codes = page.Group(u"Коды АЦП"_s);
    codes.VisibleIf([this] { return Level() == smTuning; });
    codes.Show<&TIAPoint::ACP>(u"Текущее значение показаний датчика (ACP)"_s, TCodec::Hex());
    codes.Show<&TIAPoint::ACPf>(u"Среднее значение показаний датчика (ACPf)"_s, TCodec::Hex());
    codes.Show<&TIAPoint::ACPf2>(u"Фильтрованное значение показаний датчика (ACPf2)"_s, TCodec::Hex());
}

void TAPointProps::BuildAlarms() {
    TPropsPage& a = Page(pgAlarms);
    a.Flag<&TIAPoint::XALL>(u"Выход за нижнюю аварийную границу (XALL) "_s);
    a.Flag<&TIAPoint::XAL>(u"Выход за нижнюю предупредительную границу (XAL)"_s);
    a.Flag<&TIAPoint::XAH>(u"Выход за верхнюю предупредительную границу (XAH)"_s);
    a.Flag<&TIAPoint::XAHH>(u"Выход за верхнюю аварийную границу (XAHH) "_s);
    a.Flag<&TIAPoint::XADH>(u"Выход за верхнюю границу абсолютной скорости изменения сигнала (XADH)"_s);
    a.Flag<&TIAPoint::XALINT>(u"Выход сигнала за пределы диапазона (Al_int)"_s);
}

void TAPointProps::BuildSimulation() {
    TPropsPage& page = Page(pgSimulate);
    TEditRow& simulated = page.Check<&TIAPoint::Sim>(u"Включить имитацию"_s);
    TRows& values = page.Group();
    values.EnabledIf([&simulated] { return simulated.Typed().Raw != 0; });

    TCodec limited = TCodec::Named();
    limited.ToStored = [this](double typed) { return LimitSimulated(typed); };
    TEditRow& value = values.Edit<&TIAPoint::XSim>(u"Значение имитируемой величины (XSim)"_s, limited);
    value.OnStore([this, &value, limited] {
        if (limitWarning.isEmpty()) return;
        static_cast<QLineEdit*>(value.Control)->setText(limited.ToText(FB(), value.Field, Draft().Value(value.Field)));
        QTimer::singleShot(0, this, &TAPointProps::TellLimit);  // when it is the page that is left
    });
    values.Edit<&TIAPoint::SimF>(u"Фильтр имитируемой величины (FSim)"_s, TCodec::Pattern(u"#####0.0#####"_s));
}

// By the range that the same apply gives the point; its ends may stand in either order.
double TAPointProps::LimitSimulated(double typed) {
    const double one = Draft().Value(FieldNo<&TIAPoint::XBmin, TIAPoint>()).Number();
    const double other = Draft().Value(FieldNo<&TIAPoint::XBmax, TIAPoint>()).Number();
    const double limited = std::clamp(typed, std::min(one, other), std::max(one, other));
    if (float(limited) == float(typed)) return limited;
    limitWarning = typed > limited ? u"Имитационное значение за верхней границей диапазона."_s
                                   : u"Имитационное значение за нижней границей диапазона."_s;
    return limited;
}

void TAPointProps::TellLimit() {
    if (!limitWarning.isEmpty() && !Access().IsLost()) Ask(akWarning, std::exchange(limitWarning, {}));
}

void TAPointProps::CommitPages(bool checking) {
    TFbProps::CommitPages(checking);
    TellLimit();
    if (!checking && !Check(false)) throw EAbort();
}
