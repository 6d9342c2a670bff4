// A motor's starter: a contactor that the output holds, one that holds itself between two buttons, or one that each
// push turns over.
#pragma once

#include <optional>

#include "blocks/drives/discrete_output.h"
#include "plant/cycle.h"

struct TStarter {
    quint8 OutTyp = otSolenoid;
    bool On = false;
    quint32 Tripped = 0;  // its protection holds it off until then

    void Work(bool out0, bool out1, bool power) {
        const bool was = On, push = !std::exchange(pushed, out0) && out0;
        switch (OutTyp) {
            case otReversing:
            case otTwoPulses: On = !out0 && (On || out1); break;
            case otSlowOutput:
            case otOnePulse: On = On != push; break;
            case otBernard: On = out0 && (On || out1); break;  // out0 holds it against its spring
            default: On = out0;
        }
        On = On && power && TSteppedClock::Tick >= Tripped;
        if (On != was) turnedAt = TSteppedClock::Tick;
    }
    bool AtSpeed() const { return On == (!turnedAt || TSteppedClock::Tick - *turnedAt > 30); }

private:
    bool pushed = false;
    std::optional<quint32> turnedAt;  // by nobody yet
};
