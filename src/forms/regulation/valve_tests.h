// Swings the set point of a regulating valve between two positions, so that the valve measures itself: its time of
// travel and its ends on full strokes, overrun and backlash on short ones. Whoever calls holds the project's lock.
#pragma once

#include "blocks/regulation/regulating_valve.h"

struct TValveStroke {
    int Low = 0, High = 100;  // percent
    bool IsFull() const { return Low == 0; }
};

class TValveTest {
public:
    using TSetPointWriter = std::function<void(float percent)>;
    TValveTest(TIVC& valve, TSetPointWriter write);

    double Pause;  // seconds of rest after each move

    bool IsRunning() const { return running.has_value(); }
    bool CanStart(TValveStroke stroke) const;
    void Start(TValveStroke stroke);
    void Stop() { running.reset(); }
    void Update();  // ten times a second; the test ends when the valve no longer takes it, or a write throws

private:
    bool ValveTakes(TValveStroke stroke) const;

    TIVC& valve;
    const TSetPointWriter write;
    std::optional<TValveStroke> running;
    TTickTimer timer;
    double wait = 0;  // ticks from the last set point to the next
};
