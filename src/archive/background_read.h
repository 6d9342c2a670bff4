// Work on the archive that a window waits for without standing still. The archive may lie on a share that hangs, so
// nobody ever joins the worker: a newer read, or the end of this object, abandons it and its result is dropped. The
// sound of an alarm is such work too.
//
//   const auto place = TArchivePlace::Present();
//   read.Start([place](auto stop) { return TArcReader(place.Find(), stop).GetArcBounds(); },
//              [this](std::future<TDateRange> bounds) { Show(bounds.get()); });
#pragma once

#include <functional>
#include <future>
#include <memory>
#include <stop_token>

class TBackgroundRead {
public:
    TBackgroundRead() = default;
    TBackgroundRead(const TBackgroundRead&) = delete;
    ~TBackgroundRead() { Abandon(); }

    // work runs in a thread of its own and may outlive its window: it holds copies of all that it needs. done runs in
    // the window thread under Guarded, where get() throws what work threw. Throws when no thread can be started.
    template <class Work, class Done>
    void Start(Work work, Done done) {
        using TTask = std::packaged_task<std::invoke_result_t<Work, std::stop_token>(std::stop_token)>;
        const auto task = std::make_shared<TTask>(std::move(work));
        const auto result = std::make_shared<decltype(task->get_future())>(task->get_future());
        Run([task](std::stop_token stop) { (*task)(std::move(stop)); },
            [result, done = std::move(done)] { done(std::move(*result)); });
    }
    void Abandon();
    bool Busy() const;  // False again when done is called

private:
    struct TJob;
    void Run(std::function<void(std::stop_token)> work, std::function<void()> done);

    std::shared_ptr<TJob> job;
};
