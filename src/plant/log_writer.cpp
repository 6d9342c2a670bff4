#include "plant/log_writer.h"

#include <csignal>
#include <unistd.h>

#include "base/log_output.h"

namespace {

constexpr size_t mostLines = 10'000;

}  // namespace

TLogWriter::TLogWriter()
    : thread([this](const std::stop_token& stop) { Run(stop); }),
      logging([this](const QString& text, quint8 level) { Add(text, level); }) {}

// The last lines still go out, but the program does not stay for a reader who never comes.
TLogWriter::~TLogWriter() {
    std::signal(SIGALRM, [](int) { _exit(0); });
    alarm(1);
    thread.request_stop();
    thread.join();
    alarm(0);
}

void TLogWriter::Add(const QString& text, quint8 level) {
    const std::scoped_lock guard(lock);
    if (lines.size() >= mostLines) {
        ++dropped;
        return;
    }
    if (dropped > 0) lines.push_back({Format(u"Пропущено строк: %d", std::exchange(dropped, 0)), llWarning});
    lines.push_back({text, level});
    added.notify_one();
}

void TLogWriter::Run(const std::stop_token& stop) {
    std::unique_lock guard(lock);
    while (added.wait(guard, stop, [this] { return !lines.empty(); })) {
        const TLine line = std::move(lines.front());
        lines.pop_front();
        guard.unlock();
        WriteLogLine(line.Text, line.Level);
        guard.lock();
    }
}
