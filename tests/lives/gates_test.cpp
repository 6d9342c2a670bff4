// Gate valves: a spring against air, a motor between two contactors, or a motor against a spring. "Runs" is "open"
// here.
#include <gtest/gtest.h>

#include "lives/drive_life.h"

namespace {

class TGateLife final : public TDriveLife {
public:
    TGateLife(const TFate& fate, bool inCabinet) : TDriveLife(fate, inCabinet, true) {
        GoesOn = true;
        constexpr quint8 outTypes[] = {otSolenoid, otReversing, otTwoPulses, otBernard};
        outTyp = outTypes[Some(u"OutTyp"_s, 0, 3)];  // with one push for both ways nobody could say where it goes
        const int controlTime = Some(u"CTm"_s, 300, 800);
        StaysForRepair = outTyp != otBernard;
        travel = controlTime * Some(u"Travel"_s, 30, 80) / 100;
        springTime = std::min(controlTime / 10, travel);
        Drive(u"PVLV2"_s,
              Outputs(outTyp) + QStringList{u".CTm = %1"_s.arg(controlTime), u".TMB = %1"_s.arg(controlTime / 5),
                                            u".TOff = 100"_s, u".ImpulsTime = %1"_s.arg(Some(u"ImpulsTime"_s, 20, 50)),
                                            u">S0 = "_s + In(1), u">S1 = "_s + In(2)});
        Fails(u"there is no air"_s, 2, idle);
        Fails(u"the switch \"closed\" sticks"_s, 1, sticks[0]);
        Fails(u"the switch \"open\" sticks"_s, 1, sticks[1]);
    }

private:
    void Turn() override {
        const bool out0 = Voltage(1), out1 = Voltage(2);
        switch (outTyp) {
            case otSolenoid: way = out0 ? 1 : -1; break;
            case otReversing: way = out1 - out0; break;
            case otTwoPulses: way = out0 ? -1 : out1 ? 1 : way; break;
            default: way = !out0 ? -1 : out1;  // out0 holds it against its spring
        }
        const bool sprung = outTyp == otSolenoid || outTyp == otBernard, works = Powered() && Now() >= idle;
        if ((!works && (out0 || out1)) || (ServerRuns() && Unit->GS && !Wired())) moved = false;
        if (!works && outTyp == otTwoPulses) way = 0;
        const int step = works ? way : sprung ? -1 : 0;
        position = std::clamp(position + (step < 0 && sprung ? -travel / springTime : step), 0, travel);
        const bool atEnd = position == (way < 0 ? 0 : travel);
        if (works && way != 0 && atEnd) moved = true;
        if (atEnd && !sprung && outTyp != otReversing) way = 0;  // its end switch stops the motor
        const bool ends[] = {position == 0, position == travel};
        for (int n = 0; n < 2; ++n) {
            if (Now() >= sticks[n]) felt[n] = ends[n];
            Signal(n + 1, felt[n]);
        }
        // A new server believes them.
        if (ServerRuns() && Unit->Mode == umStart && Now() < std::max(sticks[0], sticks[1])) Order(felt[1]);
    }

    // What is shown as closed must be closed, and what is shown as open wide open.
    TSight Look() const override {
        const bool closed = ServerRuns() && Shown() == shStanding;
        TSight sight = See(way > 0, closed ? position > 0 : position == travel);
        if ((position > 0 && position < travel) || !moved) sight.On = !sight.Runs;  // it is neither, or nobody knows
        if (Now() < idle || OutOfOrder()) sight.Reached = sight.Known = false;
        if (OutOfOrder()) sight.Shown = shOnItsWay;  // nobody goes by that
        if (Now() < std::max(sticks[0], sticks[1])) sight.Known = false;
        return sight;
    }

    quint8 outTyp;
    int travel, springTime, position = 0, way = 0;
    bool moved = true;  // when it was last driven
    bool felt[2]{};
    quint32 idle = 0, sticks[2]{};
};

}  // namespace

TEST(Lives, Gate) {
    LiveAll<TGateLife>({u"3.1 «Включить»; 13 «Включить»; 23 «Выключить»; 33 «Выключить»"}, false);
}
TEST(Lives, GateInCabinet) {
    LiveAll<TGateLife>(
        {u"OutTyp 1; 3.1 «Включить»; 13 «Включить»; 23 «Выключить»; 33 «Выключить»",
         u"CTm 652; 23.69-51.22 the switch \"open\" sticks; 24.4 «Включить»; 30.51-30.67 the server is started anew; "
         u"32.91-32.98 the cabinet has no power",
         u"OutTyp 2; 7-38.27 the cabinet has no power; 32 «Включить»; 33.9 «Выключить»; 82.6 «Выключить»"},
        true);
}
