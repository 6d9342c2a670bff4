// Texts of messages are patterns with places for values, "%s: %d из %d", kept as the system's own wording.
#pragma once

#include <array>
#include <concepts>
#include <span>
#include <variant>

#include <QString>

class TFormatArg {
public:
    TFormatArg() = default;  // a value that no place takes
    template <std::integral T>
    TFormatArg(T v) : value(qint64(v)) {}
    TFormatArg(double v) : value(v) {}
    TFormatArg(const QString& v) : value(v) {}
    TFormatArg(QStringView v) : value(v.toString()) {}
    TFormatArg(const char16_t* v) : value(QString::fromUtf16(v)) {}
    TFormatArg(const void* v) : value(qint64(quintptr(v))) {}

private:
    friend QString FormatArgs(QStringView, std::span<const TFormatArg>);
    std::variant<std::monostate, qint64, double, QString> value;
};

// %[index:][-][width][.precision] and one of d u x s f g e n m p; "%%" is a percent sign. The decimal sign is ".". A
// place without a value, or with one of another kind, throws.
QString FormatArgs(QStringView pattern, std::span<const TFormatArg> args);

template <class... T>
QString Format(QStringView pattern, const T&... args) {
    return FormatArgs(pattern, std::array<TFormatArg, sizeof...(T)>{TFormatArg(args)...});
}
