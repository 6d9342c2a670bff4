#include "blocks/cement/machines/pump_supervisor.h"

#include "base/arithmetic.h"

TTypeDesc TPKN::Describe() {
    return {{fkUlu, 8},
            fbNoFlags,
            {F<&TPKN::PKNOk>(u"PKNOk"_s, u"Состояние ПКН"_s, dtStatus),
             F<&TPKN::Numer>(u"Numer"_s, u"Количество снижений производительности (на 10%)"_s, dtStatus),
             F<&TPKN::HV101>(u"HV101"_s, u"Открыт шибер загрузки камеры 1 ПКН"_s, dtStatus),
             F<&TPKN::HV111>(u"HV111"_s, u"Открыт шибер загрузки камеры 2 ПКН"_s, dtStatus),
             F<&TPKN::HV102>(u"HV102"_s, u"Открыт клапан разгрузки камеры 1 ПКН"_s, dtStatus),
             F<&TPKN::HV112>(u"HV112"_s, u"Открыт клапан разгрузки камеры 2 ПКН"_s, dtStatus),
             F<&TPKN::HV103>(u"HV103"_s, u"Клапан выпуска воздуха камеры 1 ПКН"_s, dtStatus),
             F<&TPKN::HV113>(u"HV113"_s, u"Клапан выпуска воздуха камеры 2 ПКН"_s, dtStatus),
             F<&TPKN::LSH10>(u"LSH10"_s, u"Сигнал верхнего уровня камеры 1 ПКН"_s, dtStatus),
             F<&TPKN::LSH11>(u"LSH11"_s, u"Сигнал верхнего уровня камеры 2 ПКН"_s, dtStatus),
             F<&TPKN::PSL10>(u"PSL10"_s, u"Сигнал низкого давления воздуха в камере 1 ПКН"_s, dtStatus),
             F<&TPKN::PSL11>(u"PSL11"_s, u"Сигнал низкого давления воздуха в камере 2 ПКН"_s, dtStatus),
             F<&TPKN::PSL12>(u"PSL12"_s, u"Сигнал низкого давления воздуха в магистрали перед ПКН"_s, dtStatus),
             F<&TPKN::AL_Low_PSL12>(u"AL_Low_PSL12"_s, u"{Аларм \"низкое давление перед ПКН}"_s, dtAlarm),
             F<&TPKN::AL_PKN1>(u"AL_PKN1"_s, u"Аларм \"Не работает клапан выпуска воздуха камеры 1 ПКН\""_s, dtAlarm),
             F<&TPKN::AL_PKN2>(u"AL_PKN2"_s, u"Аларм \"Не работает клапан выпуска воздуха камеры 2 ПКН\""_s, dtAlarm),
             F<&TPKN::AL_TooMuch>(u"AL_TooMuch"_s, u"Аларм-про+изводительность слишком велика даже при уменьшении"_s,
                                  dtAlarm),
             F<&TPKN::Corr>(u"Corr"_s, u"Корректирующее воздействие"_s, dtComputed),
             F<&TPKN::WaitTime>(u"WaitTime"_s, u"Выдержка времени для отработки изменения задания"_s, dtTuning)},
            {R<&TPKN::HV101p>(rkBoolIn, u"HV101p"_s, u"Открыт шибер загрузки камеры 1 ПКН"_s, acOptional),
             R<&TPKN::HV111p>(rkBoolIn, u"HV111p"_s, u"Открыт шибер загрузки камеры 2 ПКН"_s, acOptional),
             R<&TPKN::HV102p>(rkBoolIn, u"HV102p"_s, u"Открыт клапан разгрузки камеры 1 ПКН"_s, acOptional),
             R<&TPKN::HV112p>(rkBoolIn, u"HV112p"_s, u"Открыт клапан разгрузки камеры 2 ПКН"_s, acOptional),
             R<&TPKN::HV103p>(rkBoolIn, u"HV103p"_s, u"Клапан выпуска воздуха камеры 1 ПКН}"_s, acOptional),
             R<&TPKN::HV113p>(rkBoolIn, u"HV113p"_s, u"Клапан выпуска воздуха камеры 2 ПКН}"_s, acOptional),
             R<&TPKN::LSH10p>(rkBoolIn, u"LSH10p"_s, u"Сигнал верхнего уровня камеры 1 ПКН"_s, acOptional),
             R<&TPKN::LSH11p>(rkBoolIn, u"LSH11p"_s, u"Сигнал верхнего уровня камеры 2 ПКН"_s, acOptional),
             R<&TPKN::PSL10p>(rkBoolIn, u"PSL10p"_s, u"Сигнал низкого давления воздуха в камере 1 ПКН"_s, acOptional),
             R<&TPKN::PSL11p>(rkBoolIn, u"PSL11p"_s, u"Сигнал низкого давления воздуха в камере 2 ПКН"_s, acOptional),
             R<&TPKN::PSL12p>(rkBoolIn, u"PSL12p"_s, u"Сигнал низкого давления воздуха в магистрали перед ПКН"_s,
                              acOptional),
             R<&TPKN::SP>(rkFloat, u"SP"_s, u"Задание дозблоку"_s, acOptional)}};
}

void TPKN::Serve() {
    const bool first = !std::exchange(Ok, true);
    if (first) {
        PKNOk = true;  // until its signals say otherwise
        AL_PKN1 = AL_PKN2 = false;
        Corr = 0;
    }
    ReadSignals(first);
    AL_Low_PSL12 = PSL12;
    if (PSL12) return;
    AL_PKN1 = HV102 == HV103;
    AL_PKN2 = HV112 == HV113;

    if (wait.Running()) {
        if (qint64(wait.Elapsed()) > WaitTime) wait.Stop();
    } else if (LSH10 || LSH11) {
        Correct();
    }
}

void TPKN::ReadSignals(bool first) {
    const auto mirror = [first](TBool& field, const TIn<TBool>& input) { field = input.Or(field && !first); };
    mirror(HV101, HV101p);
    mirror(HV111, HV111p);
    mirror(HV102, HV102p);
    mirror(HV112, HV112p);
    mirror(HV103, HV103p);
    mirror(HV113, HV113p);
    mirror(LSH10, LSH10p);
    mirror(LSH11, LSH11p);
    mirror(PSL10, PSL10p);
    mirror(PSL11, PSL11p);
    mirror(PSL12, PSL12p);
}

void TPKN::Correct() {
    constexpr int mostSteps = 3;
    if (LSH10 && LSH11 && HV102 && PSL10 && PSL11) PKNOk = HV112;
    if (!PKNOk && Numer < mostSteps) Step(1);
    AL_TooMuch = !PKNOk && Numer == mostSteps;
    if (PKNOk && Numer > 0) Step(-1);
}

void TPKN::Step(int down) {
    constexpr double share = 0.1;
    if (!SP) return;
    Numer = quint16(Numer + down);
    // The set point may have changed since the steps down; none of them may remain.
    Corr = Numer ? Narrow<float>(Corr - down * share * *SP) : 0;
    wait.Start();
}
