#include "widgets/chart/series_points.h"

void TSeriesPoints::Append(TDateTime time, double value) {
    if (Count() > 0 && !(time >= LastTime())) time = LastTime();
    if (values.size() % blockSize == 0) blocks.emplace_back();
    blocks.back().Take(value);
    times.push_back(time);
    values.push_back(value);
}

void TSeriesPoints::DropFirst(size_t count) {
    first += std::min(count, Count());
    if (first < Count()) return;
    const auto wholeBlocks = ptrdiff_t(first / blockSize), points = wholeBlocks * ptrdiff_t(blockSize);
    blocks.erase(blocks.begin(), blocks.begin() + wholeBlocks);
    times.erase(times.begin(), times.begin() + points);
    values.erase(values.begin(), values.begin() + points);
    first %= blockSize;
}

// Drawing asks for one column after the other, so the answer is near: the steps double until they have passed it.
size_t TSeriesPoints::FirstFrom(TDateTime time, size_t after) const {
    size_t low = first + after, step = blockSize;
    for (; low + step < times.size() && times[low + step] < time; step *= 2) low += step;
    const TDateTime* all = times.data();
    return size_t(std::lower_bound(all + low, all + std::min(low + step, times.size()), time) - all) - first;
}

TValueSpan TSeriesPoints::Span(size_t begin, size_t end) const {
    TValueSpan span;
    size_t i = first + begin;
    end += first;
    for (; i < end && i % blockSize != 0; ++i) span.Take(values[i]);
    for (; i + blockSize <= end; i += blockSize) span.Take(blocks[i / blockSize]);
    for (; i < end; ++i) span.Take(values[i]);
    return span;
}

double TSeriesPoints::Between(size_t next, TDateTime time) const {
    if (next == 0 || next >= Count()) return SeriesGap;
    const double from = Value(next - 1), to = Value(next);
    if (!std::isfinite(from) || !std::isfinite(to)) return SeriesGap;
    if (from == to) return from;
    return from + (to - from) * (time - Time(next - 1)) / (Time(next) - Time(next - 1));
}
