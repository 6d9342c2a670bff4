#include "base/ticks.h"

#include <ctime>

quint32 SystemTick() {
    timespec t;
    clock_gettime(CLOCK_MONOTONIC, &t);
    // Whole numbers throughout: nanoseconds to hundredths of a second, halves to the even neighbour.
    const quint64 ns = quint64(t.tv_sec) * 1'000'000'000 + quint64(t.tv_nsec), ticks = ns / 10'000'000,
                  rest = ns % 10'000'000;
    return quint32(ticks + (rest > 5'000'000 || (rest == 5'000'000 && (ticks & 1)))) & TickMask;
}

TTickSource TickSource = SystemTick;

void TTickTimer::Adjust(qint32 ticks) {
    if (word == 0 || word == RunningBit)
        word = (word + quint32(ticks)) & TickMask;
    else
        word = ((word & TickMask) + quint32(ticks)) | RunningBit;
}
