// One log for everything and one way to tell the user something from code that has no window.
#pragma once

#include <functional>

#include "base/format.h"
#include "base/scoped.h"

enum TLogLevel : quint8 { llDebug = 0, llTrace = 1, llInfo = 2, llWarning = 3, llError = 4, llFatal = 5 };

// Writes to the error output and the system's log. Never throws.
void LogMessage(const QString& text, quint8 level = llInfo);
template <class... T>
void LogMessageFmt(quint8 level, QStringView pattern, const T&... args) {
    LogMessage(Format(pattern, args...), level);
}

// A sink receives the log's lines in their place; tests use it.
using TLogSink = std::function<void(const QString&, quint8 level)>;
TLogSink SetLogSink(TLogSink sink);
using TLogScope = TInstalled<SetLogSink>;

// While one lives, its thread logs only what is as bad as "least".
class TQuietLog {
public:
    explicit TQuietLog(TLogLevel least);

private:
    const TScoped<quint8> before;
};

// Called inside a catch block: logs what was caught under the name of the operation, then throws EAbort. A caught
// EAbort is not logged: it has been reported already. No operation uses it yet.
void LogExceptionAndAbort(const QString& context);

// Tells what an operation has met. Whoever runs an operation for somebody (the loading of a project, a check, the start
// of packages) installs a sink that collects, and shows the texts in its own way; without a sink they go to the log.
// A message raised inside the sink goes there too.
using TMessageSink = std::function<void(const QString&)>;
void ShowEngineMessage(const QString& text);
void ShowError(const QString& text);             // logs it too
TMessageSink SetMessageSink(TMessageSink sink);  // returns the one before
using TMessageScope = TInstalled<SetMessageSink>;

// While one lives, the messages of its thread are dropped, except those that are shown unmuted.
class TMutedMessages {
public:
    TMutedMessages();

private:
    const TScoped<bool> muted;
};
void ShowMessageUnmuted(const QString& text);

// A message sink for the calling thread alone, so that background work can collect or log its messages.
class TThreadMessages {
public:
    explicit TThreadMessages(TMessageSink sink);
    ~TThreadMessages();
    TThreadMessages(const TThreadMessages&) = delete;

private:
    TMessageSink sink;
    const TMessageSink* before;
};
