#include "blocks/dosers/concentrator_frames.h"

#include <charconv>

#include "base/bytes.h"

namespace {

constexpr char loadFrameCode = 8;

// A zero byte ends the number early.
std::optional<quint32> HexField(QByteArrayView field) {
    const char* end = std::find(field.begin(), field.end(), '\0');
    quint32 value = 0;
    const auto [last, error] = std::from_chars(field.begin(), end, value, 16);
    return error == std::errc() && last == end ? std::optional(value) : std::nullopt;
}

}  // namespace

std::optional<qint32> ShareWord(int feeder, double percent) {
    const std::optional<quint16> hundredths = RoundToWord(percent * 100);
    if (!hundredths || !PercentDigits(*hundredths / 100)) return {};
    return feeder << 24 | *hundredths << 8 | dcNewShares;
}

std::optional<qint32> SetPointWord(double load) {
    const std::optional<quint16> value = RoundToWord(load);
    return value ? std::optional(*value << 8 | dcSetPoint) : std::nullopt;
}

std::optional<QByteArray> DoserCommandFrame(int block, qint32 word) {
    const quint8 code = quint8(word);
    const int value = quint16(word >> 8) / 100;  // the concentrator takes whole per cent and whole hundreds
    const auto bytes = [](auto... byte) { return (QByteArray() + ... + char(byte)); };
    if (code == dcNewShares) {
        const std::optional<QByteArray> digits = PercentDigits(value);
        if (!digits) return {};
        return bytes(code, block, word >> 24) + *digits;
    }
    if (code == loadFrameCode || code == dcSetPoint)
        return bytes(loadFrameCode, block, value >> 8, value >> 4 & 0xF, value & 0xF);
    if (code > loadFrameCode) return {};
    return bytes(code, block);
}

bool IsFrameWithoutData(QByteArrayView frame) {
    constexpr int firstMassDigit = 3;
    return frame[firstMassDigit] == 'X';
}

bool NamesFeeder(QByteArrayView frame) {
    return frame[0] >= 1 && frame[0] <= MaxDoserBlocks && frame[1] >= 1 && frame[1] <= MaxFeeders;
}

std::optional<TStateFrame> ParseStateFrame(QByteArrayView frame) {
    TByteReader in(frame);
    const quint8 block = in.U8(), feeder = in.U8(), status = in.U8();
    const auto mass = HexField(in.Take(8)), share = HexField(in.Take(4)), load = HexField(in.Take(4));
    if (!NamesFeeder(frame) || !mass || !share || !load) return {};
    return TStateFrame{block, feeder, {status, qint32(*mass), PercentOfSteps(*share), PercentOfSteps(*load)}};
}
