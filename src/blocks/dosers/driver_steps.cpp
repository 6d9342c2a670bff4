// The driver's round: each step asks whether something is due, posts its request, and takes the result.
#include <cmath>

#include "base/arithmetic.h"
#include "blocks/dosers/driver.h"

void TDriver::RunStep() {
    if (request) {
        const std::optional<TDoserResult> result = Result();
        if (!result) return;
        Finish(*result);
    } else if (step == spState1 && pollTimer.Running() && pollTimer.Elapsed() < TMdl) {
        step = spResetFault;
        return;
    } else if (const std::optional<TDoserRequest> due = DueRequest()) {
        return Post(*due);
    }
    if (step == spState3) return EndPoll();
    step = step >= spResetMass ? spState1 : TStep(step + 1);
}

// ── What is due ─────────────────────────────────────────────────────────────────────────────────────────────────────

std::optional<TDoserRequest> TDriver::DueRequest() {
    const auto when = [](bool due, TDoserRequestCode code) {
        return due ? std::optional(TDoserRequest{code}) : std::nullopt;
    };
    switch (step) {
        case spState1:
        case spState2:
        case spState3: return DueState(step - spState1 + 1);
        case spResetFault: return DueFaultReset();
        case spSetPoint: return DueSetPoint();
        case spStart: return when(stateKnown && ADir && !S1, drStartStop);
        case spStop: return when(stateKnown && !ADir && S1, drStartStop);
        case spShare1:
        case spShare2:
        case spShare3: return DueShare(step - spShare1 + 1);
        case spResetMass: return when(FRM || massResetReq, drResetMass);
        case spSync: break;
    }
    return TDoserRequest{drSync};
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
    if (std::fabs(double(SP) - lastSP) <= 0.1) return {};
    const double load = LoadSP(SP);
    setPointRefused = peer.Manager ? !SetPointWord(load) : !EncodeLoadWord(load, false);
    if (setPointRefused) return {};
    if (!peer.Manager) {
        postedSP = SP;
        return TDoserRequest{.Code = drLoad, .Value = load, .Keep = !SaveToFlash};
    }
    // Set points do not pile up before a manager that takes nothing.
    if (words.empty()) {
        PassToManager(*SetPointWord(load));
        lastSP = SP;
    }
    return {};
}

std::optional<TDoserRequest> TDriver::DueShare(int k) {
    const std::optional<float> share = dueShares[size_t(k - 1)];
    if (!share || sharesRefused) return {};
    if (!peer.Manager) return TDoserRequest{drShare, k, *share};
    OrderShares(true);  // left from the time before the manager
    return {};
}

// ── Requests ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TDriver::Post(const TDoserRequest& due) {
    if (due.Code == drStartStop) stateKnown = false;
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
            if (auto& share = dueShares[size_t(done.Channel - 1)]; share == done.Value) share.reset();
            break;
        case drResetMass: MassesWereReset(); break;
        case drStartStop:
        case drSync: break;
    }
}

void TDriver::Failed() {
    AL_IOFAIL = true;
    DoubtState();
}

void TDriver::DoubtState() {
    hasFailed = true;
    stateKnown = false;
}

// ── Results ─────────────────────────────────────────────────────────────────────────────────────────────────────────

// A tuning that spoils the figures must not hide the status, on which a stop depends.
void TDriver::TakeState(TFeeder& feeder, const TFeederState& state) {
    feeder.St = state.Status;
    feeder.CmpPercent = state.CompPercent;
    feeder.LoadPercent = state.LoadPercent;
    if (&feeder == Feeders1) {
        AL_STOP = (state.Status & fsEmergencyStop) != 0;
        AL_ESC = (state.Status & fsInstrumentFault) != 0;
        if (AL_STOP || AL_ESC) ADir = false;
    }
    Guarded(u"TDriver.TakeState", &feeder, [&] {
        const double output = double(state.CompPercent) * feeder.MAX_OUTPUT;
        feeder.FB = Narrow<float>(EU == 1 ? output / 100 : output * 10);
        const float mass = Narrow<float>(double(state.Mass) * AEDISCR / MassUnit());
        if (otherCounters) feeder.Mass_old += mass - feeder.Mass;
        feeder.Mass = mass;
    });
}

bool TDriver::AnyFeeder(TFeederStatusBit status) const {
    return std::ranges::any_of(Feeders(), [status](const TFeeder* feeder) { return feeder && (feeder->St & status); });
}

// The line's own fields change only when all its feeders have answered, so they never show a part as the whole.
void TDriver::EndPoll() {
    pollTimer.Start();
    step = spResetFault;
    StopBehindManager();  // a concentrator's stop is no toggle, so one feeder that runs is reason enough
    if (!pollIsWhole) return;
    S1 = AnyFeeder(fsFeederRuns);
    S2 = AnyFeeder(fsBeltRuns);
    Guarded(u"TDriver.EndPoll", this, [this] {
        double output = 0, mass = 0;
        for (const TFeeder* feeder : Feeders())
            if (feeder) output += feeder->FB, mass += feeder->Mass;
        FB = Narrow<float>(output);
        const float before = std::exchange(FBIntegr, Narrow<float>(mass));
        if (std::exchange(otherCounters, false)) Mass_old += FBIntegr - before;  // the hour goes on
    });
    if (std::exchange(firstRead, false)) ADir = S1 && !AL_STOP && !AL_ESC && !IL0.Or(false);
    stateKnown = true;
    // A request that fails in every round would otherwise always come between the poll and the stop.
    if (std::exchange(hasFailed, false) && S1 && !ADir) step = spStop;
}

void TDriver::MassesWereReset() {
    // The end of a shift does not reach a line behind a manager: its counters go on, and so must their base.
    if (FRM || !peer.Manager) {
        Mass_old = 0;
        for (TFeeder* feeder : Feeders())
            if (feeder) feeder->Mass_old = 0;
    }
    // Until the next poll the old masses would look like the work of one hour.
    if (!peer.Manager) {
        FBIntegr = 0;
        for (TFeeder* feeder : Feeders())
            if (feeder) feeder->Mass = 0;
    }
    FRM = massResetReq = false;
}
