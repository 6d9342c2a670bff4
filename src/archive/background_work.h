// Work that a window waits for without standing still: a read of the archive, the sound of an alarm. The archive may
// lie on a share that hangs, and a sound service may hang too, so nobody ever joins the worker: newer work, or the end
// of this object, abandons it and its result is dropped.
//
//   const auto place = TArchivePlace::Present();
//   work.Start([place](auto stop) { return TArcReader(place.Find(), stop).GetArcBounds(); },
//              [this](std::future<TDateRange> bounds) { Show(bounds.get()); });
#pragma once

#include <functional>
#include <future>
#include <memory>
#include <stop_token>

class TBackgroundWork {
public:
    TBackgroundWork() = default;
    TBackgroundWork(const TBackgroundWork&) = delete;
    ~TBackgroundWork() { Abandon(); }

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
