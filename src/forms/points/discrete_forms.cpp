#include "forms/points/discrete_forms.h"

#include "blocks/logic/discrete_point.h"
#include "blocks/logic/pulse_generator.h"

void TPlsProps::Build() {
    Page(pgRefs).Hide();
    TPropsPage& t = Page(pgTunings);
    t.FromLevel(smTuning);
    t.Edit<&TPls::CntPrj>(u"Задатчик числа импульсов"_s);
    t.Edit<&TPls::Tm0>(u"Уставка таймера на удержание в 0"_s, TCodec().NotNegative());
    t.Edit<&TPls::Tm1>(u"Уставка таймера на удержание в 1"_s, TCodec().NotNegative());
    t.Choice<&TPls::StartImmediately>(u"Признак немедленного переключения"_s);

    Page(pgStatus).Show<&TPls::Status>(u"Состояние выхода"_s);
    Page(pgStatus).Show<&TPls::Cnt>(u"Количество отработанных импульсов"_s);
}

void TDPointProps::Build() {
    Page(pgRefs).Hide();
    TRows& state = Page(pgStatus).Group(u" Текущее состояние дискретной величины: "_s);
    state.Flag<&TDPoint::XT>(u"Не фильтрованное значение"_s);
    state.Flag<&TDPoint::XI>(u"Фильтрованное значение"_s);
    state.Flag<&TDPoint::Alarm>(u"Тревога"_s);

    TEditRow& manual = Page(pgSimulate).Check<&TDPoint::Sim>(u"Ручной ввод значения"_s);
    manual.EnabledIf([&point = FB<TDPoint>()] { return bool(point.DI); });
    Page(pgSimulate).Check<&TDPoint::XSim>(u"Вводмое пользователем значение"_s).EnabledIf([&manual] {
        return manual.Typed().Raw != 0;
    });
}
