// A doser line on its own instrument, and one behind a concentrator.
#include <condition_variable>
#include <gtest/gtest.h>
#include <mutex>
#include <thread>

#include "blocks/dosers/driver.h"
#include "engine/data_container.h"
#include "lives/life.h"
#include "ports/null_modem.h"
#include "support/doser_stand_ins.h"

namespace {

// Lets the driver's thread go on only by the life's own clock, so that a life comes out the same each time. In its turn
// the thread stays ahead of the clock by a few characters, since each change between threads costs more than all else.
class TLifeClock final : public TInstrumentClock {
public:
    explicit TLifeClock(std::function<void()> talk) : talk(std::move(talk)) {}

    TTime Now() override { return TSteppedClock::Tick * tick + ahead; }
    bool Pause(TTime time, const std::stop_token& stop) override {
        if (stop.stop_requested()) return false;
        if (time < tick) return Wait(0, stop);  // only for its turn
        ahead += time;
        if (time == TInstrumentLimits().Look && random() % 8 != 0) {
            talk();
            return true;
        }
        return Wait(TSteppedClock::Tick + quint32(std::exchange(ahead, {}) / tick), stop);
    }
    // Until the thread waits for a later moment or has nothing to do: then no request holds the clock.
    static void LetWork(const std::shared_ptr<TLifeClock>& clock) {
        constexpr int owners = 2;
        while (clock.use_count() > owners) {
            const std::optional<quint32> wakesAt = clock->WakesAt();
            if (wakesAt > TSteppedClock::Tick) return;
            if (wakesAt) clock->Resume();
            std::this_thread::yield();
        }
    }

private:
    // A request that is cancelled leaves no moment behind, or the clock would go on without the next one.
    bool Wait(quint32 until, const std::stop_token& stop) {
        const std::stop_callback ends(stop, [this] { Resume(); });
        std::unique_lock locked(lock);
        if (!stop.stop_requested()) wakesAt = until;
        turn.wait(locked, [this] { return !wakesAt; });
        return !stop.stop_requested();
    }
    std::optional<quint32> WakesAt() {
        const std::scoped_lock locked(lock);
        return wakesAt;
    }
    void Resume() {
        const std::scoped_lock locked(lock);
        wakesAt.reset();
        turn.notify_all();
    }

    static constexpr TTime tick{10};
    const std::function<void()> talk;
    std::mutex lock;
    std::condition_variable turn;
    std::optional<quint32> wakesAt;
    TTime ahead{};
    std::minstd_rand random;
};

class TDoserLife final : public TLife {
public:
    TDoserLife(const TFate& fate, bool behindManager) : TLife(fate), behindManager(behindManager) {
        const int feeders = Some(u"Feeders"_s, 1, 3), silence = Some(u"TMdl"_s, 35, 300);
        Plant =
            uR"(controller K1
  aggregate A
    W : PFBData
      @field Stop Bool
      @field Load Float Уставка
      .Load = 5000
    Line : PCrossPort)"_s;
        for (int k = 1; k <= feeders; ++k) Plant += u"\n    F%1 : PFeeder"_s.arg(k);
        Plant += u"\n    D : PDriver\n      .AEDISCR = 1\n      .TMdl = %1"_s.arg(silence < 100 ? 0 : silence);
        Plant += u"\n      >IL0 = A.W.Stop\n      >AISP = A.W.Load"_s;
        for (int k = 1; k <= feeders; ++k) Plant += u"\n      >Feeders%1 = A.F%1"_s.arg(k);
        if (behindManager)
            Plant += u"\n      >LLManager = A.Manager\n      >TrCmd = A.Manager.Command2\n    Manager : PLLDriver"_s;
        Plant += u"\n      >Port = A.Line"_s;
        Machine().Lag = std::max(Some(u"Lag"_s, -100, 100), 0);
        concentrator.ReportedFeeders = feeders;
        pace = Some(u"Pace"_s, 10, 60);

