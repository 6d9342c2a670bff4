#include "base/threads.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QThread>

#include "base/log.h"
#include "base/text.h"

namespace {

TEST(Threads, LockKnowsWhoHoldsIt) {
    TThreadClass lock;
    lock.Lock();
    lock.Lock();
    lock.Unlock();
    std::thread([&] { EXPECT_THROW(lock.Unlock(), EError); }).join();
    lock.Unlock();
    EXPECT_THROW(lock.Unlock(), EError);
    std::thread([&] { const std::scoped_lock free(lock); }).join();
}

TEST(Threads, QueueHandsOverEverythingInOrder) {
    TThreadQueue<int> queue;
    std::atomic<int> added = 0;
    queue.OnAdd = [&] { added += queue.Count() >= 0; };
    std::thread producer([&] {
        for (int i = 0; i < 1000; ++i) queue.Push(i);
    });
    for (int expected = 0; expected < 1000;) {
        if (const auto n = queue.Pop()) {
            EXPECT_EQ(*n, expected++);
        }
    }
    producer.join();
    EXPECT_EQ(added, 1000);
    EXPECT_FALSE(queue.Peek());
}

// A worker that waits for an answer of the window thread must get it while that waits for the worker's end.
TEST(Threads, WaitingWindowThreadStillAnswers) {
    bool answered = false;
    const std::unique_ptr<QThread> worker(QThread::create([&] {
        QMetaObject::invokeMethod(
            qApp, [&] { answered = true; }, Qt::BlockingQueuedConnection);
    }));
    worker->start();
    WaitForThreadEnd(*worker);
    EXPECT_TRUE(answered);
    WaitForThreadEnd(*worker);

    QElapsedTimer timer;
    timer.start();
    QMetaObject::invokeMethod(
        qApp, [&] { answered = false; }, Qt::QueuedConnection);
    SleepWithMessages(30);
    EXPECT_GE(timer.elapsed(), 29);
    EXPECT_FALSE(answered);
}

TEST(Log, FailedOperationsAreLoggedOnceAndEndSilently) {
    QStringList lines;
    const TLogScope log([&](const QString& text, quint8 level) { lines += text + u' ' + QString::number(level); });
    const auto inner = [] {
        try {
            throw EConvertError(u"нет числа"_s);
        } catch (...) {
            LogExceptionAndAbort(u"TTrend.Load"_s);
        }
    };
    const auto outer = [&] {
        try {
            inner();
        } catch (...) {
            LogExceptionAndAbort(u"TTrend.Open"_s);
        }
    };
    EXPECT_THROW(outer(), EAbort);
    EXPECT_EQ(lines, QStringList{u"TTrend.Load - нет числа 4"_s});
}

}  // namespace
