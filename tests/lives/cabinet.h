// An I/O cabinet on its DCON line: modules that lose their power, take their power-on values when it is back, and
// switch everything off when they have not heard of a host for too long. The line to them fails in its own ways.
#pragma once

#include <array>
#include <deque>
#include <utility>
#include <vector>

#include "ports/null_modem.h"

struct TIOModule {
    int Address;
    int Digits = 0;  // of the word that its outputs take; 0: it has none
    int Value = 0;   // of an analog input, in thousandths
    quint16 Outputs = 0, Inputs = 0;
    std::array<int, 4> Levels{};  // of analog outputs, in thousandths
    bool Tripped = false, Restarted = true;
    quint32 HeardAt = 0;
};

class TCabinet {
public:
    std::vector<TIOModule> Modules;
    quint32 WatchdogTime = 0;  // 0: off
    quint32 Pace = 0;          // for each exchange on the line
    // Each until that tick: no power; a broken line; lost commands; lost answers; late answers; a gateway that keeps
    // all commands, and then passes them on one by one.
    quint32 Dead = 0, Cut = 0, Deaf = 0, Mute = 0, Slow = 0, Kept = 0;

    struct TFault {
        QString Name;
        int Weight;
        quint32& Until;
    };
    std::vector<TFault> Faults();  // all but the gateway, which may carry out a start after the stop that followed it
    void Work(TFarEnd* line);      // without a line no server asks
    bool Answers() const;
    const TIOModule& At(int address) const;
    TIOModule& At(int address) { return const_cast<TIOModule&>(std::as_const(*this).At(address)); }

private:
    static void SwitchOff(TIOModule& module);
    static QByteArray Answer(TIOModule& module, const QByteArray& command);
    void Hear(const QByteArray& command);

    using TUnderWay = std::deque<std::pair<quint32, QByteArray>>;  // when it arrives
    TUnderWay commands, answers;
};
