#include "lives/life.h"

#include <gtest/gtest.h>
#include <iostream>
#include <map>
#include <numeric>

#include "base/log.h"
#include "blocks/register.h"
#include "engine/image.h"
#include "engine/line_work.h"
#include "plant/plant_text.h"

namespace {

constexpr quint32 second = 100;
constexpr quint32 notice = 20 * second;   // a module that has failed may be asked only every ten seconds
constexpr quint32 onItsWay = 2 * second;  // a start may still come so long after it was ordered
constexpr quint32 opening = second / 2;   // a server that has just started hears nobody

}  // namespace

TFate TLife::Fate() {
    // Many things happen at once, and some only after all has settled.
    const auto time = [this] {
        const int longest[] = {20, 200, 1000, 4000};
        return slowness * quint32(Any(1, longest[Any(0, 3)]));
    };
    std::vector<int> weights;
    for (const TDeed& deed : deeds) weights.push_back(deed.Weight);
    std::discrete_distribution<size_t> chosen(weights.begin(), weights.end());
    TFate fate;
    quint32 at = 3 * second;
    for (int n = Any(3, 30); n > 0; --n) {
        const size_t deed = chosen(random);
        const bool lasts = deeds[deed].Lasts;
        if (!lasts) at += CycleTicks - at % CycleTicks;  // two orders in one cycle would have no order between them
        fate.push_back({at, lasts ? at + time() : 0, deed});
        at += time();
    }
    return fate;
}

QString TLife::Names(const TFate& fate) const {
    QStringList names;
    for (const TEvent& event : fate) names << deeds[event.Deed].Name;
    names.sort();
    names.removeDuplicates();
    return names.join(u"; "_s);
}

void TLife::Note(const QString& text) {
    history += u"\n%1 s  %2"_s.arg(Now() / double(second), 7, 'f', 2).arg(text);
}

std::optional<QString> TLife::Live(const TFate& fate) {
    const TSteppedClock clock;
    const TMessageScope unheard([](const QString&) {});
    const TLogScope unlogged([](const QString&, quint8) {});
    StartServer();
    quint32 end = 0;
    for (const TEvent& event : fate) end = std::max({end, event.At, event.Until});
    auto next = fate.begin();
    for (; Now() < end + slowness * (notice + 10 * second); TSteppedClock::Tick += slowness) {
        for (; next != fate.end() && next->At <= Now(); ++next) {
            const TDeed& deed = deeds[next->Deed];
            Note(deed.Lasts ? u"%1, for %2 s"_s.arg(deed.Name).arg((next->Until - next->At) / double(second))
                            : deed.Name);
            if (deed.Lasts || (ServerRuns() && Now() - serverBack >= opening)) deed.Do(next->Until);
        }
        Work();
        Serve();
        if (const auto breach = Judge()) return breach;
    }
    return {};
}

// ── The server ──────────────────────────────────────────────────────────────────────────────────────────────────────

void TLife::StartServer() {
    project.SimulateOnSU = true;
    project.NodeRole = nrClient;
    LoadPlantText(project, Plant.split(u'\n'), u"life"_s);
    project.NodeRole = nrRunner;
    cycle.emplace(project);
    if (!kept.isEmpty()) project.TakeSettings(kept);
    Served();
}

void TLife::StopServer(quint32 until) {
    if (!cycle) return;
    kept = WriteSettingsImage(project, true);
    cycle.reset();
    project.Clear();
    serverBack = until;
    fell = false;  // the next one finds the machine as it stands
}

void TLife::Serve() {
    if (!cycle && Now() >= serverBack) StartServer();
    if (!cycle) return;
    const TProjectDataLock locked(project);
    if (CycleComes())
        cycle->Step();
    else
        DoLineWork();
}

// ── The judge ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TLife::Order(bool on) {
    wanted = on;
    fell = false;
    failing = 0;  // an older alarm says nothing of it
    (on ? startedAt : stoppedAt) = Now();
}

void TLife::OrderMove() {
    startedAt = Now();
    wanted = false;
}

bool TLife::Lasts(quint32& since, bool holds) {
    if (!holds)
        since = 0;
    else if (since == 0)
        since = Now();
    return since != 0 && Now() - since > notice;
}

