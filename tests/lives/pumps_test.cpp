// A pneumatic pump of one chamber, whose four valves and four signals hang on a cabinet. It "runs" while a valve is
// open.
#include <gtest/gtest.h>

#include "blocks/cement/machines/chamber_pump.h"
#include "lives/wired_life.h"

namespace {

class TPumpLife final : public TWiredLife {
public:
    explicit TPumpLife(const TFate& fate) : TWiredLife(fate, true, true) {
        QStringList lines{u"\n    Pump : PPKN1 upper"_s, u".MaxTLoading = 9000"_s, u".MaxTUnloading = 5000"_s};
        for (int n = 1; n <= 3; ++n) lines << u">%1 = %2"_s.arg(n).arg(In(n));
        for (int n = 1; n <= 4; ++n) lines << u">%1 = %2"_s.arg(n + 4).arg(Out(n));
        Plant += lines.join(u"\n      "_s);
        Can(u"somebody starts it"_s, 5, [this] { Command(true); });
        Can(u"somebody stops it"_s, 4, [this] { Command(false); });
        Fails(u"its pipe is blocked"_s, 3, blocked);
    }

private:
    void Served() override {
        TWiredLife::Served();
        pump = &Block<TPKN1>(u"A.Pump"_s);
        openAt = 0;
        Order(false);
    }
    void Command(bool on) {
        if (!ServerRuns()) return;
        if (!on || pump->CurPhase == TPKN1::stopped) Order(on);  // it takes no start while it empties its chamber
        empties = !on;
        if (pump->CurPhase == TPKN1::stopped) openAt = 0;  // a stop is seen as its last phase for a cycle
        pump->Set<&TPKN1::Command>(on ? 1 : 2);
    }
    void StopAgain() override { Command(false); }

    void Machine() override {
        if (ServerRuns() && pump->CurPhase == TPKN1::stopped) empties = false;
        if (empties) OrderMove();
        const bool inlet = Voltage(1), outlet = Voltage(2) && Now() >= blocked;
        if (inlet) level = std::min(level + 2, 1000);
        if (outlet && pressure > 50) level = std::max(level - 4, 0);
        pressure += Voltage(3) * 4 - Voltage(4) * 6 - (outlet && level == 0) * 10 - inlet * 10;
        pressure = std::clamp(pressure, 0, 500);
        if (Voltage(1) || Voltage(2) || Voltage(3) || Voltage(4)) openAt = Now();
        Signal(1, pressure < 80), Signal(2, pressure > 400), Signal(3, level > 950);
    }
    TSight Look() const override {
        const bool open = Voltage(1) || Voltage(2) || Voltage(3) || Voltage(4);
        if (!ServerRuns()) return {.Driven = open, .Runs = open, .Reached = false, .Known = false};
        // All are shut for a moment between two chambers, and after a blink of the power until the next one.
        const bool works = pump->CurPhase != TPKN1::stopped, pumps = open || (works && openAt && Now() - openAt < 1000);
        return {pumps, pumps, works ? shRunning : shStanding, pump->CementInVlvAlarm, Wired(), Wired() && pump->Ok};
    }

    int level = 0, pressure = 0;
    bool empties = false;
    quint32 blocked = 0, openAt = 0;
    TPKN1* pump = nullptr;
};

}  // namespace

TEST(Lives, PumpInCabinet) {
    LiveAll<TPumpLife>({u"Model 2; 3.1 somebody starts it; 21.23-49.16 the cabinet has no power"});
}
