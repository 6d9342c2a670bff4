// The driver's round: each step asks whether something is due, posts its request, and takes the result.
#include <cmath>

#include "base/arithmetic.h"
#include "blocks/dosers/driver.h"

void TDriver::RunStep() {
    // A start waits for what the line must dose.
    const bool setsUp = step >= spSetPoint && step <= spShare3;
    if (IsDue(true) && !request && !IsSetUp() && !setsUp) step = spSetPoint;
    if (request) {
        const std::optional<TDoserResult> result = Result();
        if (!result) return;
        const bool switches = request->Code == drStart || request->Code == drStop;
        Finish(*result);
        if (switches) return;
    } else if (const std::optional<TDoserRequest> due = DueSwitch()) {
        return Post(*due);
    } else if (step == spState1 && pollTimer.Running() && pollTimer.Elapsed() < TMdl) {
        step = spResetFault;
        return;
    } else if (const std::optional<TDoserRequest> due = DueRequest()) {
        return Post(*due);
    }
    if (step == spState3) return EndPoll();
    step = step >= spResetMass ? spState1 : TStep(step + 1);
}

void TDriver::PollNext() {
    step = spState1;
    pollTimer.Stop();
}

// ── What is due ─────────────────────────────────────────────────────────────────────────────────────────────────────

std::optional<TDoserRequest> TDriver::DueRequest() {
    switch (step) {
        case spState1:
        case spState2:
        case spState3: return DueState(step - spState1 + 1);
        case spResetFault: return DueFaultReset();
        case spSetPoint: return DueSetPoint();
        case spShare1:
        case spShare2:
        case spShare3: return DueShare(step - spShare1 + 1);
        case spResetMass: break;
    }
    return FRM || massResetReq ? std::optional(TDoserRequest{drResetMass}) : std::nullopt;
}

std::optional<TDoserRequest> TDriver::DueState(int k) {
    if (k == 1) pollIsWhole = Nfdrs > 0;
    if (!Feeder(k)) return {};
    return TDoserRequest{drState, k};
}

// The order clears the alarms once, not each of its repetitions.
std::optional<TDoserRequest> TDriver::DueFaultReset() {
    if (!FQR) return {};
    if (!std::exchange(alarmsCleared, true)) AL_IOFAIL = AL_SLEEP = AL_IL = AL_STOP = AL_ESC = false;
    return TDoserRequest{drResetFault};
}

std::optional<TDoserRequest> TDriver::DueSetPoint() {
    setPointRefused = false;
    if (std::fabs(double(SP) - lastSP) <= 0.1 || CannotTellManager()) return {};
    const double load = LoadSP(SP);
    setPointRefused = peer.Manager ? !SetPointWord(load) : !EncodeLoadWord(load, false);
    if (setPointRefused) return {};
    if (!peer.Manager) {
        postedSP = SP;
        return TDoserRequest{.Code = drLoad, .Value = load, .Keep = !SaveToFlash};
    }
    PassToManager(*SetPointWord(load));
    lastSP = SP;
    return {};
}

std::optional<TDoserRequest> TDriver::DueShare(int k) {
    bool& due = shareDue[size_t(k - 1)];
    if (!due || sharesRefused || CannotTellManager()) return {};
    const float share = *shares[size_t(k - 1)];
    if (!peer.Manager) return TDoserRequest{drShare, k, share};
    if (const std::optional<qint32> word = ShareWord(k, share)) PassToManager(*word);
    due = false;
    return {};
}

// ── Requests ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TDriver::Post(const TDoserRequest& due) {
    if (peer.Port) {
        if (!worker) worker = std::make_unique<AEThread>();
        worker->Post(*peer.Port, due, Limits);
    }
    request = due;
    requestTimer.Start();
}

std::optional<TDoserResult> TDriver::Result() {
    constexpr quint32 simulatedDelay = 100;
    if (peer.Port) return worker->TakeResult();
    if (peer.Manager) return AskManager();
    if (requestTimer.Elapsed() < simulatedDelay) return {};
    return AskSimulatedDoser();
}

