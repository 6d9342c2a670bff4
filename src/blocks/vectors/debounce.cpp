#include "blocks/vectors/debounce.h"

namespace {

enum : quint8 { ftBoth, ftOn, ftOff };
const TValueNames filterTypes{{u"Оба"_s, u"Вкл"_s, u"Выкл"_s}, {}};

}  // namespace

TVectorDesc TFBFltr::Describe() {
    using T = TDebounced;
    return {{fkVector, 21},
            fbLink,
            rkBool,
            u"Измеряемый вход"_s,
            {E<&T::Delay>(u"Delay_"_s, u"Пауза для фильтрации дребезга "_s, dtTuning),
             E<&T::FType>(u"FType_"_s, u"Тип фильтрации "_s, dtEditor).Names(filterTypes),
             E<&T::Filtr>(u"Filtr_"_s, u"Фильтрованное значение "_s, dtStatus)}};
}

void TFBFltr::Start() {
    ForEach([](TDebounced& e) {
        e.Raw = e.Filtr = *e.Source;
        e.Pause.Reset();
    });
}

void TFBFltr::ServeElement(TDebounced& e) {
    const bool now = *e.Source;
    bool take = false;
    if (now == e.Raw) {
        take = e.Pause.Running() && e.Pause.Elapsed() > e.Delay;
    } else {
        e.Raw = now;
        if (e.Pause.Running())
            e.Pause.Reset();  // it bounced back
        else if (e.FType == ftBoth || e.FType == (now ? ftOn : ftOff))
            e.Pause.Start();
        else
            take = true;
    }
    if (!take) return;
    e.Filtr = e.Raw;
    e.Pause.Reset();
}
