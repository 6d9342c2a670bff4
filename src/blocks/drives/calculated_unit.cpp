#include "blocks/drives/calculated_unit.h"

TTypeDesc TCalcUlu::Describe() {
    return {{fkUlu, 16},
            fbLink | fbInitRefsOnData,
            {F<&TCalcUlu::LS>(u"LS"_s, u"Ключ МПУ"_s, dtComputed),
             F<&TCalcUlu::RS>(u"RS"_s, u"Готовность УЛУ"_s, dtComputed),
             F<&TCalcUlu::AL>(u"AL"_s, u"Внутренний отказ устройства"_s, dtComputed),
             F<&TCalcUlu::S0>(u"S0"_s, u"Состояние датчика 0"_s, dtComputed),
             F<&TCalcUlu::S1>(u"S1"_s, u"Состояние датчика 1"_s, dtComputed),
             F<&TCalcUlu::TempBool>(u"TempBool"_s, u"Временная логическая переменная"_s, dtComputed),
             F<&TCalcUlu::TempInt>(u"TempInt"_s, u"Временная целая переменная"_s, dtComputed),
             F<&TCalcUlu::TempLong>(u"TempLong"_s, u"Временная длинная целая переменная"_s, dtComputed)},
            {},
            {{u"Автомат"_s, u"Auto"_s},
             {u"Ручное"_s, u"Manual"_s},
             {u"Включить"_s, u"Start"_s},
             {u"Выключить"_s, u"Stop"_s}},
            true};
}

void TCalcUlu::InitRefs() {
    TCalcBlock::InitRefs();
    LSIn.BindTo(LS);
    RSIn.BindTo(RS);
    ALIn.BindTo(AL);
}

void TCalcUlu::ServeStartMode() {
    SetState(false, false);
    ApplyModeDirective();
}

void TCalcUlu::Serve() {
    Guarded(u"TCalcUlu.Serve", this, [this] { TUlu::Serve(); });
}

// The modes use what the program found in the cycle before, so they keep working when the program is switched off.
void TCalcUlu::ServeUnit() {
    if (RunsElsewhere()) return;
    ServeModes();
    RunProgram(u"TCalcUlu.Serve Calc Exec. Калькулятор отключен до перекомпиляции.");
    UpdateStatusFlags();
}
