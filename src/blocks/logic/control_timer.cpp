#include "blocks/logic/control_timer.h"

TTypeDesc TFBCtrlTimer::Describe() {
    return {kyControlTimer,
            fbNoFlags,
            {F<&TFBCtrlTimer::XT>(u"XT"_s, u"Выход таймера"_s, dtComputed),
             F<&TFBCtrlTimer::Active>(u"Active"_s, u"Вход таймера (если TRUE - таймер считает)"_s, dtValueDirective),
             F<&TFBCtrlTimer::Delay>(u"Delay"_s, u"Уставка (задержка) в десятках миллисекунд"_s, dtTuning)},
            {}};
}

void TFBCtrlTimer::Start() {
    timer.Reset();
    XT = Active = false;
    Ok = true;
}

void TFBCtrlTimer::Serve() {
    if (timer.IsZero() == bool(Active)) {  // the input has changed
        if (Active)
            timer.Start();
        else
            timer.Reset();
        XT = false;
    } else if (Active && !XT && qint64(timer.Elapsed()) > Delay) {
        XT = true;
        timer.Stop();
    }
}
