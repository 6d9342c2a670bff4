// Timers that a program keeps in its Long variables.
#include "blocks/st_library/library.h"

namespace {

TTickTimer Timer(TStCall& call) {
    return std::bit_cast<TTickTimer>(call.Int(1));
}

template <void (TTickTimer::*Change)()>
void ChangeTimer(TStCall& call) {
    TTickTimer timer = Timer(call);
    (timer.*Change)();
    call.SetInt(1, std::bit_cast<qint32>(timer));
}

}  // namespace

TStRows TimerProcedures() {
    const QString module = u"QXSTTmr"_s;
    const TStParam timer{rkLong, u"Tmr"_s, u"Таймерная переменная"_s};
    return {
        TStRow(34, u"StartTimer"_s, module, u"Запустить таймер"_s, rkNone, {timer}, ChangeTimer<&TTickTimer::Start>),
        TStRow(35, u"StopTimer"_s, module, u"Остановить таймер, не сбрасывая его показания"_s, rkNone, {timer},
               ChangeTimer<&TTickTimer::Stop>),
        TStRow(36, u"ClearTimer"_s, module, u"Cбросить таймер"_s, rkNone, {timer}, ChangeTimer<&TTickTimer::Reset>),
        TStRow(37, u"GetTimer"_s, module, u"Получить отсчёт таймера"_s, rkInt, {timer},
               [](TStCall& call) { call.Ret(qint32(Timer(call).Elapsed())); }),
        TStRow(38, u"IsTimerStarted"_s, module, u"TRUE, если таймер запущен и не остановлен"_s, rkBool, {timer},
               [](TStCall& call) { call.Ret(Timer(call).Running()); }),
        TStRow(39, u"GetHTm"_s, u"QXSTFltn"_s, u"Время от старта таймера в часах"_s, rkFloat, {timer},
               [](TStCall& call) { call.RetFloat(Timer(call).Elapsed() / 360000.0); }),
    };
}
