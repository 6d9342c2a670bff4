#include "base/shift_list.h"

#include <cmath>

#include "base/ticks.h"

namespace {

constexpr int msecPerDay = 86'400'000;

// Times of day compare in whole milliseconds: a moment of the calendar carries too few bits for more.
int TimeOfDay(double t) {
    return int(std::llrint((t - std::floor(t)) * msecPerDay) % msecPerDay);
}

struct TBounds {
    int Begin, End;
    explicit TBounds(const TShift& s) : Begin(TimeOfDay(s.Begin)), End(TimeOfDay(s.End)) {}
    bool OverMidnight() const { return Begin >= End; }
};

}  // namespace

// People write the midnight at which a day ends as 24:00.
void TShiftList::Add(const TShift& shift) {
    shifts.push_back({shift.Begin - std::floor(shift.Begin), shift.End - std::floor(shift.End)});
}

bool TShiftList::InShift(const TShift& shift, TDateTime t) {
    const TBounds s(shift);
    const int a = TimeOfDay(t);
    return s.OverMidnight() ? a >= s.Begin || a <= s.End : a >= s.Begin && a <= s.End;
}

const TShift* TShiftList::FindShift(TDateTime t) const {
    for (const TShift& s : shifts)
        if (InShift(s, t)) return &s;
    return nullptr;
}

int TShiftList::IndexOfTime(TDateTime t) const {
    const int a = TimeOfDay(t);
    for (int i = 0; i < Count(); ++i) {
        const TBounds s(GetShift(i));
        if (a != s.Begin && a != s.End && InShift(GetShift(i), t)) return i;
    }
    return -1;
}

int TShiftList::NearestShift(TDateTime t) const {
    int best = msecPerDay, nearest = -1;
    for (int i = 0; i < Count(); ++i) {
        const TBounds s(GetShift(i));
        for (const int edge : {s.Begin, s.End})
            if (const int distance = std::abs(TimeOfDay(t) - edge); distance < best) best = distance, nearest = i;
    }
    return nearest;
}

int TShiftList::PreviousShiftIndex(TDateTime t) const {
    int latest = -1, passed = msecPerDay;
    for (int i = 0; i < Count(); ++i) {
        if (InShift(GetShift(i), t)) return i > 0 ? i - 1 : Count() - 1;
        const int since = (TimeOfDay(t) - TBounds(GetShift(i)).End + msecPerDay) % msecPerDay;
        if (since < passed) passed = since, latest = i;
    }
    return latest;
}

TShiftList::TChange TShiftList::ChangeBetween(TDateTime after, TDateTime until) const {
    const auto passed = [&](int edge) {
        const auto days = [edge](TDateTime t) { return (std::llrint(t * msecPerDay) - edge) / msecPerDay; };
        return days(after) < days(until);
    };
    TChange change;
    for (const TShift& shift : shifts) {
        const TBounds s(shift);
        change.Ends |= passed(s.End);
        change.Begins |= passed(s.Begin);
    }
    return change;
}

void TShiftList::UpdateCurrent() {
    UpdateCurrent(CachedNow());
}

// After midnight the shift of the night still belongs to the day on which it began.
void TShiftList::UpdateCurrent(TDateTime moment) {
    current = IndexOfTime(moment);
    if (current < 0) current = NearestShift(moment);
    today = std::floor(moment);
    if (current < 0) return;
    const TBounds s(GetShift(current));
    if (s.OverMidnight() && TimeOfDay(moment) < s.Begin) today -= 1;
}

TDateRange TShiftList::CurrentInterval() const {
    const TShift& s = GetShift(current);
    return {today + s.Begin, today + s.End + (TBounds(s).OverMidnight() ? 1 : 0)};
}

void TShiftList::NextShift() {
    if (shifts.empty()) return;
    const int left = std::exchange(current, (current + 1) % Count());
    if (GetShift(current).Begin <= GetShift(left).Begin) today += 1;
}

void TShiftList::PrevShift() {
    if (shifts.empty()) return;
    const int left = std::exchange(current, (current + Count() - 1) % Count());
    if (GetShift(current).Begin >= GetShift(left).Begin) today -= 1;
}
