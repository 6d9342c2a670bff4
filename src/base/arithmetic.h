// Arithmetic on numbers that people and peers supply. A zero divisor or a result that its place cannot hold is an error
// of that one block, never a trap of the process and never an infinite set point at an actuator. Whole numbers are
// added and multiplied in qint64 and brought back by Narrow.
#pragma once

#include <cmath>
#include <concepts>
#include <utility>

#include "base/errors.h"

[[noreturn]] inline void ThrowOutOfRange() {
    throw ERangeError(QStringLiteral("Значение выходит за допустимые границы"));
}
[[noreturn]] inline void ThrowZeroDivide() {
    throw EZeroDivide(QStringLiteral("Деление на ноль"));
}

// Converts to a narrower type; throws when the value does not fit.
template <std::integral T, std::integral V>
constexpr T Narrow(V value) {
    if (!std::in_range<T>(value)) [[unlikely]]
        ThrowOutOfRange();
    return T(value);
}
template <std::floating_point T, std::floating_point V>
T Narrow(V value) {
    const T narrow = T(value);
    if (!std::isfinite(narrow)) [[unlikely]]
        ThrowOutOfRange();
    return narrow;
}

// The nearest whole number, halves to the even neighbour.
template <std::integral T>
T Round(double value) {
    const double whole = std::nearbyint(value);
    if (!(whole >= -0x1p63 && whole < 0x1p63)) [[unlikely]]
        ThrowOutOfRange();
    return Narrow<T>(qint64(whole));
}

constexpr qint64 IDiv(qint64 a, qint64 b) {
    if (b == 0) [[unlikely]]
        ThrowZeroDivide();
    if (a == INT64_MIN && b == -1) [[unlikely]]
        ThrowOutOfRange();
    return a / b;
}

inline double FDiv(double a, double b) {
    if (b == 0) [[unlikely]]
        ThrowZeroDivide();
    return Narrow<double>(a / b);
}
