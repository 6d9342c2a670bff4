#include "st/run_watch.h"

#include <algorithm>
#include <ctime>
#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "st/procedures.h"

using std::chrono::nanoseconds;

namespace {

constexpr char16_t TooLongVerdict[] = u"Калькулятор выполняется слишком долго";
constexpr char16_t TooDeepVerdict[] = u"Слишком глубокая вложенность вызовов калькуляторов";
constexpr int SpareRunDepth = 16;  // for the programs that a guilty one is calling when it is found
constexpr int TimeVerdictsInCycle = 2;
constexpr int HurriedShare = 32;  // of MaxRunTime: still far more than a sound program needs

thread_local TWatchedCycle* threadCycle = nullptr;

nanoseconds ReadClock(clockid_t clock) {
    timespec now;
    clock_gettime(clock, &now);
    return std::chrono::seconds(now.tv_sec) + nanoseconds(now.tv_nsec);
}

}  // namespace

struct TRunNest {
    TWatchedRun* Innermost = nullptr;
    int Depth = 0, Messages = 0;
    bool AnyVerdict = false;
    bool Hurried = false, BrokenOff = false;  // the cycle has no time left for another verdict
    nanoseconds Tick{}, Origin{};             // 0: that clock has not been read yet
    nanoseconds Used{}, Allowance{}, Deadline{};

    // The processor clock costs a system call, so it is read only when the cheap clock has made a step, every few
    // milliseconds. Most nests end before that.
    void CheckTime() {
        const nanoseconds before = std::exchange(Tick, ReadClock(CLOCK_MONOTONIC_COARSE));
        if (Tick == before || before == nanoseconds()) return;
        const nanoseconds now = ReadClock(CLOCK_THREAD_CPUTIME_ID);
        if (Origin == nanoseconds()) Origin = now;
        Used = now - Origin;
        if (Used < Deadline) return;
        if (Hurried) return BreakOff();
        if (threadCycle) ++threadCycle->timeVerdicts;

        // Guilty is the innermost run that has lasted for half of the allowance; those inside it began only lately.
        TWatchedRun* run = Innermost;
        while (run->caller && Used - run->began < Allowance / 2) run = run->caller;
        Convict(run->program, TooLongVerdict);
        // Its callers get less time with each verdict, so that many endless programs in one nest don't add up.
        Allowance = std::max<nanoseconds>(Allowance / 2, MaxRunTime / 16);
        Deadline = Used + Allowance;
    }

    void BreakOff() {
        BrokenOff = true;
        if (!std::exchange(threadCycle->toldBreak, true))
            ShowEngineMessage(u"Время цикла исчерпано: долгие калькуляторы прерваны до следующего цикла"_s);
    }

    // Guilty is the program that stands in the nest most often, of equals the outermost.
    void ConvictDeepest(int leastRuns) {
        const TLinkedCode* worst = nullptr;
        for (const TWatchedRun* run = Innermost; run; run = run->caller) {
            int runs = 0;
            for (const TWatchedRun* other = Innermost; other; other = other->caller)
                runs += &other->program == &run->program;
            if (!run->verdict && runs >= leastRuns) worst = &run->program, leastRuns = runs;
        }
        if (worst) Convict(*worst, TooDeepVerdict);
    }

    void Convict(const TLinkedCode& program, const char16_t* verdict) {
        for (TWatchedRun* run = Innermost; run; run = run->caller)
            if (&run->program == &program && !run->verdict) run->verdict = verdict;
        AnyVerdict = true;
    }

    // Whether a verdict stands on this run or one around it: on the given program, or on any.
    bool HasVerdict(const TWatchedRun* run, const TLinkedCode* program = nullptr) const {
        for (; AnyVerdict && run; run = run->caller)
            if (run->verdict && (!program || &run->program == program)) return true;
        return false;
    }
};

namespace {

thread_local TRunNest threadNest;

}  // namespace

TWatchedRun::TWatchedRun(const TLinkedCode& program) : nest(threadNest), program(program), caller(nest.Innermost) {
    if (!caller) {
        const bool hurried = threadCycle && threadCycle->timeVerdicts >= TimeVerdictsInCycle;
        const nanoseconds allowance = nanoseconds(MaxRunTime) / (hurried ? HurriedShare : 1);
        nest = {.Hurried = hurried, .Allowance = allowance, .Deadline = allowance};
    } else {
        nest.CheckTime();  // what the caller has used so far is not charged to this run
        began = nest.Used;
        const bool full = nest.Depth >= MaxRunDepth + SpareRunDepth;
        if (nest.Depth >= MaxRunDepth && !nest.HasVerdict(caller))
            nest.ConvictDeepest(1);
        else if (full)
            nest.ConvictDeepest(2);  // a second program that calls itself
        mayBegin = !full && !nest.BrokenOff && !nest.HasVerdict(caller, &program);
    }
    nest.Innermost = this;
    ++nest.Depth;
}

TWatchedRun::~TWatchedRun() {
    nest.Innermost = caller;
    --nest.Depth;
}

bool TWatchedRun::MayGoOn() {
    nest.CheckTime();
    if (!verdict) return !nest.BrokenOff;
    if (nest.HasVerdict(caller, &program)) return false;
    throw ERunaway(QString::fromUtf16(verdict));
}

TWatchedCycle::TWatchedCycle() : outer(std::exchange(threadCycle, this)) {}

TWatchedCycle::~TWatchedCycle() {
    threadCycle = outer;
}

void ShowProgramMessage(const QString& text) {
    const int count = threadNest.Innermost ? ++threadNest.Messages : 0;
    if (count <= MaxRunMessages)
        ShowEngineMessage(text);
    else if (count == MaxRunMessages + 1)
        ShowEngineMessage(u"Слишком много сообщений от калькулятора, остальные пропущены"_s);
}