void TLife::Describe(const TSight& sight) {
    static const QString shown[] = {u"standing"_s, u"on its way"_s, u"running"_s};
    QString text = sight.Runs ? u"    it runs"_s : u"    it stands"_s;
    if (sight.Driven != sight.Runs) text += sight.Driven ? u" and is driven"_s : u" and is not driven"_s;
    text += u", is shown "_s + shown[sight.Shown];
    if (sight.Alarm) text += u" with alarm %1"_s.arg(sight.Alarm);
    if (!sight.Known) text += sight.Reached ? u", and cannot be known"_s : u", and out of reach"_s;
    Note(text);
}

std::optional<QString> TLife::Judge(const TSight& sight) {
    const TSight before = std::exchange(last, sight);
    if (sight != before) Describe(sight);
    if (before.Reached && !sight.Reached) Lose();
    if (!sight.Reached) disturbedAt = Now();

    if (sight.Driven && !before.Driven && !MayStart()) return u"Law 1: it starts, and nobody has ordered that"_s;
    // Once a start has failed, or it has fallen off, it waits for another order.
    const bool failed = sight.Alarm && !sight.Driven && !GoesOn;
    if (Lasts(failing, failed) || (failed && sight.Shown == shStanding)) wanted = false;

    if (before.Runs && !sight.Runs && wanted && sight.Shown == shRunning) fell = true;
    if (sight.Runs || sight.Alarm) fell = false;
    if (Lasts(untold, fell && sight.Known)) return u"Law 1: it has fallen off, and no alarm tells it"_s;

    const bool goesOn = sight.Driven && !wanted && sight.Reached;
    if (Lasts(runningOn, goesOn)) return u"Law 2: it was stopped, and goes on"_s;
    if (goesOn) HelpStop(sight);

    const bool right = sight.Alarm || sight.Shown == (sight.Runs ? shRunning : shStanding);
    if (Lasts(shownWrong, !right && sight.Known))
        return sight.Runs ? u"Law 3: it runs, and is not shown so"_s : u"Law 3: it stands, and is not shown so"_s;
    return {};
}

bool TLife::MayStart() const {
    const bool justOrdered = startedAt != 0 && Now() - startedAt <= onItsWay;
    return justOrdered || (wanted && (GoesOn || startedAt + onItsWay >= lostAt));
}

// A pulse that went out into a broken line is over when the line is back. Whoever ordered it sees that, unless he is
// told that all is well, and tries again.
void TLife::HelpStop(const TSight& sight) {
    const bool mayBeLost = disturbedAt != 0 && disturbedAt + notice >= stoppedAt;
    const bool isSeen = sight.Alarm || sight.Shown == shRunning;
    if (!mayBeLost || !isSeen || Now() == runningOn || (Now() - runningOn) % (3 * second) != 0) return;
    Note(u"somebody sees that and stops it again"_s);
    StopAgain();
}

// ── Many lives ──────────────────────────────────────────────────────────────────────────────────────────────────────

void LiveAll(TSeeds seeds, const std::function<std::unique_ptr<TLife>(quint32 seed)>& make) {
    RegisterBlocks();
    const int first = qEnvironmentVariableIntValue("LIFE"), lives = qEnvironmentVariableIntValue("LIVES");
    if (first || lives) {
        seeds.resize(size_t(std::max(lives, 1)));
        std::iota(seeds.begin(), seeds.end(), quint32(std::max(first, 1)));
    }
    std::map<QString, int> breaches;  // how often each has come, by its law and the names of its events
    for (const quint32 seed : seeds) {
        std::unique_ptr<TLife> life = make(seed);
        TFate fate = life->Fate();
        if (!life->Live(fate)) continue;
        const auto again = [&](const TFate& other) {
            life = make(seed);
            life->Fate();  // so that chance goes on from the same place
            return life->Live(other);
        };
        for (size_t i = fate.size(); i-- > 0;) {  // what the breach does not need is left out
            TFate fewer = fate;
            fewer.erase(fewer.begin() + qptrdiff(i));
            if (again(fewer)) fate = fewer;
        }
        const QString breach = *again(fate);
        if (breaches[breach + u": "_s + life->Names(fate)]++ == 0)
            ADD_FAILURE() << "LIFE=" << seed << ": " << breach.toStdString() << '\n' << life->Story().toStdString();
    }
    for (const auto& [what, times] : breaches) std::cout << times << " × " << what.toStdString() << '\n';
}
