// The clock of the plant: ticks of 1/100 s in 31 bits, from one source that tests and the bench tool replace to step
// time by hand. A difference of ticks is always masked, so the wrap after 248 days goes unnoticed.
#pragma once

#include <QtGlobal>

constexpr quint32 TickMask = 0x7FFFFFFF;

using TTickSource = quint32 (*)();
extern TTickSource TickSource;
quint32 SystemTick();  // the machine's monotonic clock, what TickSource is at start

// Measures an interval. One word holds both the value and the running flag, since timers stand in stored records.
class TTickTimer {
public:
    void Start() { word = TickSource() | RunningBit; }
    void StartAt(qint32 elapsed) { word = (TickSource() - quint32(elapsed)) | RunningBit; }
    void Stop() {
        if (Running()) word = Elapsed();
    }
    void Reset() { word = 0; }
    void SetElapsed(qint32 ticks) { word = quint32(ticks) & TickMask; }
    void Adjust(qint32 ticks);  // a running timer's elapsed time drops by ticks
    quint32 Elapsed() const { return Running() ? (TickSource() - word) & TickMask : word; }
    bool Running() const { return word & RunningBit; }
    bool IsZero() const { return word == 0; }

private:
    static constexpr quint32 RunningBit = 0x80000000;
    quint32 word = 0;
};
