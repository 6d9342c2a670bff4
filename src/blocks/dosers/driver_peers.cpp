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

// A stop goes before all others, a start behind them, for they tell it what to dose.
void TDriver::HandOverWords() {
    qint32* field = CommandField();
    if (!field) return;
    if (IsDue(false) && quint8(*field) == dcStart) *field = 0;
    if (*field == 0) {
        if (IsDue(false)) {
            *field = dcStop;
        } else if (!words.empty()) {
            *field = words.front();
            words.pop_front();
        } else if (IsDue(true) && IsSetUp()) {
            *field = dcStart;
        }
    }
    const auto word = TDoserCommand(quint8(*field));
    if (word == dcStart || word == dcStop) Tell(word == dcStart);
}

bool TDriver::CannotTellManager() const {
    return peer.Manager && (!words.empty() || !peer.Manager->IsConnected());
}

// The table goes on showing a line as it was before its last word, and for ever when the concentrator falls silent. One
// feeder that runs is enough for the line to run; it stands when all do.
quint32 TDriver::AgeOfState(bool runs) const {
    if (!peer.Manager) return 0;
    quint32 youngest = TickMask, oldest = 0;
    for (int k = 1; k <= MaxFeeders && CommandField(); ++k) {
        const TLLDriver::TReport& report = peer.Manager->GetState(peer.Block, k);
        if (!Feeder(k) || !report.Age.Running()) continue;
        oldest = std::max(oldest, report.Age.Elapsed());
        if (report.State.Status & fsFeederRuns) youngest = std::min(youngest, report.Age.Elapsed());
    }
    return runs ? youngest : oldest;
}

void TDriver::WatchReports() {
    int overdue = 0;
    for (int k = 1; k <= MaxFeeders && CommandField(); ++k)
        overdue += Feeder(k) && peer.Manager->IsOverdue(peer.Block, k);
    if (overdue > 0) AL_IOFAIL = true;
    if (!peer.Manager->IsConnected() || (overdue > 0 && overdue == Nfdrs)) DoubtState();
}

// The manager has got the commands as words, so only a state is really asked for. A feeder that has never been reported
// holds the others up for a while alone.
TDoserResult TDriver::AskManager() const {
    if (!CommandField() || peer.Manager->IsCutOff()) return {};
    if (request->Code != drState) return {true};
    const TLLDriver::TReport& report = peer.Manager->GetState(peer.Block, request->Channel);
    const bool counts = report.Age.Running() || peer.Manager->IsOverdue(peer.Block, request->Channel);
    return {true, counts ? std::optional(report.State) : std::nullopt};
}

// ── The simulated doser ─────────────────────────────────────────────────────────────────────────────────────────────

namespace {

// Bits of the field Sim.
constexpr int simulateIoFailure = 1 << 1, simulateEmergencyStop = 1 << 4, simulateInstrumentFault = 1 << 5;

}  // namespace

TDoserResult TDriver::AskSimulatedDoser() {
    if (Sim & simulateIoFailure) return {};
    if (request->Code == drResetMass)
        for (TFeeder* feeder : Feeders())
            if (feeder) SetMass(*feeder, 0);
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
