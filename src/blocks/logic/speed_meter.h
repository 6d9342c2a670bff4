#pragma once

#include "ports/port.h"

// Tests a line whose far end sends back what it gets: how many letters come back in a given time.
class TSpeedMeter final : public TFBType<TSpeedMeter, TFB> {
public:
    quint16 ObsPeriod = 0;
    qint32 Speed = 0, Errors = 0, SpeedRes = 0;
    TFBPort* Port = nullptr;

    static TTypeDesc Describe();
    void Serve() override;

private:
    TTickTimer observed;
    bool waiting = false;
    char sent = 0;
};
