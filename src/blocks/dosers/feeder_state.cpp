#include "blocks/dosers/feeder_state.h"

#include <cmath>

namespace {

constexpr double stepsInPercent = 200;

}  // namespace

std::optional<QByteArray> PercentDigits(double percent) {
    const std::optional<quint16> steps = RoundToWord(percent * stepsInPercent);
    return steps ? std::optional(WordToHex4(*steps)) : std::nullopt;
}

float PercentOfSteps(quint32 steps) {
    return float(steps / stepsInPercent);
}

std::optional<quint16> RoundToWord(double value) {
    const double whole = std::nearbyint(value);
    return whole >= 0 && whole <= 0xFFFF ? std::optional(quint16(whole)) : std::nullopt;
}

QByteArray WordToHex4(quint16 word) {
    return QByteArray::number(word, 16).rightJustified(4, '0');
}
