// One log for everything and one way to tell the user something from code that has no window.
#pragma once

#include <functional>

#include "base/format.h"
#include "base/scoped.h"

enum TLogLevel : quint8 { llDebug = 0, llTrace = 1, llInfo = 2, llWarning = 3, llError = 4, llFatal = 5 };

// To the error output and the system's log. Never throws, since a report of trouble must not become one.
void LogMessage(const QString& text, quint8 level = llInfo);
template <class... T>
void LogMessageFmt(quint8 level, QStringView pattern, const T&... args) {
    LogMessage(Format(pattern, args...), level);
}

// Takes the log's lines instead, for checks that wait for one.
using TLogSink = std::function<void(const QString&, quint8 level)>;
TLogSink SetLogSink(TLogSink sink);
using TLogScope = TInstalled<SetLogSink>;

// Called inside a catch block: logs what was caught under the name of the operation, then ends that with EAbort. One
// that was EAbort already has been told.
void LogExceptionAndAbort(const QString& context);

// A message that somebody should read. A window program installs a sink that shows a box (posted to the window thread,
// never waited for), a check installs one that collects; without a sink the text goes to the error output. A message
// raised inside the sink goes there too.
using TMessageSink = std::function<void(const QString&)>;
void ShowEngineMessage(const QString& text);
void ShowError(const QString& text, quint8 level = llError);  // logs it too
TMessageSink SetMessageSink(TMessageSink sink);               // returns the one before
using TMessageScope = TInstalled<SetMessageSink>;

// While one lives, the messages of its thread are dropped, except those that are shown unmuted.
class TMutedMessages {
public:
    TMutedMessages();

private:
    const TScoped<bool> muted;
};
void ShowMessageUnmuted(const QString& text);

// Takes the messages of the calling thread alone: work in the background tells them in its own way.
class TThreadMessages {
public:
    explicit TThreadMessages(TMessageSink sink);
    ~TThreadMessages();
    TThreadMessages(const TThreadMessages&) = delete;

private:
    TMessageSink sink;
    const TMessageSink* before;
};
