#include "ports/modbus_port.h"

namespace {

quint16 ModBusCrc(QByteArrayView bytes) {
    quint16 crc = 0xFFFF;
    for (const char byte : bytes) {
        crc ^= quint8(byte);
        for (int bit = 0; bit < 8; ++bit) crc = quint16(crc & 1 ? crc >> 1 ^ 0xA001 : crc >> 1);
    }
    return crc;
}

}  // namespace

QByteArray WithModBusCrc(QByteArrayView data) {
    TByteWriter frame;
    frame.Bytes(data);
    frame.U16(ModBusCrc(data));
    return frame.Release();
}

// Bytes that are followed by their own CRC give 0.
bool IsModBusFrame(QByteArrayView frame) {
    return frame.size() >= MinModBusFrame && ModBusCrc(frame) == 0;
}

TTypeDesc TModBusPort::Describe() {
    return {{fkPort, 9},
            fbNoFlags,
            {F<&TModBusPort::Al_CrcErr>(u"Al_CrcErr"_s, u"Был принят ответ с ошибкой CRC"_s, dtAlarm)}};
}

void TModBusPort::Start() {
    Al_CrcErr = false;
    frame.clear();
}

void TModBusPort::Serve() {
    TRefPort::Serve();
    const int room = MaxModBusData + ModBusCrcSize - int(frame.size());
    if (!Lower || Connected != psConnected || room == 0) return;
    const QByteArray bytes = Lower->Read(room);
    if (bytes.isEmpty()) return;
    frame += bytes;
    silence.Start();
}

QByteArray TModBusPort::Read(int max) {
    if (!Lower || frame.size() < MinModBusFrame || silence.Elapsed() < ModBusSilence) return {};
    const QByteArray whole = std::exchange(frame, {});
    Al_CrcErr = !IsModBusFrame(whole);
    return Al_CrcErr ? QByteArray() : whole.chopped(ModBusCrcSize).left(max);
}

int TModBusPort::Write(QByteArrayView bytes) {
    Al_CrcErr = false;
    frame.clear();
    Assert(!bytes.isEmpty() && bytes.size() <= MaxModBusData, u"Длина посылки ModBus должна быть от 1 до 520"_s);
    if (!Lower) return 0;
    Lower->DiscardInput();
    return std::max(Lower->Write(WithModBusCrc(bytes)) - ModBusCrcSize, 0);
}
