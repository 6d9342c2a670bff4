// Texts of messages are patterns with places for values, "%s: %d из %d", kept as the system's own wording.
#pragma once

#include <concepts>
#include <initializer_list>
#include <variant>

#include <QString>

class TFormatArg {
public:
    template <std::integral T>
    TFormatArg(T v) : value(qint64(v)) {}
    TFormatArg(double v) : value(v) {}
    TFormatArg(const QString& v) : value(v) {}
    TFormatArg(QStringView v) : value(v.toString()) {}
    TFormatArg(const char16_t* v) : value(QString::fromUtf16(v)) {}
    TFormatArg(const void* v) : value(qint64(quintptr(v))) {}

private:
    friend QString FormatArgs(QStringView, std::initializer_list<TFormatArg>);
    std::variant<qint64, double, QString> value;
};

// %[index:][-][width][.precision] and one of d u x s f g e n p; "%%" is a percent sign. The decimal sign is ".". A
// place without a value, or with one of another kind, throws: a pattern comes from the program, never from outside.
QString FormatArgs(QStringView pattern, std::initializer_list<TFormatArg> args);

template <class... T>
QString Format(QStringView pattern, const T&... args) {
    return FormatArgs(pattern, {TFormatArg(args)...});
}
