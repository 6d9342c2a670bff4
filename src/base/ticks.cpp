#include "base/ticks.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <ctime>
#include <limits>
#include <mutex>

#include "base/pattern.h"

quint32 SystemTick() {
    timespec t;
    clock_gettime(CLOCK_MONOTONIC, &t);
    // Whole numbers throughout: nanoseconds to hundredths of a second, halves to the even neighbour.
    const quint64 ns = quint64(t.tv_sec) * 1'000'000'000 + quint64(t.tv_nsec), ticks = ns / 10'000'000,
                  rest = ns % 10'000'000;
    return quint32(ticks + (rest > 5'000'000 || (rest == 5'000'000 && (ticks & 1)))) & TickMask;
}

TTickSource TickSource = SystemTick;

namespace {

// What the clock of the plant ran on before it was scaled, and where both stood when the factor was set.
TTickSource realSource = nullptr;
quint32 realStart = 0, scaledStart = 0;
double scale = 1;

quint32 ScaledTick() {
    const quint32 passed = (realSource() - realStart) & TickMask;
    return (scaledStart + quint32(std::llrint(passed * scale))) & TickMask;
}

std::mutex nowLock;
TDateTime nowStart = 0;
quint32 nowStartTick = 0;
TTickSource nowSource = nullptr;  // another source counts from elsewhere

}  // namespace

void SetTimeScale(float factor) {
    if (!(factor > 0)) {
        if (realSource) TickSource = std::exchange(realSource, nullptr);
        return;
    }
    scaledStart = TickSource();
    if (!realSource) realSource = std::exchange(TickSource, ScaledTick);
    realStart = realSource();
    scale = factor;
}

TDateTime CachedNow() {
    constexpr quint32 minute = 6000;
    constexpr double day = 8'640'000;
    const std::scoped_lock lock(nowLock);
    const quint32 tick = TickSource(), passed = (tick - nowStartTick) & TickMask;
    if (nowSource == TickSource && (passed < minute || TickSource != SystemTick)) {
        const TDateTime now = nowStart + passed / day;
        if (passed > TickMask / 2) nowStart = now, nowStartTick = tick;  // a year is longer than the ticks count
        return now;
    }
    nowSource = TickSource;
    nowStartTick = tick;
    return nowStart = Now();
}

QString CachedNowText() {
    return FormatDateTime(u"dd.mm.yyyy hh:nn:ss", CachedNow());
}

void SetCachedNow(TDateTime now) {
    const std::scoped_lock lock(nowLock);
    nowStart = now;
    nowSource = TickSource;
    nowStartTick = TickSource();
}

void TSecondPulse::Reset() {
    Flag = true;
    secondStart = TickSource() - 100;
}

void TSecondPulse::NextCycle() {
    const quint32 seconds = ((TickSource() - secondStart) & TickMask) / 100;
    Flag = seconds > 0;
    secondStart += seconds * 100;
}

qint64 GetHiResCounter() {
    return std::chrono::steady_clock::now().time_since_epoch() / std::chrono::nanoseconds(1);
}

qint32 HiResElapsedMs(qint64 since) {
    using TLimits = std::numeric_limits<qint32>;
    return qint32(std::clamp<qint64>((GetHiResCounter() - since) / 1'000'000, TLimits::min(), TLimits::max()));
}

void TTickTimer::Adjust(qint32 ticks) {
    if (word == 0 || word == RunningBit)
        word = (word + quint32(ticks)) & TickMask;
    else
        word = ((word & TickMask) + quint32(ticks)) | RunningBit;
}
