#include "blocks/dosers/instrument_link.h"

#include <cmath>
#include <condition_variable>
#include <mutex>

namespace {

constexpr char ackByte = 0x06, acceptedByte = 'g';
constexpr int exchangeAttempts = 3;

QByteArray ChannelDigit(int channel) {
    return QByteArray::number(channel, 16);
}

}  // namespace

std::optional<quint16> EncodeLoadWord(double load, bool keep) {
    constexpr int valueBits = 13, greatest = (1 << valueBits) - 1, lastRange = 3, keepBit = 0x8000;
    const double whole = std::nearbyint(load);
    if (whole < 0) return 0;
    int range = 0;
    double unit = 1;
    for (; range < lastRange && whole > greatest * unit; ++range) unit *= 10;
    const double value = std::nearbyint(whole / unit);
    if (!(value <= greatest)) return {};
    return quint16((keep ? keepBit : 0) | range << valueBits | int(value));
}

TInstrumentClock::TTime TInstrumentClock::Now() {
    return std::chrono::duration_cast<TTime>(std::chrono::steady_clock::now().time_since_epoch());
}

bool TInstrumentClock::Pause(TTime time, const std::stop_token& stop) {
    std::mutex nothing;
    std::unique_lock locked(nothing);
    std::condition_variable_any().wait_for(locked, stop, time, [] { return false; });
    return !stop.stop_requested();
}

std::optional<char> TVantorLink::ReadByte() {
    const auto end = limits.Clock->Now() + limits.Answer;
    while (!abort.stop_requested()) {
        if (const std::optional<char> c = line.Read()) return c;
        if (limits.Clock->Now() >= end) break;
        limits.Clock->Pause(limits.Look, abort);
    }
    metSilence = true;
    return {};
}

TVantorLink::TEcho TVantorLink::Spell(const QByteArray& text) {
    // What waits now is a late answer, and must not pass as an echo. A line may babble without end.
    constexpr int mostLateBytes = 1024;
    for (int i = 0; i < mostLateBytes && line.Read();) ++i;

    for (const char c : text) {
        if (abort.stop_requested() || !line.Write(c)) return ecNone;
        const std::optional<char> echo = ReadByte();
        if (echo != c) return echo ? ecWrong : ecNone;
    }
    return ecRight;
}

bool TVantorLink::Acknowledge() {
    return line.Write(ackByte) && ReadByte() == acceptedByte;
}

bool TVantorLink::Sync() {
    for (int i = 0; i < exchangeAttempts; ++i) {
        if (Spell("i") == ecRight && Acknowledge()) return true;
        if (!limits.Clock->Pause(limits.RetryPause, abort)) break;
    }
    return false;
}

bool TVantorLink::Recover() {
    return limits.Clock->Pause(limits.RetryPause, abort) && Sync();
}

template <class Attempt>
bool TVantorLink::Repeat(Attempt attempt) {
    for (int i = 0; i < exchangeAttempts; ++i) {
        if (attempt()) return true;
        if (!Recover()) break;
    }
    return false;
}

bool TVantorLink::SendCommand(const QByteArray& text) {
    return Repeat([&] { return Spell(text) == ecRight && Acknowledge(); });
}

// One command starts a line that stands and stops one that runs. So it goes out only on a state that was read right
// before, and only a wrong echo, after which it was not taken, allows another attempt. An order to start is older than
// a silence, in which the instrument may have lost its power. A line that trips in between is started for two seconds:
// its state follows late, so nothing that is read right after could tell that from a line that is just stopping.
bool TVantorLink::Switch(int channel, bool on) {
    for (int i = 0; i < exchangeAttempts; ++i) {
        const std::optional<TFeederState> state = ReadState(channel);
        if (!state || (on && metSilence)) break;
        if (on == ((state->Status & fsFeederRuns) != 0)) return true;
        const TEcho echo = Spell("f0k");
        hasSwitched |= echo == ecRight;
        if (echo == ecRight && Acknowledge()) return true;
        if (!Recover() || echo != ecWrong) break;
    }
    return false;
}

bool TVantorLink::SetValue(int channel, double percent) {
    const std::optional<QByteArray> digits = PercentDigits(percent);
    return digits && SendCommand("p0" + ChannelDigit(channel) + *digits + 'k');
}

bool TVantorLink::SetLoad(double load, bool keep) {
    const std::optional<quint16> word = EncodeLoadWord(load, keep);
    return word && SendCommand("l00" + WordToHex4(*word) + 'k');
}

std::optional<TFeederState> TVantorLink::ReceiveState() {
    bool good = line.Write(ackByte);
    const auto number = [&](int digits) {
        quint32 value = 0;
        for (int i = 0; i < digits && good; ++i) {
            const std::optional<char> c = ReadByte();
            const size_t digit = c ? std::string_view("0123456789abcdef").find(*c) : std::string_view::npos;
            good = digit != std::string_view::npos && line.Write(*c);
            value = value << 4 | quint32(digit);
        }
        return value;
    };
    const TFeederState state{quint8(number(2)), qint32(number(8)), PercentOfSteps(number(4)),
                             PercentOfSteps(number(4))};
    return good && ReadByte() == acceptedByte ? std::optional(state) : std::nullopt;
}

std::optional<TFeederState> TVantorLink::ReadState(int channel) {
    const QByteArray question = "d0" + ChannelDigit(channel) + 'k';
    for (int i = 0; i < exchangeAttempts; ++i) {
        if (!Repeat([&] { return Spell(question) == ecRight; })) break;
        if (const std::optional<TFeederState> state = ReceiveState()) return state;
        if (!Recover()) break;
    }
    return {};
}