void TDriver::Finish(const TDoserResult& result) {
    const TDoserRequest done = *std::exchange(request, {});
    if (done.Code == drStart || done.Code == drStop) Switched(done.Code == drStart, result);
    if (done.Code == drState && (!result.State || (result.AfterSilence && done.Channel > 1))) pollIsWhole = false;
    if (result.AfterSilence) DoubtState();
    if (!result.Done) return Failed();
    AL_IOFAIL = false;
    switch (done.Code) {
        case drState:
            if (result.State) TakeState(*Feeder(done.Channel), *result.State);
            break;
        case drResetFault: FQR = alarmsCleared = false; break;
        case drLoad: lastSP = postedSP; break;
        case drShare:
            // A new order may have come meanwhile.
            if (shares[size_t(done.Channel - 1)] == done.Value) shareDue[size_t(done.Channel - 1)] = false;
            break;
        case drResetMass: FRM = massResetReq = false; break;
        case drStart:
        case drStop: break;
    }
}

void TDriver::Failed() {
    AL_IOFAIL = true;
    DoubtState();
}

// ── Results ─────────────────────────────────────────────────────────────────────────────────────────────────────────

// A tuning that spoils the figures must not hide the status, on which a stop depends.
void TDriver::TakeState(TFeeder& feeder, const TFeederState& state) {
    const quint8 before = std::exchange(feeder.St, state.Status);
    feeder.CmpPercent = state.CompPercent;
    feeder.LoadPercent = state.LoadPercent;
    if (&feeder == Feeders1) {
        const bool emergency = (state.Status & fsEmergencyStop) != 0;
        if (emergency || (before & fsEmergencyStop)) AL_STOP = emergency;  // else it tells that the line has fallen off
        AL_ESC = (state.Status & fsInstrumentFault) != 0;
        if (ADir && (emergency || AL_ESC)) TakeBack();
    }
    Guarded(u"TDriver.TakeState", &feeder, [&] {
        const double output = double(state.CompPercent) * feeder.MAX_OUTPUT;
        feeder.FB = Narrow<float>(EU == 1 ? output / 100 : output * 10);
        SetMass(feeder, Narrow<float>(double(state.Mass) * AEDISCR / MassUnit()));
    });
}

// A counter falls when somebody resets it, or with the power of its instrument. What the hour had gathered stays.
void TDriver::SetMass(TFeeder& feeder, float mass) {
    const float move = mass - feeder.Mass;
    if (otherCounters || move < 0) {
        feeder.Mass_old += move;
        baseMoves += move;
    }
    feeder.Mass = mass;
}

bool TDriver::AnyFeeder(TFeederStatusBit status) const {
    return std::ranges::any_of(Feeders(), [status](const TFeeder* feeder) { return feeder && (feeder->St & status); });
}

// The line's own fields change only when all its feeders have answered, so they never show a part as the whole. But one
// feeder that runs is enough for the line to run.
void TDriver::EndPoll() {
    pollTimer.Start();
    step = spResetFault;
    const bool runs = AnyFeeder(fsFeederRuns);
    if (runs || pollIsWhole) CompareWithOrder(S1 = runs);
    if (!pollIsWhole) return;
    inDoubt = false;
    S2 = AnyFeeder(fsBeltRuns);
    Guarded(u"TDriver.EndPoll", this, [this] {
        double output = 0, mass = 0;
        for (const TFeeder* feeder : Feeders())
            if (feeder) output += feeder->FB, mass += feeder->Mass;
        FB = Narrow<float>(output);
        const float before = std::exchange(FBIntegr, Narrow<float>(mass));
        const double moves = std::exchange(baseMoves, 0);
        Mass_old += Narrow<float>(std::exchange(otherCounters, false) ? double(FBIntegr) - before : moves);
    });
}
