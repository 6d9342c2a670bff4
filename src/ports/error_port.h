// A bad line on purpose: loses or damages one packet in so many on the way to and from another port.
#pragma once

#include <QRandomGenerator>

#include "ports/port.h"

class TErrPort final : public TFBType<TErrPort, TRefPort> {
public:
    quint16 SendLostPkt = 100, RecvLostPkt = 100, SendErrByte = 0, RecvErrByte = 0;  // 0: never
    QRandomGenerator Random{QRandomGenerator::global()->generate()};

    static TTypeDesc Describe();
    int Write(QByteArrayView bytes) override;
    QByteArray Read(int max) override;

private:
    using TRates = std::array<quint16, 4>;
    TRates Rates() const { return {SendLostPkt, RecvLostPkt, SendErrByte, RecvErrByte}; }
    bool SettingsChanged() const override;
    void StoreAppliedSettings() override;
    bool OneIn(int count) { return count != 0 && Random.bounded(count) == 0; }
    QByteArray Damaged(QByteArray bytes, int oneIn);

    TRates appliedRates{};
};
