// A pattern for a value on screen ("0.00", "##0.0#"), which an engineer types: one that gives anything but a number is
// refused, since elements read shown values back.
#pragma once

#include "base/pattern.h"
#include "frames/kernel/types.h"
#include "widgets/screen_locale.h"

struct TFloatFormat : QString {
    using QString::QString, QString::operator=;
    TFloatFormat(const QString& pattern = {}) : QString(pattern) {}

    QString operator()(double v) const;
    // Gives the text of the probe. Throws the element's own message, a pattern with a place for the format.
    QString Check(double probe, QStringView message) const;
};
