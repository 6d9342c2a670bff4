#include "forms/core/codec.h"

#include <QApplication>
#include <QLineEdit>
#include <QValidator>

#include "base/format.h"
#include "base/pattern.h"
#include "widgets/screen_locale.h"

namespace {

constexpr int floatDigits = 7;

class TKeyValidator final : public QValidator {
public:
    TKeyValidator(TKeyFilter filter, QObject* parent) : QValidator(parent), filter(filter) {}

    State validate(QString& text, int&) const override {
        static constexpr QStringView allowed[] = {u"", u"0123456789,-.Ee", u"0123456789-", u"0123456789",
                                                  u"#()+,-.0;E"};
        for (QChar& c : text) {
            if (!allowed[filter].contains(c)) return Invalid;
            if (filter == kfFloat && (c == u'.' || c == u',')) c = ScreenLocale.Decimal;
        }
        return Acceptable;
    }

private:
    const TKeyFilter filter;
};

[[noreturn]] void ThrowOutside(double number, double min, double max) {
    const auto text = [](double v) { return FormatGeneral(v, 15, ScreenLocale); };
    if (std::isinf(max)) throw ERangeError(Format(u"Значение %s меньше допустимого (%s)", text(number), text(min)));
    if (std::isinf(min)) throw ERangeError(Format(u"Значение %s больше допустимого (%s)", text(number), text(max)));
    throw ERangeError(Format(u"Значение %s вне допустимых границ (от %s до %s)", text(number), text(min), text(max)));
}

}  // namespace

void FilterKeys(QLineEdit& line, TKeyFilter filter) {
    if (filter == kfAny) return;
    line.setValidator(new TKeyValidator(filter, &line));
    QObject::connect(&line, &QLineEdit::inputRejected, &QApplication::beep);
}

double TypedNumber(const QString& text) {
    const std::optional<double> number = ParseFloat(text.trimmed().replace(u',', u'.'));
    if (!number || !std::isfinite(*number)) throw EConvertError(Format(u"«%s» не является числом", text));
    return *number;
}

TFieldValue FittedValue(double number, TStorage kind, bool isUnsigned) {
    if (kind != fdtFloat) number = std::nearbyint(number);
    isUnsigned = isUnsigned && kind == fdtLong;
    const auto limits = isUnsigned ? TFieldValue::TLimits{0, UINT32_MAX} : TFieldValue::Limits(kind);
    if (!limits.Hold(number)) ThrowOutside(number, limits.Min, limits.Max);
    return isUnsigned ? TFieldValue{kind, quint32(number)} : TFieldValue::Of(kind, number);
}

TCodec TCodec::Fixed(int decimals) {
    return Pattern(decimals > 0 ? u"0."_s + QString(std::min(decimals, 15), u'0') : u"0"_s);
}

TCodec TCodec::Pattern(const QString& pattern) {
    return {.Write = [pattern](double v) { return FormatFloat(pattern, v, ScreenLocale); }};
}

TCodec TCodec::Scaled(double factor, const QString& pattern) {
    return Mapped([factor](double v) { return v / factor; }, [factor](double v) { return v * factor; }, pattern);
}

TCodec TCodec::Mapped(TConversion toShown, TConversion toStored, const QString& pattern) {
    TCodec codec = Pattern(pattern);
    codec.ToShown = std::move(toShown);
    codec.ToStored = std::move(toStored);
    return codec;
}

TCodec TCodec::Named() {
    return {.ByName = true};
}

TCodec TCodec::Hex() {
    return {.Write = [](double v) { return Format(u"$%.4x", quint32(qint64(v))).toUpper(); }};
}

TCodec TCodec::Range(double min, double max) && {
    Min = min, Max = max;
    return std::move(*this);
}

TCodec TCodec::DigitsOnly() && {
    Filter = kfNoSign;
    return std::move(*this);
}

QString TCodec::ToText(const TFB& fb, int n, const TFieldValue& value) const {
    if (value.Kind == fdtUnknown || value.Kind == fdtStr) return value.Text;
    if (const QString name = ByName ? fb.ValueNameHooked(n, value) : QString(); !name.isEmpty()) return name;
    double number = Unsigned && value.Kind == fdtLong ? double(value.Raw) : value.Number();
    if (ToShown && !std::isfinite(number = ToShown(number))) return {};
    if (Write) return Write(number);
    if (value.Kind == fdtBool && ByName) return value.ToText();
    return FormatGeneral(number, value.Kind == fdtFloat ? floatDigits : 15, ScreenLocale);
}

TFieldValue TCodec::FromText(const QString& text, TStorage kind) const {
    if (kind == fdtStr) return TFieldValue::Of(text);
    const double number = TypedNumber(text);
    if (kind != fdtFloat && !ToStored && number != std::floor(number))
        throw EConvertError(Format(u"«%s» не является целым числом", text));
    if (number < Min || number > Max) ThrowOutside(number, Min, Max);
    if (!ToStored) return FittedValue(number, kind, Unsigned);
    try {
        return FittedValue(ToStored(number), kind, Unsigned);
    } catch (const ERangeError&) {
        // The limits of the stored number would mean nothing to whoever typed the other.
        throw ERangeError(Format(u"Значение %s не помещается в поле", text));
    }
}

TKeyFilter TCodec::Keys(TStorage kind) const {
    if (Filter) return *Filter;
    if (kind == fdtStr) return kfAny;
    return kind == fdtFloat || ToStored ? kfFloat : kfInt;
}
