// What threads share beyond the standard library's: a lock that notices an unbalanced unlock, a queue between threads,
// and waits that keep the window thread alive.
#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <thread>

#include "base/errors.h"

class QThread;

// The thread that holds it may lock it again. std::scoped_lock takes it too.
class TThreadClass {
public:
    void Lock() {
        section.lock();
        owner = std::this_thread::get_id();
        ++count;
    }
    void Unlock() {
        if (owner != std::this_thread::get_id()) throw EError(QStringLiteral("Call to Unlock without previous Lock"));
        if (--count == 0) owner = std::thread::id();
        section.unlock();
    }
    void lock() { Lock(); }
    void unlock() { Unlock(); }

private:
    std::recursive_mutex section;
    std::atomic<std::thread::id> owner;
    int count = 0;
};

// First in, first out, for any number of threads at both ends.
template <class T>
class TThreadQueue {
public:
    std::function<void()> OnAdd;  // called by the thread that pushed; the queue is free then

    void Push(T item) {
        {
            const std::scoped_lock lock(section);
            items.push_back(std::move(item));
        }
        if (OnAdd) OnAdd();
    }
    std::optional<T> Pop() {
        const std::scoped_lock lock(section);
        if (items.empty()) return {};
        std::optional<T> first(std::move(items.front()));
        items.pop_front();
        return first;
    }
    std::optional<T> Peek() const {
        const std::scoped_lock lock(section);
        return items.empty() ? std::nullopt : std::optional(items.front());
    }
    int Count() const {
        const std::scoped_lock lock(section);
        return int(items.size());
    }

private:
    mutable std::mutex section;
    std::deque<T> items;
};

// In the window thread both go on handling what other threads send to it, while clicks and keys wait.
void WaitForThreadEnd(QThread& thread);
void SleepWithMessages(int ms);
