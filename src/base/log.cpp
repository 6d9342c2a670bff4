#include "base/log.h"

#include <cstdio>
#include <mutex>
#include <syslog.h>

namespace {

std::mutex sinkLock;
TMessageSink messageSink;
thread_local bool insideSink = false;
thread_local const TMessageSink* threadSink = nullptr;

}  // namespace

void LogMessage(const QString& text, quint8 level) {
    static const int priorities[] = {LOG_DEBUG, LOG_DEBUG, LOG_INFO, LOG_WARNING, LOG_ERR, LOG_CRIT};
    const QByteArray utf8 = text.toUtf8();
    std::fprintf(stderr, "%s\n", utf8.constData());
    if (level <= llFatal) syslog(LOG_USER | priorities[level], "%s", utf8.left(5120).constData());
}

TMessageSink SetMessageSink(TMessageSink sink) {
    const std::scoped_lock lock(sinkLock);
    std::swap(sink, messageSink);
    return sink;
}

void ShowEngineMessage(const QString& text) {
    TMessageSink sink;
    if (!insideSink) {
        const std::scoped_lock lock(sinkLock);
        sink = threadSink ? *threadSink : messageSink;
    }
    if (!sink) {
        std::fprintf(stderr, "%s\n", text.toUtf8().constData());
        return;
    }
    struct TInside {
        TInside() { insideSink = true; }
        ~TInside() { insideSink = false; }
    } inside;
    sink(text);
}

TThreadMessages::TThreadMessages(TMessageSink own) : sink(std::move(own)), before(std::exchange(threadSink, &sink)) {}
TThreadMessages::~TThreadMessages() {
    threadSink = before;
}