        const auto commands = [this](const QString& name, int weight, TDoserCommand command) {
            Can(u"«%1»"_s.arg(name), weight, [this, command] { Command(command); });
        };
        commands(u"Пуск"_s, 8, dcStart);
        commands(u"Останов"_s, 6, dcStop);
        commands(u"Сброс отказа"_s, 1, dcResetFault);
        commands(u"Сброс массы"_s, 1, dcResetMass);
        commands(u"Переинициализация"_s, 1, dcReinitialise);
        Can(u"the program starts it"_s, 4, [this] { Program(true); });
        Can(u"the program stops it"_s, 4, [this] { Program(false); });
        Can(u"its relay trips"_s, 3, [this] { Trip(); });
        Can(u"somebody stops it at its panel"_s, 2, [this] { Trip(), Machine().Switch(false); });
        Can(u"somebody starts it at its panel"_s, 1, [this] { StartAtPanel(); });
        Lasts(u"an interlock stops it"_s, 3, [this](quint32 until) { interlocked = until + CycleTicks; });
        Lasts(u"it is worked from its panel"_s, 2, [this](quint32 until) {
            if (!ServerRuns()) return;
            stoppedMeanwhile = !driver->ADir && driver->S1 && Now() > tookOverAt + 300;
            Command(dcManual);
            atPanel = until + CycleTicks;
        });
        const auto fails = [this](const QString& name, int weight, quint32& fault) { Fails(name, weight, fault); };
        fails(u"its instrument has no power"_s, 4, dead);
        fails(u"what is said to it gets lost"_s, 2, deaf);
        fails(u"what it says gets lost"_s, 2, mute);
        fails(u"the port is away"_s, 2, away);
    }
    // The driver's thread must not reach for the machine any more.
    ~TDoserLife() override {
        if (ServerRuns()) driver->Set<&TFBObj::Command>(dcReinitialise);
    }

private:
    TStandInLine& Machine() { return behindManager ? static_cast<TStandInLine&>(concentrator) : instrument; }
    const TStandInLine& Machine() const { return const_cast<TDoserLife*>(this)->Machine(); }

    void Served() override {
        driver = &Block<TDriver>(u"A.D"_s);
        driver->Limits.Clock = clock;
        line = &Block<TCrossPort>(u"A.Line"_s);
        line->FarEnd.emplace();
        held.emplace(*driver->Project());
        TakeOver();
        servedAt = Now();
        stoppedMeanwhile = false;
    }
    // Whoever takes it over takes it as he finds it, which may take a while.
    void TakeOver() {
        Order(Machine().Runs);
        tookOverAt = Now();
        takesOver = true;
    }
    quint32 LastFault() const { return std::max({dead, deaf, mute, away, atPanel, tookOverAt}); }

    void Command(TDoserCommand command) {
        if (!ServerRuns()) return;
        if (command == dcStart || command == dcStop) Ordered(command == dcStart);
        driver->Set<&TFBObj::Command>(command);
    }
    void Program(bool on) {
        if (!ServerRuns() || driver->ADir == on) return;
        Ordered(on);
        driver->ADir = on;
    }
    void Ordered(bool on) {
        stoppedMeanwhile = !on;
        loadIsLost = false;
        if (!on || Now() >= std::max(interlocked, atPanel)) Order(on);
    }
    void StopAgain() override { Command(dcStop); }

    // The server stops what it has not ordered, but for a line that it does not know yet.
    void StartAtPanel() {
        if (Now() < LastFault() + 1500 && Now() >= atPanel) return;
        Order(true);
        Machine().Switch(true);
        if (Now() >= atPanel && !(ServerRuns() && driver->ADir)) mustStop = true;
    }
    void Trip() {
        if (!std::exchange(Machine().Runs, false)) return;
        trippedAt = Now();
        Lose();
    }

