// A random life of one machine: around a served plant people, programs and interlocks give their orders, and whatever
// can fail in a works fails. The machine knows nothing of the block that drives it, and the judge knows three laws:
//
//   1. After any loss nothing starts that nobody has ordered since. What ran and fell off is told as fallen off.
//   2. A stop reaches the output, whatever the block believes of its machine.
//   3. What may be running is never shown as standing, nor the other way round.
//
// Two more hold while nothing fails, for ordinary work must go on:
//
//   4. An order that changes nothing makes nobody believe the opposite for a moment.
//   5. A start is carried out, or something tells why not.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <random>

#include "plant/cycle.h"

enum TShown : quint8 { shStanding, shOnItsWay, shRunning };

// What the judge sees at one moment.
struct TSight {
    bool Driven = false;  // the outputs keep it going
    bool Runs = false;    // it turns, is open or doses; one that nobody can see is judged by its output
    TShown Shown = shStanding;
    int Alarm = 0;                // the number of the one that stands
    bool Reached = true;          // nothing stands between the block and its machine,
    bool Known = true;            // nor between the machine and what the block reads
    std::optional<bool> On = {};  // what programs and interlocks take it for, where it tells them
    int Mode = 0;                 // of its block; no law knows it

    bool operator==(const TSight&) const = default;
};

// One event: what is done, when, and until when, if it is something that lasts.
struct TEvent {
    quint32 At, Until;
    QString Deed;
};

// What sets one life apart: a machine that differs from the plainest one, and what happens to it. Either chance draws
// both, or they are told by name, so that a life stays the same whatever else others may meet one day:
//   OutTyp 3; ImpulsTime 42; 4.2 «Включить»; 5-8.1 the cabinet has no power
struct TFate {
    quint32 Chance = 0;  // what people do by the way follows from it
    bool Told = false;
    std::map<QString, int> Machine = {};
    std::vector<TEvent> Events = {};

    static TFate Read(QStringView text);
    QString Text() const;
    QString Names() const;  // of its events
};

class TLife {
public:
    static constexpr quint32 CycleTicks = 10;

    explicit TLife(const TFate& fate, quint32 slowness = 1) : slowness(slowness), fate(fate), random(fate.Chance) {}
    virtual ~TLife() = default;

    std::optional<QString> Live();  // gives the law that was broken
    const TFate& Fate() const { return fate; }
    static bool IsCompared() { return qEnvironmentVariableIsSet("STORIES"); }  // by tools/compare, which judges none
    QString Story() const { return (IsCompared() ? QString() : Plant) + history; }

protected:
    struct TDeed {
        QString Name;
        int Weight;
        std::function<void(quint32 until)> Do;
        bool Lasts = false, Fault = false;
    };

    int Some(const QString& name, int plainest, int most);  // a choice of the machine
    // One that the judge would often not understand, so that chance leaves it plain where it is judged.
    int Aside(const QString& name, int plainest, int most) {
        return Some(name, plainest, IsCompared() ? most : plainest);
    }
    int Any(int from, int to);  // of the moment
    bool OneIn(int n) { return Any(1, n) == 1; }
    static quint32 Now() { return TSteppedClock::Tick; }
    static bool CycleComes() { return Now() % CycleTicks == 0; }

    // ── What a kind of life brings
    virtual void Served() {}  // a server has started: its blocks are new
    virtual void Work() = 0;  // the machine's 1/100 s
    virtual TSight Look() const { return {}; }
    virtual std::optional<QString> Judge() { return Judge(Look()); }  // one that goes by other laws has its own
    virtual void StopAgain() {}  // somebody sees that his order has got lost with the line or the server
    void Can(const QString& name, int weight, const std::function<void()>& deed) {
        deeds.push_back({name, weight, [deed](quint32) { deed(); }});
    }
    void Lasts(const QString& name, int weight, const std::function<void(quint32 until)>& deed) {
        deeds.push_back({name, weight, deed, true});
    }
    void Lasts(const QString& name, int weight, quint32& until) {
        Lasts(name, weight, [&until](quint32 end) { until = std::max(until, end); });
    }
    void Fails(const QString& name, int weight, auto&& fault) {
        Lasts(name, weight, fault);
        deeds.back().Fault = true;
    }

    // ── What the judge is told
    virtual void Order(bool on);                    // somebody has the right to say so, and has said so
    void OrderMove();                               // it may turn for a while, and then stands where it was ordered
    void Lose() { lostAt = Now(), heard = false; }  // it has fallen off by itself; out of reach tells as much

    bool GoesOn = false;  // after a loss, to where it was ordered before

    bool ServerRuns() const { return cycle.has_value(); }
    template <class T = TFB>
    T& Block(const QString& path) const {
        return dynamic_cast<T&>(*project.FindFBByPath(u"K1."_s + path));
    }

    void Note(const QString& text);
    void Tell(const QString& name, const QString& value);  // notes each change

    QString Plant;  // its text
    bool Simulates = false;

private:
    int Draw(int from, int to) { return std::uniform_int_distribution(from, to)(random); }
    void DrawEvents();
    void StartServer();
    void StopServer(quint32 until);
    void Serve();
    void Describe(const TSight& sight);
    std::optional<QString> Judge(const TSight& sight);
    bool MayStart() const;
    void HelpStop(const TSight& sight);
    static bool Persists(quint32& since, bool holds);  // longer than anything may take to be noticed

    const quint32 slowness;  // how much longer all lasts than with a drive; the cycles get longer too
    TFate fate;
    size_t answered = 0;  // choices of the machine that were told
    std::mt19937 random;
    std::optional<quint32> askedAt;
    std::vector<TDeed> deeds{{u"the server is started anew"_s, 2, [this](quint32 until) { StopServer(until); }, true}};
    QString history;
    std::map<QString, QString> noted;
    TProject project;
    std::optional<TPlantCycle> cycle;
    QByteArray kept;  // over a restart
    quint32 serverBack = 0;

    TSight last;
    bool wanted = false, heard = false, fell = false, settled = false;
    quint32 startedAt = 0, stoppedAt = 0, lostAt = 0, disturbedAt = 0;
    quint32 failing = 0, runningOn = 0, shownWrong = 0, untold = 0, refused = 0;  // since when; 0: it doesn't
};

// Lives the chosen lives of a kind: few, for each run of the tests pays for them, but each has told of a fault whose
// mend was taken back. LIVES=1000 lives as many random ones instead, LIFE=606 that one again. Each different breach is
// told once, with the fewest events that lead to it, as a chosen life would have them; LIFE='3.1 «Включить»' lives
// that.
using TChosen = std::vector<QStringView>;
void LiveAll(const TChosen& chosen, const std::function<std::unique_ptr<TLife>(const TFate&)>& make);
template <class TKind, class... T>
void LiveAll(const TChosen& chosen, const T&... about) {
    LiveAll(chosen, [&](const TFate& fate) { return std::make_unique<TKind>(fate, about...); });
}
