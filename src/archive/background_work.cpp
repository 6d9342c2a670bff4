#include "archive/background_work.h"

#include <condition_variable>
#include <thread>
#include <utility>

#include <QCoreApplication>

#include "base/ask.h"

namespace {

// Abandoned workers notice it within milliseconds. The program gives them that time at its end, before the log and the
// other things that they use are taken down; one that hangs in the system is left behind.
struct TWorkers {
    std::mutex Lock;
    std::condition_variable Changed;
    int Count = 0;
    bool Ending = false;

    static TWorkers& All() {
        static TWorkers* const all = [] {
            qAddPostRoutine([] { All().LetFinish(); });
            return new TWorkers;  // never freed, since a worker may outlast main
        }();
        return *all;
    }
    void LetFinish() {
        std::unique_lock lock(Lock);
        Ending = true;
        Changed.wait_for(lock, std::chrono::seconds(2), [this] { return Count == 0; });
    }
};

}  // namespace

struct TBackgroundWork::TJob {
    std::stop_source Stop;
    std::function<void()> Done;  // of the window thread; empty once it is called or abandoned
};

void TBackgroundWork::Run(std::function<void(std::stop_token)> work, std::function<void()> done) {
    Abandon();
    const auto started = std::make_shared<TJob>();
    TWorkers& workers = TWorkers::All();
    const std::scoped_lock counting(workers.Lock);
    std::thread([&workers, started, work = std::move(work)]() mutable {
        std::exchange(work, {})(started->Stop.get_token());
        const std::scoped_lock lock(workers.Lock);
        const auto deliver = [started] {
            if (const auto done = std::exchange(started->Done, {})) Guarded(done);
        };
        if (!workers.Ending) QMetaObject::invokeMethod(qApp, deliver, Qt::QueuedConnection);
        --workers.Count;
        workers.Changed.notify_all();
    }).detach();
    ++workers.Count;
    started->Done = std::move(done);
    job = started;
}

void TBackgroundWork::Abandon() {
    if (!job) return;
    job->Stop.request_stop();
    job->Done = {};
    job.reset();
}

bool TBackgroundWork::Busy() const {
    return job && job->Done;
}