    void Work() override {
        if (ServerRuns()) {
            held.reset();  // only now may the driver's thread use the port
            TLifeClock::LetWork(clock);
            held.emplace(*driver->Project());
        }
        if (std::exchange(mustStop, false)) Order(false);
        TStandInLine& machine = Machine();
        if (Now() < dead) Trip(), machine.LosePower();
        machine.Work();
        if (!ServerRuns()) return;
        if (driver->ManualMode && Now() >= atPanel) {
            driver->Set<&TFBObj::Command>(dcComputer);
            stoppedMeanwhile ? Order(false) : TakeOver();
        }
        if (takesOver && Now() > LastFault() + 1000) takesOver = false, Order(driver->ADir);
        const bool stops = Now() < interlocked;
        Stop() = stops;
        // Drives that are finding their state may seem to stand, and stop nothing by that.
        if (stops && Now() >= std::max(atPanel, servedAt + 300)) Order(false);
        if (Now() < away && line->FarEnd) line->FarEnd.reset(), line->Close();
        if (Now() >= away && !line->FarEnd) line->FarEnd.emplace();
        behindManager ? TalkAsConcentrator() : Talk();
    }
    TBool& Stop() const { return *static_cast<TBool*>(Block<TFBData>(u"A.W"_s).FieldAddr(1)); }

    void Talk() {
        if (!line->FarEnd) return;
        for (const QByteArray& piece : std::exchange(line->FarEnd->Sent, {})) {
            if (Now() < std::max(dead, deaf)) continue;
            const bool ran = instrument.Runs;
            const QByteArray answer = instrument.Hear(piece.at(0));
            if (instrument.Runs && !ran && !driver->ADir) StartByStop();
            if (Now() >= mute && !answer.isEmpty()) line->FarEnd->Incoming.push_back(answer);
        }
    }
    // One command starts and stops the line. Nothing helps when that trips between the question and the order.
    void StartByStop() {
        if (Now() - trippedAt > quint32(80 + instrument.Lag)) return;
        Order(true);
        mustStop = true;
    }
    void TalkAsConcentrator() {
        if (!line->FarEnd) return;
        for (const QByteArray& frame : std::exchange(line->FarEnd->Sent, {}))
            Now() >= std::max(dead, deaf) ? concentrator.Hear(frame) : void(loadIsLost = true);
        if (Now() % quint32(pace) != 0 || Now() < dead) return;
        const QByteArray report = concentrator.Report();
        if (Now() >= mute) line->FarEnd->Incoming.push_back(report);
    }

    TSight Look() const override {
        TSight sight{.Driven = Machine().Runs, .Runs = Machine().Runs};
        sight.Reached = sight.Known = ServerRuns() && Now() >= std::max({dead, deaf, mute, away, atPanel});
        if (!ServerRuns()) return sight;
        const bool hasItsLoad = loadIsLost || Machine().Load == (behindManager ? 50 : 0x8000 + 5000);
        sight.Shown = !driver->S1 ? shStanding : hasItsLoad && Now() > tookOverAt + 300 ? shRunning : shOnItsWay;
        sight.Alarm = driver->AL_STOP ? 1 : driver->AL_IOFAIL ? 2 : driver->AL_IL ? 3 : 0;
        return sight;
    }

    const bool behindManager;
    int pace = 0;  // of the concentrator's reports
    const std::shared_ptr<TLifeClock> clock = std::make_shared<TLifeClock>([this] { Talk(); });
    TStandInInstrument instrument;
    TStandInConcentrator concentrator;
    std::optional<TProjectDataLock> held;
    TDriver* driver = nullptr;
    TCrossPort* line = nullptr;
    bool takesOver = false, stoppedMeanwhile = false, mustStop = false;
    bool loadIsLost = false;  // perhaps, since the last order: a concentrator does not tell what it has heard
    quint32 servedAt = 0, tookOverAt = 0, trippedAt = 0;
    quint32 interlocked = 0, atPanel = 0, dead = 0, deaf = 0, mute = 0, away = 0;  // each until that tick
};

}  // namespace

TEST(Lives, Doser) {
    LiveAll<TDoserLife>({u"3.1 «Останов»",
                         u"24.91-26.75 its instrument has no power; 26.15-42.98 what is said to it gets lost; 27.5 the "
                         u"program starts it"},
                        false);
}
TEST(Lives, DoserBehindManager) {
    LiveAll<TDoserLife>({u"6.3 the program starts it; 30.3 its relay trips"}, true);
}
