#include "blocks/vectors/pulses.h"

#include "base/arithmetic.h"

TVectorDesc TFBTOn::Describe() {
    using T = TPulse;
    return {
        {fkVector, 4}, fbLink, rkBool, u"Измеряемый вход"_s, {E<&T::TOnV>(u"TOnV_"_s, u"Длина импульса "_s, dtStatus)}};
}

void TFBTOn::Start() {
    ForEach([](TPulse& e) {
        e.Last = false;
        e.TOnV = 0;
        e.Length.Reset();
    });
    sampled.Start();
    Ok = true;
}

void TFBTOn::Serve() {
    Ok = true;
    if (sampled.Elapsed() == 0) return;
    sampled.Start();
    TFBVector::Serve();
}

void TFBTOn::ServeElement(TPulse& e) {
    const bool now = *e.Source;
    if (now == e.Last) return;
    e.Last = now;
    e.TOnV = now ? 0 : qint32(e.Length.Elapsed());
    if (now)
        e.Length.Start();
    else
        e.Length.Reset();
}

TVectorDesc TFBCnt2::Describe() {
    using T = TCounted;
    return {{fkVector, 8},
            fbLink,
            rkBool,
            u"Измеряемый вход"_s,
            {E<&T::nON>(u"nON_"_s, u"Количество включений "_s, dtStatus),
             E<&T::nOFF>(u"nOFF_"_s, u"Количество отключений "_s, dtStatus)}};
}

void TFBCnt2::Start() {
    ForEach([](TCounted& e) {
        e.Last = *e.Source;
        e.nON = e.nOFF = 0;
    });
}

void TFBCnt2::ServeElement(TCounted& e) {
    const bool now = *e.Source;
    if (now == e.Last) return;
    e.Last = now;
    qint32& count = now ? e.nON : e.nOFF;
    count = Narrow<qint32>(qint64(count) + 1);
}
