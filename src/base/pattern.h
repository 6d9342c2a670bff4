// Texts of numbers and moments by pattern, "####0.00" or "dd.mm.yyyy hh:nn:ss": frames, lists and projects hold such
// patterns as data. Exact halves round away from zero in texts (2.5 with "0" is 3).
#pragma once

#include <optional>

#include "base/datetime.h"
#include "base/text.h"

// The signs and orders in which numbers and dates are written. A plain TLocale{} is what projects, frames and SQL use.
struct TLocale {
    QChar Decimal = u'.';
    QChar List = u',';
    QString DateFormat = u"dd.mm.yyyy"_s;

    static const TLocale& System();  // read once
};

// "0" stands for a digit that is always there, "#" for one that may be missing; "," groups thousands, "E+0" asks for an
// exponent, quoted text stands as it is. Up to three parts between ";": above zero, below zero, zero. An empty pattern
// gives FormatGeneral.
QString FormatFloat(QStringView pattern, double v, const TLocale& locale = {});

// Rounded to so many significant digits, then written with so many decimals: 123456.789 with 7 and 2 is 123456.80.
QString FormatFixed(double v, int digits, int decimals, const TLocale& locale = {});

// As short as so many significant digits allow; very large and very small numbers get an exponent, "1.5E20".
QString FormatGeneral(double v, int digits = 15, const TLocale& locale = {});

// d dd day, ddd dddd its name; m mm month, mmm mmmm its name; yy yyyy; h hh, n nn, s ss, z zzz; "m" right after "h"
// means minutes. ddddd the locale's date, t tt the time, c both; am/pm, a/p; "/" the locale's sign between parts of a
// date.
QString FormatDateTime(QStringView pattern, TDateTime t, const TLocale& locale = {});

std::optional<double> ParseFloat(QStringView text, const TLocale& locale = {});

// What a person typed as a moment: a date in the locale's order (without a year it is this one), a time, or both. What
// is left out spans a range: "14:05" is 14:05:00.000 to 14:05:59.999 of day 0, a date alone reaches to the next day.
std::optional<TDateRange> ParseDateRange(QStringView text, const TLocale& locale = {});
std::optional<TDateTime> ParseDateTime(QStringView text, const TLocale& locale = {});  // where the range begins
