// ModBus RTU frames over another port: a write appends the CRC, a read gives a whole frame once the line is silent.
#pragma once

#include "ports/port.h"

constexpr int MaxModBusData = 520, ModBusCrcSize = 2, MinModBusFrame = 3;
constexpr quint32 ModBusSilence = 2;  // ticks that end a frame

QByteArray WithModBusCrc(QByteArrayView data);
bool IsModBusFrame(QByteArrayView frame);  // at least one byte of data, and the right CRC behind it

class TModBusPort final : public TFBType<TModBusPort, TRefPort> {
public:
    TBool Al_CrcErr;

    static TTypeDesc Describe();
    void Start() override;
    void Serve() override;
    int Write(QByteArrayView bytes) override;
    QByteArray Read(int max) override;

private:
    QByteArray frame;
    TTickTimer silence;
};
