// What a doser's instrument reports of one feeder, and the numbers in which both of its protocols write shares.
#pragma once

#include <optional>

#include <QByteArray>

constexpr int MaxFeeders = 3;  // of one line

enum TFeederStatusBit : quint8 {
    fsFallsShort = 1 << 0,  // of the output asked of it
    fsBeltAstray = 1 << 1,
    fsInstrumentFault = 1 << 2,
    fsFeederRuns = 1 << 3,
    fsBeltRuns = 1 << 4,
    fsEmergencyStop = 1 << 5,
};

struct TFeederState {
    quint8 Status = 0;
    qint32 Mass = 0;  // the instrument's counter, in its own units
    float CompPercent = 0, LoadPercent = 0;
};

// A percentage travels as four hexadecimal digits that count steps of 0.005 %.
std::optional<QByteArray> PercentDigits(double percent);  // nothing: it does not fit
float PercentOfSteps(quint32 steps);

std::optional<quint16> RoundToWord(double value);  // nothing: it does not fit
QByteArray WordToHex4(quint16 word);               // in small letters
