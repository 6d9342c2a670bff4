#include "lives/life.h"

#include <gtest/gtest.h>
#include <iostream>
#include <map>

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

// ── What a life has in store ────────────────────────────────────────────────────────────────────────────────────────

TFate TFate::Read(QStringView text) {
    TFate fate{.Told = true};
    for (const QString& item : text.toString().split(u"; "_s)) {
        const QString first = item.section(u' ', 0, 0), rest = item.section(u' ', 1);
        const auto time = [&first](int n) { return quint32(qRound(first.section(u'-', n, n).toDouble() * second)); };
        if (first == u"Chance")
            fate.Chance = rest.toUInt();
        else if (first[0].isDigit())
            fate.Events.push_back({time(0), time(1), rest});
        else
            fate.Machine[first] = rest.toInt();
    }
    return fate;
}

QString TFate::Text() const {
    QStringList items;
    if (Chance) items << u"Chance %1"_s.arg(Chance);
    for (const auto& [name, value] : Machine) items << name + u" %1"_s.arg(value);
    const auto time = [](quint32 ticks) { return QString::number(ticks / double(second), 'g', 9); };
    for (const TEvent& event : Events)
        items << time(event.At) + (event.Until ? u'-' + time(event.Until) : QString()) + u' ' + event.Deed;
    return items.join(u"; "_s);
}

QString TFate::Names() const {
    QStringList names;
    for (const TEvent& event : Events) names << event.Deed;
    names.sort();
    names.removeDuplicates();
    return names.join(u"; "_s);
}

int TLife::Some(const QString& name, int plainest, int most) {
    const auto told = fate.Machine.find(name);
    if (told != fate.Machine.end()) return ++answered, told->second;
    if (fate.Told) return plainest;
    return fate.Machine[name] = Draw(plainest, most);
}

// Chance begins anew at each moment, or one more question would change all that follows.
int TLife::Any(int from, int to) {
    if (std::exchange(askedAt, Now()) != Now()) random.seed(fate.Chance + Now());
    return Draw(from, to);
}

void TLife::DrawEvents() {
    // Many things happen at once, and some only after all has settled.
    const auto time = [this] {
        const int longest[] = {20, 200, 1000, 4000};
        return slowness * quint32(Draw(1, longest[Draw(0, 3)]));
    };
    // In a life that is compared each thing mostly has its time, and only where that is asked for something fails.
    const auto pause = [&] { return IsCompared() && Draw(0, 4) ? slowness * quint32(Draw(1000, 3000)) : time(); };
    const bool ordinary = qgetenv("STORIES") == "ordinary";
    std::vector<int> weights;
    for (const TDeed& deed : deeds) weights.push_back(ordinary && deed.Fault ? 0 : deed.Weight);
    std::discrete_distribution<size_t> chosen(weights.begin(), weights.end());
    quint32 at = 3 * second;
    for (int n = Draw(3, 30); n > 0; --n) {
        const TDeed& deed = deeds[chosen(random)];
        if (!deed.Lasts)
            at += CycleTicks - at % CycleTicks;  // two orders in one cycle would have no order between them
        fate.Events.push_back({at, deed.Lasts ? at + time() : 0, deed.Name});
        at += pause();
    }
    fate.Told = true;
}

void TLife::Note(const QString& text) {
    history += u"\n%1 s  %2"_s.arg(Now() / double(second), 7, 'f', 2).arg(text);
}

void TLife::Tell(const QString& name, const QString& value) {
    if (std::exchange(noted[name], value) != value) Note(u"    %1: %2"_s.arg(name, value));
}

std::optional<QString> TLife::Live() {
    const TSteppedClock clock;
    if (!fate.Told)
        DrawEvents();
    else if (answered < fate.Machine.size())
        return u"The machine knows nothing of a choice that is told"_s;
    const TMessageScope unheard([](const QString&) {});
    const TLogScope unlogged([](const QString&, quint8) {});
    StartServer();
    quint32 end = 0;
    for (const TEvent& event : fate.Events) end = std::max({end, event.At, event.Until});
    auto next = fate.Events.begin();
    for (; Now() < end + slowness * (notice + 10 * second); TSteppedClock::Tick += slowness) {
        for (; next != fate.Events.end() && next->At <= Now(); ++next) {
            const auto deed = std::ranges::find(deeds, next->Deed, &TDeed::Name);
            if (deed == deeds.end()) return u"There is no such deed: "_s + next->Deed;
            Note(deed->Name + (deed->Lasts ? u", for %1 s"_s.arg((next->Until - next->At) / double(second)) : u""_s));
            if (deed->Lasts || (ServerRuns() && Now() - serverBack >= opening)) deed->Do(next->Until);
        }
        Work();
        Serve();
        const auto breach = Judge();
        if (breach && !IsCompared()) return breach;
        if (breach) Tell(u"judge"_s, *breach);
    }
    return {};
}

// ── The server ──────────────────────────────────────────────────────────────────────────────────────────────────────

void TLife::StartServer() {
    project.SimulateOnSU = true;
    project.NodeRole = nrClient;
    LoadPlantText(project, Plant.split(u'\n'), u"life"_s);
    project.NodeRole = nrRunner;
    project.SimPrj = Simulates;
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
    if (std::exchange(wanted, on) != on) settled = false;
    heard = last.Known;
    fell = false;
    failing = 0;  // an older alarm says nothing of it
    (on ? startedAt : stoppedAt) = Now();
}

