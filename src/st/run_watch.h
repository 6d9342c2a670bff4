// Ends programs that run away. Programs run other programs (a data procedure, the serving of a block), so the runs of a
// thread form a nest. When the nest takes too long or grows too deep, the watch looks for the program that is to blame
// and ends that one alone: its callers go on, and so do the programs that it happened to be calling.
#pragma once

#include <chrono>

#include <QString>

class TLinkedCode;

// Processor time of one outermost run with all that it calls: a busy machine makes no program guilty. Tests shorten it.
inline std::chrono::milliseconds MaxRunTime{300};
constexpr int MaxRunDepth = 64;
constexpr int MaxRunMessages = 300;

// One run in the nest of its thread, for the life of a scope.
class TWatchedRun {
public:
    explicit TWatchedRun(const TLinkedCode& program);
    ~TWatchedRun();
    TWatchedRun(const TWatchedRun&) = delete;

    // False when the run must not begin: its program is being ended further out, or the nest is full.
    bool MayBegin() const { return mayBegin; }
    // Asked after each call and now and then in a loop. When the program is found guilty, its outermost run gets
    // EStFault and the runs inside that one get false, so the fault is told once.
    [[gnu::noinline]] bool MayGoOn();

private:
    friend struct TRunNest;

    struct TRunNest& nest;
    const TLinkedCode& program;
    TWatchedRun* const caller;
    std::chrono::nanoseconds began{};  // by the time that the nest had used then
    const char16_t* verdict = nullptr;
    bool mayBegin = true;
};

// One cycle of the plant, for the life of a scope. Finding a program guilty takes MaxRunTime, so a cycle finds only
// two. After that a long run is broken off early without blame, and has its full time again in the next cycle.
class TWatchedCycle {
public:
    TWatchedCycle();
    ~TWatchedCycle();
    TWatchedCycle(const TWatchedCycle&) = delete;

private:
    friend struct TRunNest;
    friend class TWatchedRun;

    TWatchedCycle* const outer;
    int timeVerdicts = 0;
    bool toldBreak = false;
};

// Shows a message that a program has caused. One nest shows at most MaxRunMessages and then says that there were more.
void ShowProgramMessage(const QString& text);
