#include "ports/port_users.h"

#include <QRandomGenerator>

#include "base/arithmetic.h"
#include "base/log.h"

namespace {

constexpr quint32 echoPatience = 500, echoWindow = 3000;

int RandomBelow(int limit) {
    return limit > 0 ? QRandomGenerator::global()->bounded(limit) : 0;
}

// The field shows the low 16 bits of its counter.
template <quint32 TFBEchoTest::*Counter>
TFieldRow WordCounter(const QString& name, const QString& caption, TDataType type) {
    return FieldAt(name, caption, type, fdtWord,
                   [](TFB& fb) -> void* { return &(static_cast<TFBEchoTest&>(fb).*Counter); });
}

}  // namespace

// ── Echo

TTypeDesc TFBEcho::Describe() {
    return {{fkService, 3},
            fbNoFlags,
            {F<&TFBEcho::BufSize>(u"BufSize"_s, u"Максимальный размер одной посылки"_s, dtEditor),
             F<&TFBEcho::NoErrCount>(u"NoErrCount"_s,
                                     u"В среднем NoErrorCount посылок без сбоя (0- совсем без сбоев)"_s, dtSetPoint),
             F<&TFBEcho::OnePacketOnScan>(u"OnePacketOnScan"_s, u"TRUE - эхо одного пакета за скан, FALSE - многих"_s,
                                          dtSetPoint)},
            {PortRef<&TFBEcho::Port>()}};
}

void TFBEcho::Serve() {
    if (!Ok) packetSize = BufSize;
    Ok = true;
    if (!Port || !Port->EnsureConnected()) return;
    for (int i = 0; i < (OnePacketOnScan ? 1 : MaxReadsInCycle); ++i) {
        const QByteArray packet = Port->Read(packetSize);
        if (packet.isEmpty()) return;
        if (NoErrCount == 0 || RandomBelow(NoErrCount) > 0) Port->Write(packet);
    }
}

// ── Echo test

TTypeDesc TFBEchoTest::Describe() {
    using T = TFBEchoTest;
    return {{fkService, 8},
            fbNoFlags,
            {F<&T::Count>(u"Count"_s, u"Количество успешных посылок"_s, dtComputed),
             F<&T::Count30sec>(u"Count30sec"_s, u"Количество успешных посылок за 30 секунд"_s, dtStatus),
             WordCounter<&T::Loops>(u"Loops"_s, u"Количество сканов"_s, dtComputed),
             WordCounter<&T::Loops30sec>(u"Loops30sec"_s, u"Количество сканов за 30 секунд"_s, dtStatus),
             WordCounter<&T::Errors>(u"Errors"_s, u"Количество ошибок"_s, dtComputed),
             WordCounter<&T::Errors30sec>(u"Errors30sec"_s, u"Количество ошибок за 30 секунд"_s, dtStatus),
             F<&T::UsePkt>(u"UsePkt"_s, u"Одновременно используемых пакетов"_s, dtEditor),
             F<&T::BufSize>(u"BufSize"_s, u"Максимальный размер одной посылки"_s, dtEditor),
             F<&T::ErrorsAll>(u"ErrorsAll"_s, u"Количество ошибок за все время работы"_s, dtStatus)},
            {PortRef<&T::Port>()}};
}

void TFBEchoTest::Start() {
    constexpr int mostPackets = 16382;
    Count = Count30sec = Loops = Loops30sec = Errors = Errors30sec = ErrorsAll = 0;
    packetSize = std::max<int>(BufSize, 1);
    Ok = false;
    if (UsePkt > mostPackets) ThrowOutOfRange();
}

void TFBEchoTest::Serve() {
    if (!Ok) {
        outstanding.clear();
        window.Start();
        inSync = Port && Port->Connected == psConnected;
        if (inSync) Port->DiscardInput();
        Ok = true;
    }
    ++Loops;
    if (Port && Port->Connected != psConnected) LoseSync();
    if (Port && Port->EnsureConnected()) Exchange();
    if (window.Elapsed() > echoWindow) Report();
}

