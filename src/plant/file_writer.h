// Writes files for the cycle, which must not wait for a disk: in a thread of its own and in the order in which they
// were given. Of a file that is given again while it waits only the newer bytes are written.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <future>
#include <mutex>
#include <thread>

#include <QByteArray>
#include <QString>

#include "base/socket.h"

class TFileWriter {
public:
    // True when the file has been written. The log tells what the disk refuses, and that it hangs. "may" is asked right
    // before, in the writer's thread: False leaves the file as it is.
    std::future<bool> Write(const QString& fileName, const QByteArray& bytes, std::function<bool()> may = {});

private:
    struct TFile {
        QString Name;
        QByteArray Bytes;
        std::function<bool()> May;
        std::promise<bool> Written;
    };
    void Run(const std::stop_token& stop);

    std::mutex lock;
    std::condition_variable_any given;
    std::deque<TFile> files;
    QString atWork;  // the file that the thread is writing
    TMoment since;
    bool hangTold = false;
    // Last: it uses the rest, and its end waits until the last file is written.
    std::jthread thread{[this](const std::stop_token& stop) { Run(stop); }};
};
