#pragma once

#include "blocks/analog/channel.h"

// Stands in for a sensor: makes a noisy value around a true one and writes its code to an analog channel.
class TSimAP final : public TFBType<TSimAP, TFB> {
public:
    float XT = 0, Out = 0, XBmin = 0, XBmax = 100, XBL = 0, XBH = 100, E = 0, Dev = 0;
    quint16 wOut = 0, ADMin = 0, ADMax = 65535, Tinq = 10;
    QString EU, FltFmt = u"####0.00"_s;
    TChannel AIACP;

    static TTypeDesc Describe();
    QString ValueName(int n, const TFieldValue& value) const override;
    QString CheckConfig() override;
    void Serve() override;

private:
    void MakeValue();

    TTickTimer timer;
    float perCode = 1;  // single precision decides which way halves of a code go
};
