// Joins the bytes of an instrument that prints into lines. Any control character ends a line; different ones in a row
// (CR LF, LF CR) end only one.
#pragma once

#include <bitset>
#include <optional>

#include <QString>

#include "base/ticks.h"

class TLineAssembler {
public:
    static constexpr int MaxLength = 2048;

    struct TLine {
        QString Text;
        bool Truncated = false;
    };

    std::optional<TLine> Take(char byte);
    // Nothing is waiting: what has come is a line once the silence has lasted so many ticks. 0: never.
    std::optional<TLine> TakeSilence(quint32 pause);

private:
    TLine Complete();

    QByteArray buffer;
    bool overflow = false;
    std::bitset<' '> controls;  // seen since the last printable character
    TTickTimer silence;
};
