#include "blocks/logic/ping.h"

#include "base/arithmetic.h"
#include "base/format.h"
#include "base/log.h"

TTypeDesc TFBPing::Describe() {
    return {{fkService, 4},
            fbNoFlags,
            {F<&TFBPing::Count>(u"Count"_s, u"Количество pingов"_s, dtComputed),
             F<&TFBPing::Count30sec>(u"Count30sec"_s, u"Количество pingов за 30 секунд"_s, dtStatus),
             FieldAt(u"Loops"_s, u"Количество циклов"_s, dtComputed, fdtWord,
                     [](TFB& fb) -> void* { return &static_cast<TFBPing&>(fb).Loops; }),
             FieldAt(u"Loops30sec"_s, u"Количество циклов за 30 секунд"_s, dtStatus, fdtWord,
                     [](TFB& fb) -> void* { return &static_cast<TFBPing&>(fb).Loops30sec; })},
            {R<&TFBPing::DI>(rkBoolIn, u"DI"_s, u"Дискретный вход"_s, acOptionalRW),
             R<&TFBPing::DO>(rkBoolOut, u"DO"_s, u"Дискретный выход"_s, acOptionalRW)}};
}

void TFBPing::Start() {
    Count = Count30sec = 0;
    Loops = Loops30sec = 0;
    window.Start();
}

void TFBPing::Toggle() {
    lastDI = *DI;
    *DO = lastDO = !*DO;
}

void TFBPing::Serve() {
    constexpr quint32 windowTicks = 3000;
    ++Loops;
    const bool wired = DI && DO;
    if (wired && !Ok) {
        Ok = true;
        Toggle();
        window.Start();
    } else if (wired && *DI != lastDI) {
        Toggle();
        Count = Narrow<quint16>(Count + 1);
    } else if (wired && *DO != lastDO) {
        Toggle();  // somebody else has switched the output
    }
    if (window.Elapsed() <= windowTicks) return;
    if (wired && Count < 2) Toggle();  // nothing came back: another try
    Count30sec = std::exchange(Count, quint16());
    Loops30sec = std::exchange(Loops, 0u);
    window.Start();
    ShowMessageUnmuted(Format(u"Cnt30s=%d Loop30s=%d", Count30sec, Loops30sec));
}
