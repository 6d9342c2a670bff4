#include "ports/null_modem.h"

TTypeDesc TCrossPort::Describe() {
    constexpr TFBKey key{fkPort, 5};
    return {key,
            fbNoFlags,
            {F<&TCrossPort::BufSize>(u"BufSize"_s, u"Размер буфера"_s, dtSetPoint)},
            {PortRef<&TCrossPort::Partner>(u"Нуль-порт - партнёр"_s, u"Partner"_s).Target(key)}};
}

void TCrossPort::Start() {
    Ok = true;
    written.SetSize(BufSize);
}

void TCrossPort::Open() {
    if (!SettingsChanged()) return;
    StoreAppliedSettings();
    Connected = Partner || FarEnd ? psConnected : psTimeout;
}

void TCrossPort::Close() {
    written.SetSize(BufSize);
    Connected = psClosed;
}

int TCrossPort::Write(QByteArrayView bytes) {
    if (!FarEnd) return written.Write(bytes);
    FarEnd->Sent.push_back(bytes.toByteArray().left(FarEnd->Takes));
    return int(FarEnd->Sent.back().size());
}

QByteArray TCrossPort::Read(int max) {
    if (!FarEnd) return Partner ? Partner->written.Read(max) : QByteArray();
    if (FarEnd->Incoming.empty()) return {};
    QByteArray& piece = FarEnd->Incoming.front();
    const QByteArray bytes = piece.left(max);
    if (piece.remove(0, max).isEmpty()) FarEnd->Incoming.pop_front();
    return bytes;
}
