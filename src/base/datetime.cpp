#include "base/datetime.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <ctime>

using namespace std::chrono;

namespace {

constexpr qint64 dayMsec = 86'400'000;
constexpr sys_days epoch = sys_days(year(1899) / 12 / 30);

// Peers and files may hold any number, but the calendar goes from the year 1 to 9999.
TDateTime Civil(TDateTime t) {
    return std::isnan(t) ? 0 : std::clamp(t, -693'593.0, 2'958'465.999'999);
}

}  // namespace

TDateTime Now() {
    const auto now = system_clock::now();
    const time_t seconds = system_clock::to_time_t(floor<std::chrono::seconds>(now));
    tm local;
    localtime_r(&seconds, &local);
    const int msec = int(duration_cast<milliseconds>(now - floor<std::chrono::seconds>(now)).count());
    return JoinDateTime({local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min,
                         std::min(local.tm_sec, 59), msec});
}

// Before the epoch the day counts down while its fraction still counts up: -1.25 is 29.12.1899 06:00.
TCivilTime SplitDateTime(TDateTime t) {
    t = Civil(t);
    const double whole = std::trunc(t);
    qint64 day = qint64(whole), ms = std::llrint(std::fabs(t - whole) * dayMsec);
    if (ms == dayMsec) ms = 0, day += 1;
    const year_month_day date(epoch + days(day));
    return {int(date.year()),    int(unsigned(date.month())), int(unsigned(date.day())),
            int(ms / 3'600'000), int(ms / 60'000 % 60),       int(ms / 1000 % 60),
            int(ms % 1000)};
}

bool IsCivilDate(int y, int m, int d) {
    return y > 0 && y < 10000 && m > 0 && d > 0 && (year(y) / m / d).ok();
}

TDateTime JoinDateTime(const TCivilTime& t) {
    const auto date = sys_days(year(t.Year) / t.Month / t.Day);
    const double whole = double((date - epoch).count());
    const double part = double(((t.Hour * 60 + t.Minute) * 60 + t.Second) * qint64(1000) + t.Msec) / dayMsec;
    return whole < 0 ? whole - part : whole + part;
}

int DayOfWeek(TDateTime t) {
    return int(weekday(epoch + days(qint64(std::floor(Civil(t))))).iso_encoding());
}

quint16 DayNumber1980(int y, int m, int d) {
    const int f = y - 1980, dayOfYear = int((sys_days(year(y) / m / d) - sys_days(year(y) / 1 / 1)).count()) + 1;
    return quint16(f * 365 + f / 4 - f / 100 + f / 400 + dayOfYear);
}

quint32 UtcSecondsStamp(qint64 unixTime) {
    const sys_seconds t{seconds(unixTime)};
    const sys_days day = floor<days>(t);
    const year_month_day date(day);
    const int number = DayNumber1980(int(date.year()), int(unsigned(date.month())), int(unsigned(date.day())));
    return quint32(number * qint64(86400) + (t - day).count()) & 0x7FFFFFFF;
}
quint32 UtcSecondsStamp() {
    return UtcSecondsStamp(system_clock::to_time_t(system_clock::now()));
}
