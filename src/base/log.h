// One log for everything and one way to tell the user something from code that has no window.
#pragma once

#include <functional>

#include <QString>

enum TLogLevel : quint8 { llDebug = 0, llTrace = 1, llInfo = 2, llWarning = 3, llError = 4, llFatal = 5 };

void LogMessage(const QString& text, quint8 level = llInfo);  // never throws

// A message that somebody should read. A window program installs a sink that shows a box (posted to the window thread,
// never waited for), a check installs one that collects; without a sink the text goes to the error output. A message
// raised inside the sink goes there too.
using TMessageSink = std::function<void(const QString&)>;
void ShowEngineMessage(const QString& text);
TMessageSink SetMessageSink(TMessageSink sink);  // returns the one before

// Installs a sink for the life of a scope.
class TMessageScope {
public:
    explicit TMessageScope(TMessageSink sink) : before(SetMessageSink(std::move(sink))) {}
    ~TMessageScope() { SetMessageSink(std::move(before)); }
    TMessageScope(const TMessageScope&) = delete;

private:
    TMessageSink before;
};

// The same for the messages of the calling thread alone: work in the background tells them in its own way.
class TThreadMessages {
public:
    explicit TThreadMessages(TMessageSink sink);
    ~TThreadMessages();
    TThreadMessages(const TThreadMessages&) = delete;

private:
    TMessageSink sink;
    const TMessageSink* before;
};
