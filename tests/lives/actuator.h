// An actuator between two contactors, and where somebody has ordered it to be: what drives it further away is no
// order's doing. For the judge it "runs" while it is away from the set point that is shown.
#pragma once

#include <algorithm>
#include <cstdlib>

#include "plant/cycle.h"

struct TActuator {
    static constexpr int Travel = 1000, Nearby = Travel * 8 / 100;  // ticks
    int Position = 0, Target = 0, Way = 0;
    quint32 Stuck = 0;  // until then

    void Work(bool less, bool more, bool power) {
        Way = more - less;
        if (power && TSteppedClock::Tick >= Stuck) Position = std::clamp(Position + Way, 0, Travel);
    }
    bool Away(float percent) const { return std::abs(percent * Travel / 100 - Position) > Nearby; }
    bool DrivenAway() const { return (Position - Target) * Way > Nearby; }
    quint16 Code(int closed, int open) const { return quint16(closed + (open - closed) * Position / Travel); }
};
