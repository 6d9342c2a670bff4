// The clock of the plant: ticks of 1/100 s in 31 bits, from one source that tests and the bench tool replace to step
// time by hand. A difference of ticks is always masked, so the wrap after 248 days goes unnoticed.
#pragma once

#include "base/datetime.h"

constexpr quint32 TickMask = 0x7FFFFFFF;

using TTickSource = quint32 (*)();
extern TTickSource TickSource;
quint32 SystemTick();  // the machine's monotonic clock, what TickSource is at start

// Lets the clock run so many times as fast as the machine's; 0 or less returns to real time. Main thread only.
void SetTimeScale(float factor);

// The date and time of the plant. Ticks carry it on, so a stepped or scaled clock takes it along; in real time it is
// set by the machine's clock again each minute.
TDateTime CachedNow();
QString CachedNowText();  // "dd.mm.yyyy hh:nn:ss"
void SetCachedNow(TDateTime now);

// Tells in which cycles a new second begins. Where nobody drives a cycle, the flag stays True.
class TSecondPulse {
public:
    bool Flag = true;
    void Reset();      // the next cycle begins a second
    void NextCycle();  // called before each cycle

private:
    quint32 secondStart = 0;
};

// For durations finer than ticks.
qint64 GetHiResCounter();
qint32 HiResElapsedMs(qint64 since);  // whole milliseconds, at most what 32 bits hold

// Measures an interval. One word holds both the value and the running flag, since timers stand in stored records.
class TTickTimer {
public:
    void Start() { word = TickSource() | RunningBit; }
    void StartAt(qint32 elapsed) { word = (TickSource() - quint32(elapsed)) | RunningBit; }
    void Stop() {
        if (Running()) word = Elapsed();
    }
    void Reset() { word = 0; }
    void Adjust(qint32 ticks);  // a running timer's elapsed time drops by ticks
    quint32 Elapsed() const { return Running() ? (TickSource() - word) & TickMask : word; }
    bool Running() const { return word & RunningBit; }
    bool IsZero() const { return word == 0; }

private:
    static constexpr quint32 RunningBit = 0x80000000;
    quint32 word = 0;
};
