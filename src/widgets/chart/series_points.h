// The points of one curve, in the order of time. A value that is NaN or infinite is a gap in the line. The least and
// the greatest of every 32 values are kept beside them, so that a column of pixels costs little however many it holds.
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "base/datetime.h"

struct TValueSpan {
    double Min = std::numeric_limits<double>::infinity(), Max = -Min;

    bool Empty() const { return Min > Max; }
    void Take(double v) {
        if (std::isfinite(v)) Take({v, v});
    }
    void Take(const TValueSpan& other) { Min = std::min(Min, other.Min), Max = std::max(Max, other.Max); }
    bool operator==(const TValueSpan&) const = default;
};

constexpr double SeriesGap = std::numeric_limits<double>::quiet_NaN();

class TSeriesPoints {
public:
    // Times are searched by halving and so must never fall: an earlier one is entered at the time already reached.
    void Append(TDateTime time, double value);
    void DropFirst(size_t count);

    size_t Count() const { return times.size() - first; }
    TDateTime Time(size_t i) const { return times[first + i]; }
    double Value(size_t i) const { return values[first + i]; }
    TDateTime LastTime() const { return times.back(); }
    double LastValue() const { return values.back(); }

    size_t FirstFrom(TDateTime time, size_t after = 0) const;  // the first point at that time or later, else Count()
    TValueSpan Span(size_t begin, size_t end) const;           // of these points, without gaps
    // The line's height at a time between the points next - 1 and next; a gap where either is one or is missing.
    double Between(size_t next, TDateTime time) const;

private:
    static constexpr size_t blockSize = 32;

    std::vector<TDateTime> times;
    std::vector<double> values;
    std::vector<TValueSpan> blocks;
    size_t first = 0;  // points before it are dropped, and wait until they are worth a move
};
