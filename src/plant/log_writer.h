// While one lives, the log is written in a thread of its own: a terminal that somebody has stopped with Ctrl+S, a pipe
// that nobody reads or a disk that hangs would hold the cycle of the plant.
#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "base/log.h"

class TLogWriter {
public:
    TLogWriter();
    ~TLogWriter();

private:
    struct TLine {
        QString Text;
        quint8 Level;
    };
    void Add(const QString& text, quint8 level);
    void Run(const std::stop_token& stop);

    std::mutex lock;
    std::condition_variable_any added;
    std::deque<TLine> lines;
    int dropped = 0;  // since the last one that was kept
    std::jthread thread;
    const TLogScope logging;
};
