// The two peers of a driver that answer within the cycle: the group manager and the simulated doser.
#include <QRandomGenerator>

#include "base/arithmetic.h"
#include "blocks/dosers/driver.h"

// ── The group manager ───────────────────────────────────────────────────────────────────────────────────────────────

qint32* TDriver::CommandField() const {
    const bool named = peer.Manager && peer.Block >= 1 && peer.Block <= MaxDoserBlocks;
    return named ? &peer.Manager->Commands[size_t(peer.Block - 1)] : nullptr;
}

void TDriver::PassToManager(qint32 word) {
    constexpr size_t mostWords = 64;  // a program may order in every cycle while the concentrator is away
    if (words.empty() || words.back() != word) words.push_back(word);
    if (words.size() > mostWords) {
        words.pop_front();
        Failed();
    }
    HandOverWords();
}

void TDriver::HandOverWords() {
    qint32* field = CommandField();
    if (!field) return;
    if (IL0.Or(false)) {
        const auto isStart = [](qint32 word) { return quint8(word) == dcStart; };
        std::erase_if(words, isStart);
        if (isStart(*field)) *field = 0;
    }
    if (*field == 0 && !words.empty()) {
        *field = words.front();
        words.pop_front();
    }
    if (quint8(*field) == dcStart) sinceStop.Reset();
    if (quint8(*field) == dcStop) sinceStop.Start();
}

// The table shows the line running for a while after a stop, and for ever when the concentrator falls silent. So only a
// report that came well after the last stop calls for another.
void TDriver::StopBehindManager() {
    constexpr quint32 timeToStop = 200;
    if (!CommandField() || !IL0.Or(false) || std::ranges::count(words, dcStop) > 0) return;
    for (int k = 1; k <= MaxFeeders; ++k) {
        if (!Feeder(k)) continue;
        const TLLDriver::TReport& report = peer.Manager->GetState(peer.Block, k);
        const bool isNews = !sinceStop.Running() || report.Age.Elapsed() + timeToStop <= sinceStop.Elapsed();
        if (isNews && (report.State.Status & fsFeederRuns)) return PassToManager(dcStop);
    }
}

bool TDriver::ReportsAreOverdue() const {
    for (int k = 1; k <= MaxFeeders && CommandField(); ++k)
        if (Feeder(k) && peer.Manager->IsOverdue(peer.Block, k)) return true;
    return false;
}

// The manager has got the commands as words, so only a state is really asked for.
TDoserResult TDriver::AskManager() const {
    if (!CommandField() || peer.Manager->IsCutOff()) return {};
    if (request->Code != drState) return {true};
    const TLLDriver::TReport& report = peer.Manager->GetState(peer.Block, request->Channel);
    return {true, report.Age.Running() ? std::optional(report.State) : std::nullopt};
}

// ── The simulated doser ─────────────────────────────────────────────────────────────────────────────────────────────

namespace {

// Bits of the field Sim.
constexpr int simulateIoFailure = 1 << 1, simulateEmergencyStop = 1 << 4, simulateInstrumentFault = 1 << 5;

}  // namespace

TDoserResult TDriver::AskSimulatedDoser() {
    if (request->Code != drSync && (Sim & simulateIoFailure)) return {};
    if (request->Code == drResetMass)
        for (TFeeder* feeder : Feeders())
            if (feeder) feeder->Mass = 0;
    if (request->Code != drState) return {true};
    TFeeder* feeder = Feeder(request->Channel);
    // A round takes TMdl and the answers of all feeders, so the counter goes by the time that has really passed.
    TTickTimer& sinceRead = sinceSimulated[size_t(request->Channel - 1)];
    const quint32 ticks = sinceRead.Elapsed();
    sinceRead.Start();
    TDoserResult result;
    result.Done = Guarded(u"TDriver.Work", feeder, [&] { result.State = SimulatedState(*feeder, ticks); });
    return result;
}

TFeederState TDriver::SimulatedState(const TFeeder& feeder, quint32 ticks) const {
    constexpr double ticksInHour = 360000;
    TFeederState state{.LoadPercent = float(QRandomGenerator::global()->bounded(100))};
    double mass = feeder.Mass * MassUnit();
    if (ADir) {
        const double hundredths = LoadSP(SP) * feeder.EdVal;
        state.Status = fsFeederRuns | fsBeltRuns;
        state.CompPercent = Narrow<float>(FDiv(hundredths, feeder.MAX_OUTPUT) / 1000);
        mass += Round<qint32>(ticks * hundredths / (100 * ticksInHour));
    }
    state.Mass = mass == 0 ? 0 : Round<qint32>(FDiv(mass, AEDISCR));
    if (Sim & simulateEmergencyStop) state.Status |= fsEmergencyStop;
    if (Sim & simulateInstrumentFault) state.Status |= fsInstrumentFault;
    return state;
}