void TLife::OrderMove() {
    startedAt = Now();
    wanted = false;
}

bool TLife::Persists(quint32& since, bool holds) {
    if (!holds)
        since = 0;
    else if (since == 0)
        since = Now();
    return since != 0 && Now() - since > notice;
}

void TLife::Describe(const TSight& sight) {
    static const QString shown[] = {u"standing"_s, u"on its way"_s, u"running"_s};
    QStringList text{sight.Runs ? u"runs"_s : u"stands"_s};
    if (sight.Driven != sight.Runs) text << (sight.Driven ? u"driven"_s : u"not driven"_s);
    text << u"shown "_s + shown[sight.Shown];
    if (sight.Alarm) text << u"alarm %1"_s.arg(sight.Alarm);
    if (sight.Mode) text << u"mode %1"_s.arg(sight.Mode);
    if (sight.On && *sight.On != sight.Runs) text << u"taken for the opposite"_s;
    if (!sight.Known) text << (sight.Reached ? u"nobody can know"_s : u"out of reach"_s);
    Tell(u"the machine"_s, text.join(u", "_s));
}

std::optional<QString> TLife::Judge(const TSight& sight) {
    const TSight before = std::exchange(last, sight);
    if (sight != before) Describe(sight);
    if (before.Reached && !sight.Reached) Lose();
    if (!sight.Reached) disturbedAt = Now();

    if (sight.Driven && !before.Driven && !MayStart()) return u"Law 1: it starts, and nobody has ordered that"_s;
    // Once a start has failed, or it has fallen off, it waits for another order.
    const bool failed = sight.Alarm && !sight.Driven && !GoesOn;
    if (Persists(failing, failed) || (failed && sight.Shown == shStanding)) wanted = false;

    if (before.Runs && !sight.Runs && wanted && sight.Shown == shRunning) fell = true;
    if (sight.Runs || sight.Alarm) fell = false;
    if (Persists(untold, fell && sight.Known)) return u"Law 1: it has fallen off, and no alarm tells it"_s;

    const bool goesOn = sight.Driven && !wanted && sight.Reached;
    if (Persists(runningOn, goesOn)) return u"Law 2: it was stopped, and goes on"_s;
    if (goesOn) HelpStop(sight);

    const bool right = sight.Shown == (sight.Runs ? shRunning : shStanding);
    if (Persists(shownWrong, !right && !sight.Alarm && sight.Known))
        return sight.Runs ? u"Law 3: it runs, and is not shown so"_s : u"Law 3: it stands, and is not shown so"_s;

    const bool asOrdered = sight.Known && !sight.Alarm && sight.Runs == wanted,
               taken = sight.On.value_or(sight.Runs) == sight.Runs;
    if (std::exchange(settled, asOrdered && taken) && asOrdered && !taken)
        return u"Law 4: it stays as it was ordered, and others take it for the opposite"_s;
    const bool idle = wanted && heard && sight.Known && !sight.Alarm && sight.Shown == shStanding;
    if (Persists(refused, idle && !sight.Runs)) return u"Law 5: it was started, and nothing happens"_s;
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

void LiveAll(const TChosen& chosen, const std::function<std::unique_ptr<TLife>(const TFate&)>& make) {
    RegisterBlocks();
    std::vector<TFate> fates;
    const QString life = qEnvironmentVariable("LIFE");
    const int first = life.toInt(), lives = qEnvironmentVariableIntValue("LIVES");
    if (first || lives)
        for (int n = 0; n < std::max(lives, 1); ++n) fates.push_back({.Chance = quint32(std::max(first, 1) + n)});
    else if (!life.isEmpty())
        fates.push_back(TFate::Read(life));
    else
        std::ranges::transform(chosen, std::back_inserter(fates), TFate::Read);

    std::map<QString, int> breaches;  // how often each has come, by its law and the names of its events
    for (TFate& fate : fates) {
        std::unique_ptr<TLife> life;
        const auto breach = [&](const TFate& lived) { return (life = make(lived))->Live(); };
        const bool broken = breach(fate).has_value();
        if (TLife::IsCompared())
            std::cout << "LIFE " << life->Fate().Text().toStdString() << life->Story().toStdString() << std::endl;
        if (!broken) continue;
        const quint32 seed = fate.Chance;
        fate = life->Fate();
        const auto without = [&](const auto& leaveOut) {  // what the breach does not need
            TFate fewer = fate;
            leaveOut(fewer);
            if (breach(fewer)) fate = fewer;
        };
        without([](TFate& fewer) { fewer.Chance = 0; });
        for (size_t i = fate.Events.size(); i-- > 0;)
            without([i](TFate& fewer) { fewer.Events.erase(fewer.Events.begin() + qptrdiff(i)); });
        for (const auto& [name, value] : std::map(fate.Machine))
            without([&name](TFate& fewer) { fewer.Machine.erase(name); });
        const QString what = *breach(fate);
        if (breaches[what + u": "_s + fate.Names()]++ == 0)
            ADD_FAILURE() << "LIFE=" << seed << ": " << what.toStdString() << '\n'
                          << fate.Text().toStdString() << '\n'
                          << life->Story().toStdString();
    }
    for (const auto& [what, times] : breaches) std::cout << times << " × " << what.toStdString() << '\n';
}
