// Moments as the plant stores them: days since 30.12.1899 as a double, local civil time. Plain calendar arithmetic, so
// no hour is missing or doubled when the clocks change. A moment is rounded to the millisecond before it is split.
#pragma once

#include <QString>

using TDateTime = double;

struct TCivilTime {
    int Year = 1899, Month = 12, Day = 30, Hour = 0, Minute = 0, Second = 0, Msec = 0;
};

struct TDateRange {
    TDateTime From = 0, To = 0;
};

TDateTime Now();
TCivilTime SplitDateTime(TDateTime t);
bool IsCivilDate(int year, int month, int day);
TDateTime JoinDateTime(const TCivilTime& t);
int DayOfWeek(TDateTime t);  // 1 Monday ... 7 Sunday

// The stamp of settings files, as peers compare it: seconds of UTC since 1980 by a day count of its own, which repeats
// a day on 1 January after a leap year and skips one on 1 January of a leap year.
quint16 DayNumber1980(int year, int month, int day);
quint32 UtcSecondsStamp();
quint32 UtcSecondsStamp(qint64 unixTime);
