// The words that doser drivers leave with their group manager, and the frames in which it talks to the concentrator.
#pragma once

#include "blocks/dosers/feeder_state.h"

constexpr int MaxDoserBlocks = 8;  // lines on one concentrator
constexpr int StateFrameSize = 19;

// A driver's commands. They are the low byte of a word too; above it stand a value in 16 bits and a feeder.
enum TDoserCommand : quint8 {
    dcNone,
    dcStart,
    dcStop,
    dcNewShares,
    dcResetFault,
    dcResetMass,
    dcManual,
    dcComputer,
    dcReinitialise,
    dcSetPoint = 32,
};

// Nothing: the value does not fit.
std::optional<qint32> ShareWord(int feeder, double percent);
std::optional<qint32> SetPointWord(double load);

std::optional<QByteArray> DoserCommandFrame(int block, qint32 word);  // nothing: no frame can say it

struct TStateFrame {
    quint8 Block = 0, Feeder = 0;
    TFeederState State;
};
bool IsFrameWithoutData(QByteArrayView frame);
bool NamesFeeder(QByteArrayView frame);                            // its block and its feeder can exist
std::optional<TStateFrame> ParseStateFrame(QByteArrayView frame);  // nothing: a wrong block, feeder or digit