void TFBEchoTest::Exchange() {
    if (!inSync) {  // the line is left to run empty first
        Port->DiscardInput();
        if (progress.Elapsed() < echoPatience) return;
        inSync = true;
        outstanding.clear();
        progress.Start();
    }
    SendPackets();
    ReceivePackets();
    if (progress.Elapsed() < echoPatience) return;
    ++Errors;
    LoseSync();
}

void TFBEchoTest::SendPackets() {
    while (outstanding.size() < UsePkt) {
        const char fill = char(RandomBelow(255));
        const int sent = Port->Write(QByteArray(RandomBelow(packetSize - 1) + 1, fill));
        progress.Start();
        if (sent == 0) return;
        outstanding.push_back({sent, fill});
    }
}

// What is outstanding bounds the reads: every byte either shortens it or ends the round.
void TFBEchoTest::ReceivePackets() {
    while (!outstanding.empty()) {
        const QByteArray bytes = Port->Read(packetSize);
        if (bytes.isEmpty()) return;
        for (const char byte : bytes)
            if (!Judge(byte)) return LoseSync();
    }
}

// A packet that the byte does not belong to is lost. False when it belongs to none.
bool TFBEchoTest::Judge(char byte) {
    if (outstanding.empty()) ++Errors;
    for (; !outstanding.empty() && outstanding.front().Fill != byte; outstanding.pop_front()) ++Errors;
    if (outstanding.empty()) return false;
    if (--outstanding.front().Remaining == 0) {
        ++Count;
        outstanding.pop_front();
    }
    return true;
}

void TFBEchoTest::LoseSync() {
    inSync = false;
    progress.Start();
}

void TFBEchoTest::Report() {
    Count30sec = std::exchange(Count, 0);
    Loops30sec = std::exchange(Loops, 0);
    Errors30sec = std::exchange(Errors, 0);
    ErrorsAll += Errors30sec;
    window.Start();
    ShowEngineMessage(Format(u"Cnt30s=%d", Count30sec));
    ShowEngineMessage(Format(u"Loop30s=%d", Loops30sec));
    ShowEngineMessage(Format(u"Err30s=%d", Errors30sec));
    ShowEngineMessage(Format(u"ErrAll=%d", ErrorsAll));
}

// ── Monitor

TTypeDesc TFBPortMonitor::Describe() {
    using T = TFBPortMonitor;
    return {{fkService, 22},
            fbNoFlags,
            {F<&T::Interval>(u"Interval"_s, u"Интервал, за который должна произойти активность порта"_s, dtSavedStatus),
             F<&T::MinIOCount>(u"MinIOCount"_s, u"Минимальное число байт, означающее активность порта"_s, dtTuning),
             F<&T::IOPresent>(u"IOPresent"_s, u"TRUE - интервал между приёмом MinIOCount байт меньше Interval"_s,
                              dtStatus)},
            {PortRef<&T::Port>(), R<&T::Cond>(rkBool, u"Cond"_s, u"Флаг выполнения"_s, acOptional)}};
}

void TFBPortMonitor::Serve() {
    constexpr int piece = 2048;
    if (!Ok) BeginInterval(true);
    Ok = true;
    if (!Cond.Or(true)) {
        IOPresent = false;
        return;
    }
    if (Port && Port->EnsureConnected())
        for (int i = 0; i < MaxReadsInCycle; ++i) {
            const qsizetype count = Port->Read(piece).size();
            if (count == 0) break;
            byteCount += count;
        }
    if (byteCount >= MinIOCount)
        BeginInterval(true);
    else if (qint64(activity.Elapsed()) > Interval)
        BeginInterval(false);
}

void TFBPortMonitor::BeginInterval(bool present) {
    activity.Start();
    IOPresent = present;
    byteCount = 0;
}
