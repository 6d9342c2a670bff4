// How a field's value reads in a row of a form, and how a typed text becomes a value again. The plain codec writes the
// number as it is, with the decimal sign of the screen, and takes whatever the field can hold.
#pragma once

#include <functional>
#include <limits>
#include <optional>

#include "engine/fb.h"
#include "engine/field_value.h"

class QLineEdit;

// Which keys a line takes; the others beep. Both "." and "," give the decimal sign.
enum TKeyFilter : quint8 { kfAny, kfFloat, kfInt, kfNoSign, kfMask };
void FilterKeys(QLineEdit& line, TKeyFilter filter);
double TypedNumber(const QString& text);  // throws EConvertError

struct TCodec {
    using TConversion = std::function<double(double)>;

    static TCodec Fixed(int decimals);
    static TCodec Pattern(const QString& pattern);  // "####0.000": base/pattern.h
    // The field holds "factor" times what people read: hundredths of a second are Scaled(100, u"0.00").
    static TCodec Scaled(double factor, const QString& pattern);
    // Any other conversion, such as a percent of a range. Where it gives no finite number the row stays empty.
    static TCodec Mapped(TConversion toShown, TConversion toStored, const QString& pattern);
    static TCodec Named();  // by the block's own text for the value, if it has one
    static TCodec Hex();    // "$0FFF"; for showing only

    TCodec Range(double min, double max) &&;  // of the typed number
    TCodec NotNegative() && { return std::move(*this).Range(0, Max); }
    TCodec DigitsOnly() &&;

    QString ToText(const TFB& fb, int n, const TFieldValue& value) const;
    TFieldValue FromText(const QString& text, TStorage kind) const;  // what it throws is meant for people
    TKeyFilter Keys(TStorage kind) const;

    std::function<QString(double)> Write = {};
    TConversion ToShown = {}, ToStored = {};
    std::optional<TKeyFilter> Filter = {};  // nothing: by the kind of the field
    bool ByName = false;
    bool Unsigned = false;  // the 32 bits hold 0..4294967295
    double Min = -std::numeric_limits<double>::infinity(), Max = std::numeric_limits<double>::infinity();
};

// The number as a value of that kind, rounded for whole kinds; throws ERangeError with the limits when it does not fit.
TFieldValue FittedValue(double number, TStorage kind, bool isUnsigned = false);
