#include "frames/kernel/float_format.h"

#include <cmath>

#include "base/format.h"
#include "frames/kernel/control.h"

// The plant's numbers have 32 bits, which are good for seven digits: more would show 13.2 as 13.1999998092651. Whole
// numbers too long for that keep all of theirs.
QString TFloatFormat::operator()(double v) const {
    constexpr int digitsOfSingle = 7;
    if (std::isnan(v)) return NoValueText;
    const bool isShort = isEmpty() && std::abs(v) < 1e7;
    return isShort ? FormatGeneral(v, digitsOfSingle, ScreenLocale) : FormatFloat(*this, v, ScreenLocale);
}

QString TFloatFormat::Check(double probe, QStringView message) const {
    const QString text = (*this)(std::isnan(probe) ? 0 : probe);
    if (!ParseFloat(text, ScreenLocale)) throw EValue(Format(message, QString(*this)));
    return text;
}
