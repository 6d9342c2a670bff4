#include "blocks/calc/calculator.h"

void TFBCalc::Serve() {
    if (!RunsElsewhere()) RunProgram(u"TFBCalc.Serve Calc Exec. Калькулятор отключен до перекомпиляции.");
}

TTypeDesc TACV::Describe() {
    return {{fkCalc, 2},
            fbLink | fbInitRefsOnData,
            {F<&TACV::XT>(u"XT"_s, u"Результат"_s, dtComputed),
             F<&TACV::XBLL>(u"XBLL"_s, u"Нижняя критическая граница"_s, dtTuning),
             F<&TACV::XBL>(u"XBL"_s, u"Нижняя предупредительная граница"_s, dtTuning),
             F<&TACV::XBH>(u"XBH"_s, u"Верхняя предупредительная граница"_s, dtTuning),
             F<&TACV::XBHH>(u"XBHH"_s, u"Верхняя критическая граница"_s, dtTuning),
             F<&TACV::XALL>(u"XALL"_s, u"Выход за нижнюю критическую границу"_s, dtAlarm),
             F<&TACV::XAL>(u"XAL"_s, u"Выход за нижнюю предупредительную границу"_s, dtAlarm),
             F<&TACV::XAH>(u"XAH"_s, u"Выход за верхнюю предупредительную границу"_s, dtAlarm),
             F<&TACV::XAHH>(u"XAHH"_s, u"Выход за верхнюю критическую границу"_s, dtAlarm)}};
}

// A result that is no number lies below every limit: somebody must look at it.
void TACV::Watch() {
    XALL = !(XT >= XBLL);
    XAL = !(XT >= XBL);
    XAH = XT > XBH;
    XAHH = XT > XBHH;
}

void TACV::Start() {
    XT = 0;
    Watch();
    TFBCalc::Start();
}

void TACV::Serve() {
    if (RunsElsewhere()) return;
    TFBCalc::Serve();
    Watch();
}

TTypeDesc TDCV::Describe() {
    return {{fkCalc, 1}, fbLink | fbInitRefsOnData, {F<&TDCV::XT>(u"XT"_s, u"Результат"_s, dtStatus)}};
}

void TDCV::Start() {
    XT = false;
    TFBCalc::Start();
}

void TSCV::Start() {
    TFBCalc::Start();
    Ok = true;
}

void TBHKU::Start() {
    TFBCalc::Start();
    Ok = true;
}
