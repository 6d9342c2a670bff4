#include "blocks/dosers/instrument_thread.h"

#include "base/log.h"
#include "engine/project.h"
#include "ports/port.h"

namespace {

TDoserResult CarryOut(TVantorLink& link, const TDoserRequest& request) {
    switch (request.Code) {
        case drStart: return {link.Switch(request.Channel, true)};
        case drStop: return {link.Switch(request.Channel, false)};
        case drResetFault: return {link.ResetFault()};
        case drShare: return {link.SetValue(request.Channel, request.Value)};
        case drLoad: return {link.SetLoad(request.Value, request.Keep)};
        case drResetMass: return {link.ResetMass()};
        case drState: break;
    }
    const std::optional<TFeederState> state = link.ReadState(request.Channel);
    return {state.has_value(), state};
}

}  // namespace

class AEThread::TPortLine final : public TInstrumentLine {
public:
    explicit TPortLine(const TJob& job) : job(job) {}

    bool Write(char c) override {
        bool taken = false;
        WithPort([&](TFBPort& port) { taken = port.Write({&c, 1}) == 1; });
        return taken;
    }
    std::optional<char> Read() override {
        QByteArray bytes;
        WithPort([&](TFBPort& port) { bytes = port.Read(1); });
        return bytes.isEmpty() ? std::nullopt : std::optional(bytes.at(0));
    }

private:
    // The lock is tried, not waited for: its holder may be the one who waits for this thread's end.
    template <class Fn>
    void WithPort(Fn use) {
        do {
            const TProjectDataLock locked(*job.Project, std::try_to_lock);
            if (!locked) continue;
            const bool ours = !job.Cancelled.stop_requested() && job.Project->FBByGlobalId(job.PortId) == job.Port;
            if (ours) use(*job.Port);
            return;
        } while (job.Limits.Clock->Pause(std::chrono::milliseconds(1), job.Cancelled));
    }

    const TJob& job;
};

AEThread::AEThread() : thread([this](const std::stop_token& end) { Execute(end); }) {}

void AEThread::Post(TFBPort& port, const TDoserRequest& request, const TInstrumentLimits& limits) {
    const std::scoped_lock locked(lock);
    job = TJob{port.Project(), &port, port.GlobalId(), request, limits, cancel.get_token()};
    posted.notify_one();
}

std::optional<TDoserResult> AEThread::TakeResult() {
    const std::scoped_lock locked(lock);
    return std::exchange(result, {});
}

void AEThread::Cancel() {
    cancel.request_stop();
    cancel = {};  // for the next one
    const std::scoped_lock locked(lock);
    job.reset();
    result.reset();
    inStep = false;
}

void AEThread::Execute(const std::stop_token& end) {
    std::unique_lock locked(lock);
    while (posted.wait(locked, end, [this] { return job.has_value(); })) {
        const TJob mine = *std::exchange(job, {});
        const bool syncs = !inStep;
        locked.unlock();
        TDoserResult outcome;
        try {
            TPortLine line(mine);
            TVantorLink link(line, mine.Limits, mine.Cancelled);
            if (!syncs || link.Sync()) outcome = CarryOut(link, mine.Request);
            outcome.AfterSilence = link.MetSilence();
            outcome.Switched = link.HasSwitched();
        } catch (const std::exception& e) {
            LogMessage(u"AEThread.Execute: "_s + QString::fromUtf8(e.what()), llError);
        }
        locked.lock();
        if (mine.Cancelled.stop_requested()) continue;
        result = outcome;
        inStep = outcome.Done;
    }
}
