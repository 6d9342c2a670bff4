#include "base/log.h"

#include <cstdio>
#include <mutex>
#include <syslog.h>

#include "base/errors.h"
#include "base/log_output.h"

namespace {

std::mutex sinkLock;
TMessageSink messageSink;
TLogSink logSink;
thread_local bool insideSink = false, messagesMuted = false;
thread_local quint8 leastLogged = llDebug;
thread_local const TMessageSink* threadSink = nullptr;

// False when nobody collects the messages.
bool Collected(const QString& text) {
    TMessageSink sink;
    if (!insideSink) {
        const std::scoped_lock lock(sinkLock);
        sink = threadSink ? *threadSink : messageSink;
    }
    if (!sink) return false;
    const TScoped inside(insideSink, true);
    sink(text);
    return true;
}

}  // namespace

void LogMessage(const QString& text, quint8 level) try {
    if (level < leastLogged) return;
    TLogSink sink;
    {
        const std::scoped_lock lock(sinkLock);
        sink = logSink;
    }
    if (sink) return sink(text, level);
    WriteLogLine(text, level);
} catch (...) {
}

void WriteLogLine(const QString& text, quint8 level) try {
    static const int priorities[] = {LOG_DEBUG, LOG_DEBUG, LOG_INFO, LOG_WARNING, LOG_ERR, LOG_CRIT};
    std::fprintf(stderr, "%s\n", text.toUtf8().constData());
    if (level <= llFatal) syslog(LOG_USER | priorities[level], "%s", text.left(5120).toUtf8().constData());
} catch (...) {
}

TLogSink SetLogSink(TLogSink sink) {
    const std::scoped_lock lock(sinkLock);
    std::swap(sink, logSink);
    return sink;
}

void LogExceptionAndAbort(const QString& context) {
    if (!std::current_exception()) return;
    try {
        throw;
    } catch (const EAbort&) {
    } catch (const std::exception& e) {
        LogMessageFmt(llError, u"%s - %s", context, QString::fromUtf8(e.what()));
    }
    throw EAbort();
}

TQuietLog::TQuietLog(TLogLevel least) : before(leastLogged, least) {}

// Where nobody collects, the log has already put it on the error output.
void ShowError(const QString& text) {
    LogMessage(text, llError);
    if (!messagesMuted) Collected(text);
}

TMessageSink SetMessageSink(TMessageSink sink) {
    const std::scoped_lock lock(sinkLock);
    std::swap(sink, messageSink);
    return sink;
}

TMutedMessages::TMutedMessages() : muted(messagesMuted, true) {}

void ShowMessageUnmuted(const QString& text) {
    const TScoped unmuted(messagesMuted, false);
    ShowEngineMessage(text);
}

void ShowEngineMessage(const QString& text) {
    if (!messagesMuted && !Collected(text)) LogMessage(text, llWarning);
}

TThreadMessages::TThreadMessages(TMessageSink own) : sink(std::move(own)), before(std::exchange(threadSink, &sink)) {}
TThreadMessages::~TThreadMessages() {
    threadSink = before;
}
