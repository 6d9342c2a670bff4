#include "night/walk.h"

#include <csignal>
#include <execinfo.h>
#include <malloc.h>
#include <set>
#include <unistd.h>

#include <QApplication>
#include <QElapsedTimer>
#include <QMessageBox>

#include "base/disk_file.h"
#include "exchange/data_cache.h"
#include "plant/plant_text.h"

namespace {

constexpr double growthLimit = 0.10, megabyte = 1024 * 1024;
constexpr int engineersLevel = smSimulate;  // opens every dialog of a form

char presentVisit[1024];

[[maybe_unused]] void TellOfCrash(int signal) {
    dprintf(STDOUT_FILENO, "CRASH (signal %d) at: %s\n", signal, presentVisit);
    void* calls[64];
    backtrace_symbols_fd(calls, backtrace(calls, std::size(calls)), STDOUT_FILENO);
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

double ResidentBytes() {
    return ReadWholeFile(u"/proc/self/statm"_s).split(' ').at(1).toDouble() * getpagesize();
}

double HeapBytes() {
    const auto heap = mallinfo2();
    return double(heap.uordblks + heap.hblkhd);
}

// "CLASS: step > step", indented below the window that it is opened from.
std::deque<TVisit> ParseVisits(const QStringList& lines) {
    std::deque<TVisit> visits;
    std::vector<const TVisit*> above;
    for (const QString& line : lines) {
        const QString text = line.trimmed();
        if (text.isEmpty() || text.startsWith(u'#')) continue;
        above.resize(size_t(line.indexOf(text) / 2));
        visits.push_back({text.section(u':', 0, 0), text.section(u':', 1).trimmed().split(u" > "_s),
                          above.empty() ? nullptr : above.back()});
        above.push_back(&visits.back());
    }
    return visits;
}

// The log tells what really came for each line, which a "*" leaves open.
void LogWindow(const TVisit& visit, const QWidget& window) {
    std::fprintf(stderr, "Window: %s \"%s\" by %s\n", qUtf8Printable(ClassOf(window)),
                 qUtf8Printable(window.windowTitle()), qUtf8Printable(visit.Name()));
}

class TNightWalk {
public:
    TNightWalk(const TNightProgram& program, const TNightWorks& works, const TNightOptions& options)
        : program(program), options(options), server(works) {}

    bool Run() {
        Serve(svUsual);
        ReadTable();
        double first = 0, last = 0;
        for (int round = 0; round < options.Rounds; ++round) {
            WalkRound(round);
            last = ResidentBytes();
            if (round == 0) first = last;
        }
        TellOfCosts();
        std::printf("%zu windows, %d rounds, %d restarts of the server, no crash, %zu windows failed.\n", visits.size(),
                    options.Rounds, restarts, failed.size());
        std::printf("Memory: %.1f MB after the first round, %.1f MB at the end: %+.1f %% (limit %.0f %%).\n",
                    first / megabyte, last / megabyte, (last / first - 1) * 100, growthLimit * 100);
        return failed.empty() && last <= first * (1 + growthLimit);
    }

private:
    struct TOpen {
        const TVisit* Visit;
        TWindowPtr Window;
        TWindowList Before;
    };

    void ReadTable() {
        QStringList lines = ReadLines(options.Table);
        InWindowThread([&] { lines += program.DerivedLines(lines); });
        WaitUntilIdle();
        table = ParseVisits(lines);
        InWindowThread([&] {
            for (QWidget* window : QApplication::topLevelWidgets())
                if (!window->isModal() && window->windowType() != Qt::Popup) standing << window;
        });
        for (const TVisit& visit : table)
            if (visit.Name().contains(options.Only)) visits.push_back(&visit);
    }

    void WalkRound(int round) {
        QElapsedTimer time;
        time.start();
        for (int place = 0; const TVisit* visit : visits) {
            const bool killed = place % options.Rounds == round;
            const bool changed = (place + options.Rounds / 2) % options.Rounds == round;
            if (killed) Try(*visit, {svUsual});
            if (changed) Try(*visit, {svChanged, svUsual});
            if (!killed && !changed) Try(*visit, {});
            ++place;
        }
        CloseDownTo(nullptr);
        std::printf("Round %3d: %5.1f s, resident %.1f MB, heap in use %.2f MB\n", round + 1,
                    double(time.elapsed()) / 1000, ResidentBytes() / megabyte, HeapBytes() / megabyte);
    }

    // A window has a second chance, since the question of a new shift may come between.
    void Try(const TVisit& visit, std::initializer_list<TServed> comebacks) {
        if (failed.contains(&visit)) return;
        qstrncpy(presentVisit, qUtf8Printable(visit.Name()), sizeof presentVisit);
        for (const bool isLastChance : {false, true}) try {
                QElapsedTimer time;
                time.start();
                Reach(visit);
                seconds[&visit] += double(time.nsecsElapsed()) / 1e9;
                for (const TServed served : comebacks) Restart(served);
                return;
            } catch (const EError& e) {
                std::printf("%s %s\n    %s\n", isLastChance ? "FAILED" : "Again:", presentVisit,
                            qUtf8Printable(e.Message));
                if (isLastChance) failed.insert(&visit);
                CloseDownTo(nullptr);
            }
    }

    // ── Opening and closing

    // Closes what does not lead to the window, and opens what does.
    void Reach(const TVisit& visit) {
        const auto isShown = [this](const TVisit* wanted) {
            const auto found = std::ranges::find(open, wanted, &TOpen::Visit);
            bool shown = false;
            if (found != open.end()) InWindowThread([&] { shown = found->Window && found->Window->isVisible(); });
            return shown;
        };
        if (visit.Above && !isShown(visit.Above)) Reach(*visit.Above);
        CloseDownTo(visit.Above);
        Open(visit);
    }

    void CloseDownTo(const TVisit* kept) {
        while (!open.empty() && open.back().Visit != kept) open.pop_back();
        TWindowList windows = standing;
        if (!open.empty()) windows += open.back().Before + TWindowList{open.back().Window};
        if (!CloseAllBut(windows)) throw EError(u"a window does not close"_s);
    }

    void Open(const TVisit& visit) {
        TOpen opened{&visit, {}, {}};
        InWindowThread([&] {
            for (const TWindowPtr& window : std::as_const(standing)) {
                if (window && ClassOf(*window) == visit.Class)
                    window->close();
                else
                    opened.Before << window;
            }
            opened.Before += ShownWindows();
        });
        const TWindowPtr from = open.empty() ? program.Main.get() : open.back().Window.data();
        const auto inFront = [&] {
            QWidget* newest = UppermostBut(opened.Before);
            return newest ? newest : from.data();
        };
        for (const QString& step : visit.Steps) {
            const TStepKind& kind = program.Steps.at(step.section(u' ', 0, 0));
            if (!DoWhenPossible([&] { return inFront() ? kind(*inFront(), step.section(u' ', 1)) : TDeed(); }))
                Fail(u"cannot "_s + step, inFront);
            WaitUntilIdle();
        }
        const auto hasCome = [&] {
            for (const TWindowPtr& window : ShownWindows()) {
                const bool fits =
                    visit.Class == u"*" ? !qobject_cast<QMessageBox*>(window) : IsOfClass(*window, visit.Class);
                if (fits && !opened.Before.contains(window)) opened.Window = window;
            }
            return !opened.Window.isNull();
        };
        if (!WaitUntil(hasCome, 8)) Fail(visit.Class + u" does not come"_s, inFront);
        WaitUntilIdle();
        bool isShown = false;
        InWindowThread([&] {
            isShown = opened.Window && opened.Window->isVisible();
            if (isShown && logged.insert(&visit).second) LogWindow(visit, *opened.Window);
        });
        if (!isShown) Fail(u"the window has gone by itself"_s, inFront);
        open.push_back(opened);
    }

    [[noreturn]] static void Fail(QString text, const std::function<QWidget*()>& inFront) {
        InWindowThread([&] { text += u"; in front is "_s + (inFront() ? Describe(*inFront()) : u"nothing"_s); });
        throw EError(text);
    }

    // ── The server

    void Serve(TServed served) {
        server.Start(served);
        if (!WaitUntil([this] { return program.Cache(); })) throw EError(u"the program does not start"_s);
        InWindowThread([this] { program.Cache()->Start(); });
        if (!WaitUntil([this] { return bool(program.Cache()->Session()); })) throw EError(u"the link does not come"_s);
        Order(u"SYSTEM.SecureMode", engineersLevel);
        Order(u"K1.Line.Orders.Run", true);
        WaitUntilIdle();
    }

    // Where the project has such a field.
    void Order(QStringView path, double value) {
        const auto isAnswered = std::make_shared<bool>(false);
        InWindowThread([&] {
            TClientDataCache& cache = *program.Cache();
            const int tag = cache.Session() ? cache.Session()->Find(path) : -1;
            *isAnswered = tag < 0;
            if (tag < 0) return;
            cache.WriteData(tag, TFieldValue::Of(cache.Session()->Info(tag).Kind, value));
            cache.Send({qApp, [isAnswered](const TWriteResult&) { *isAnswered = true; }});
        });
        if (!WaitUntil([&] { return *isAnswered; })) throw EError(u"no answer for "_s + path.toString());
    }

    void Restart(TServed served) {
        server.Kill();
        ++restarts;
        const bool isNoticed = WaitUntil([this] { return !program.Cache()->Session(); });
        // Fast motion: stopped and started, the link does not wait its five seconds for the next attempt.
        InWindowThread([this] { program.Cache()->Stop(); });
        Serve(served);
        if (!isNoticed) throw EError(u"the loss of the link is not noticed"_s);
    }

    void TellOfCosts() {
        std::vector<const TVisit*> slowest = visits;
        std::ranges::sort(slowest, std::greater(), [this](const TVisit* visit) { return seconds[visit]; });
        std::puts("The slowest to open, with the closing of the one before:");
        for (const TVisit* visit : std::span(slowest).first(std::min<size_t>(slowest.size(), 8)))
            std::printf("%7.0f ms  %s\n", seconds[visit] * 1000 / options.Rounds, qUtf8Printable(visit->Name()));
    }

    const TNightProgram& program;
    const TNightOptions& options;
    TNightServer server;
    std::deque<TVisit> table;
    std::vector<const TVisit*> visits;
    TWindowList standing;     // what the program has from its start and may show by itself
    std::vector<TOpen> open;  // each was opened from the one before
    std::set<const TVisit*> logged, failed;
    std::map<const TVisit*, double> seconds;
    int restarts = 0;
};

}  // namespace

QString TVisit::Name() const {
    return (Above ? Above->Name() + u" / "_s : QString()) + Steps.join(u" > ");
}

bool WalkTheNight(const TNightProgram& program, const TNightWorks& works, const TNightOptions& options) {
#ifndef __SANITIZE_ADDRESS__  // which tells more
    for (const int signal : {SIGSEGV, SIGABRT, SIGBUS, SIGFPE}) std::signal(signal, TellOfCrash);
#endif
    try {
        return TNightWalk(program, works, options).Run();
    } catch (const EError& e) {
        std::printf("FAILED %s\n", qUtf8Printable(e.Message));
        return false;
    }
}
