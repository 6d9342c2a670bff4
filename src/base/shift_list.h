// The work shifts of a production day, and the one that is being looked at. A list is a value: a window that steps from
// shift to shift steps its own copy, never the project's.
#pragma once

#include <vector>

#include "base/datetime.h"

// Times of day as fractions of a day. A shift that does not begin before its end runs over midnight.
struct TShift {
    double Begin = 0, End = 0;
};

class TShiftList {
public:
    void Add(const TShift& shift);
    int Count() const { return int(shifts.size()); }
    const TShift& GetShift(int i) const { return shifts.at(size_t(i)); }

    // Of a moment only its time of day counts. Both ends belong to a shift, so on a boundary the first one is found.
    static bool InShift(const TShift& shift, TDateTime t);
    const TShift* FindShift(TDateTime t) const;
    int IndexOfTime(TDateTime t) const;         // here a boundary belongs to no shift; -1 when none holds t
    int NearestShift(TDateTime t) const;        // by the nearest begin or end on the same day
    int PreviousShiftIndex(TDateTime t) const;  // the shift before the one of t; between shifts, the last that ended

    // Whether any shift has ended and any has begun after one moment and until another.
    struct TChange {
        bool Ends = false, Begins = false;
    };
    TChange ChangeBetween(TDateTime after, TDateTime until) const;

    int Current() const { return current; }  // -1 when there is none
    void UpdateCurrent();                    // to the shift of now, or the nearest
    void UpdateCurrent(TDateTime moment);
    TDateRange CurrentInterval() const;
    void NextShift();
    void PrevShift();

private:
    std::vector<TShift> shifts;
    int current = 0;
    TDateTime today = 0;  // the day on which the current shift begins
};
