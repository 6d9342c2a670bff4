#include "blocks/analog/derivative.h"

#include <numbers>

#include "base/arithmetic.h"

TTypeDesc TDerAP::Describe() {
    return {
        {fkAnalog, 10},
        fbNoFlags,
        {F<&TDerAP::XI>(u"XI"_s, u"Значение производной,ед\\мс"_s, dtStatus),
         F<&TDerAP::XBMin>(u"XBMin"_s, u"Нижняя критическая граница производной"_s, dtTuning),
         F<&TDerAP::XBMax>(u"XBMax"_s, u"Верхняя критическая граница производной"_s, dtTuning),
         F<&TDerAP::XBL>(u"XBL"_s, u"Нижняя граница производной"_s, dtTuning),
         F<&TDerAP::XBH>(u"XBH"_s, u"Верхняя граница производной"_s, dtTuning),
         F<&TDerAP::XBLDiap>(u"XBLDiap"_s, u"Нижняя граница аналоговой величины"_s, dtTuning),
         F<&TDerAP::XBHDiap>(u"XBHDiap"_s, u"Верхняя граница аналоговой величины"_s, dtTuning),
         F<&TDerAP::Treg>(u"Treg"_s, u"Время расчета производной, мс"_s, dtTuning),
         F<&TDerAP::SumAlarms>(u"SumAlarms"_s, u"Суммировать или нет алармы"_s, dtTuning),
         F<&TDerAP::EU>(u"EU"_s, u"Инженерные единицы измерения"_s, dtEditorSU),
         F<&TDerAP::FltFmt>(u"FltFmt"_s, u"Формат отображения вещественных величин"_s, dtTuningSU),
         F<&TDerAP::Sim>(u"Sim"_s, u"Имитация"_s, dtTuning),
         F<&TDerAP::Ampl>(u"Ampl"_s, u"Амплитуда,усл.ед"_s, dtTuning),
         F<&TDerAP::Freq>(u"Freq"_s, u"Частота,Гц"_s, dtTuning),
         F<&TDerAP::Phase>(u"Phase"_s, u"Фаза"_s, dtTuning),
         F<&TDerAP::Arg>(u"Arg"_s, u"Аргумент"_s, dtStatus),
         F<&TDerAP::XAH>(u"XAH"_s, u"Выход за ВГ"_s, dtAlarm),
         F<&TDerAP::XAL>(u"XAL"_s, u"Выход за НГ"_s, dtAlarm),
         F<&TDerAP::XAHH>(u"XAHH"_s, u"Выход за КВГ"_s, dtAlarm),
         F<&TDerAP::XALL>(u"XALL"_s, u"Выход за КНГ"_s, dtAlarm),
         F<&TDerAP::DerY>(u"DerY"_s, u"Оценка точности"_s, dtStatus)},
        {R<&TDerAP::PArg>(rkFloat, u"PArg"_s, u"Вещественное поле для расчета производной"_s, acRequired).Trusted()}};
}

void TDerAP::GenerateSine() {
    simTime += float(sineTimer.Elapsed()) / 100;
    sineTimer.Start();
    Arg = Ampl * float(std::sin(2 * std::numbers::pi * double(Freq) * double(simTime) + double(Phase)));
    if (std::fabs(double(simTime) - FDiv(1, double(Freq))) <= 0.01) simTime = 0;
}

void TDerAP::TakeRate(quint32 ticks) {
    rateTimer.Start();
    XI = Narrow<float>((Arg - std::exchange(prevArg, Arg)) * 100 / float(ticks));
    valid = true;
    const double pace = 2 * std::numbers::pi * double(Freq);
    DerY = Narrow<float>(double(Ampl) * pace * std::cos(pace * double(simTime) + double(Phase)) - double(XI));
}

void TDerAP::Serve() {
    const bool first = !std::exchange(Ok, true);
    if (first) {
        valid = false;
        rateTimer.Start();
        sineTimer.Start();
    }
    if (Sim)
        GenerateSine();
    else
        Arg = Narrow<float>(PArg.Or(0));
    if (first) prevArg = Arg;  // a start is no change of the value

    if (const quint32 ticks = rateTimer.Elapsed(); ticks > 0 && qint64(ticks) >= Treg)
        Guarded(u"TDerAP.Serve", this, [&] { TakeRate(ticks); });
    const bool watched = valid && Arg >= XBLDiap && Arg <= XBHDiap;
    XAH = watched && XI > XBH;
    XAL = watched && XI < XBL;
    XALL = watched && XI < XBMin;
    XAHH = watched && XI > XBMax;
}
