// The dialogue with a doser's instrument: it echoes each character before the next is sent, and takes a command on ACK.
// An exchange may last many seconds, so it belongs to a thread of its own (instrument_thread.h).
#pragma once

#include <chrono>
#include <memory>
#include <stop_token>

#include "blocks/dosers/feeder_state.h"

// Real time, whatever the plant's clock does.
class TInstrumentClock {
public:
    using TTime = std::chrono::milliseconds;
    virtual ~TInstrumentClock() = default;
    virtual TTime Now();
    virtual bool Pause(TTime time, const std::stop_token& stop);  // false when the stop came first
};

struct TInstrumentLimits {
    std::chrono::milliseconds Answer{5000};     // for one character
    std::chrono::milliseconds RetryPause{200};  // after a failed attempt
    std::chrono::milliseconds Look{10};         // between two looks at a silent line
    std::shared_ptr<TInstrumentClock> Clock = std::make_shared<TInstrumentClock>();
};

// Neither call waits for the instrument.
class TInstrumentLine {
public:
    virtual ~TInstrumentLine() = default;
    virtual bool Write(char c) = 0;
    virtual std::optional<char> Read() = 0;
};

// The set point in 13 bits and one of four ranges; nothing when it is too great. Below zero the word is 0. keep: the
// instrument does not store it in its flash memory.
std::optional<quint16> EncodeLoadWord(double load, bool keep);

// Every exchange answers whether the instrument has confirmed it. An abort ends it at once.
class TVantorLink {
public:
    TVantorLink(TInstrumentLine& line, TInstrumentLimits limits, std::stop_token abort)
        : line(line), limits(limits), abort(std::move(abort)) {}

    bool Sync();
    bool Switch(int channel, bool on);  // starts or stops the line, of which that feeder tells the state
    bool ResetFault() { return SendCommand("e0k"); }
    bool ResetMass() { return SendCommand("r0k"); }
    bool SetValue(int channel, double percent);
    bool SetLoad(double load, bool keep);
    std::optional<TFeederState> ReadState(int channel);
    bool MetSilence() const { return metSilence; }    // also where a later attempt has succeeded
    bool HasSwitched() const { return hasSwitched; }  // perhaps, where the answer was lost

private:
    enum TEcho { ecRight, ecWrong, ecNone };

    bool SendCommand(const QByteArray& text);
    template <class Attempt>
    bool Repeat(Attempt attempt);
    bool Recover();
    TEcho Spell(const QByteArray& text);
    bool Acknowledge();
    std::optional<TFeederState> ReceiveState();
    std::optional<char> ReadByte();

    TInstrumentLine& line;
    const TInstrumentLimits limits;
    const std::stop_token abort;
    bool metSilence = false, hasSwitched = false;
};
