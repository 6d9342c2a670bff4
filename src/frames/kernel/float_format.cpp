#include "frames/kernel/float_format.h"

#include "base/format.h"

void TFloatFormat::Check(double probe, QStringView message) const {
    if (!ParseFloat((*this)(probe), ScreenLocale)) throw EValue(Format(message, QString(*this)));
}
