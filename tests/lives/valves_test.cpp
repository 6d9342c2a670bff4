// A regulating valve with its end switches and the sensor of its position.
#include <gtest/gtest.h>

#include "blocks/regulation/regulating_valve.h"
#include "lives/actuator.h"
#include "lives/drive_life.h"

namespace {

class TValveLife final : public TDriveLife {
public:
    TValveLife(const TFate& fate, bool inCabinet) : TDriveLife(fate, inCabinet, true) {
        GoesOn = StaysForRepair = true;
        const QStringList settings{u".TM = %1"_s.arg(TActuator::Travel),
                                   u".LockMode = 0"_s,
                                   u".DB = 3"_s,
                                   u">S0 = "_s + In(1),
                                   u">S100 = "_s + In(2),
                                   u">FB = A.W.Code"_s};
        Drive(u"PIVC"_s, Outputs(otReversing) + settings);
        for (const int percent : {20, 50, 80})
            Can(u"somebody sets %1 %"_s.arg(percent), 4, [this, percent] {
                if (Valve().RegLocked || Valve().Mode < umManual || Interlocked()) return;
                Valve().ADir.Byte = TIVC::pdRegulate;
                Valve().Set<&TIVC::SP>(float(percent) + float(Now() % 900) / 1000);  // the same again is no order
                GoTo(percent * TActuator::Travel / 100);
            });
        Fails(u"the valve is stuck"_s, 1, actuator.Stuck);
    }

private:
    TIVC& Valve() const { return static_cast<TIVC&>(*Unit); }
    void Order(bool open) override { GoTo(open ? TActuator::Travel : 0); }
    void GoTo(int place) {
        if (std::exchange(actuator.Target, place) != place) OrderMove();
        heldAt = 0;
    }

    void Turn() override {
        actuator.Work(Voltage(1), Voltage(2), Powered());
        Code(actuator.Code(6554, 58982));
        Signal(1, actuator.Position == 0);
        Signal(2, actuator.Position == TActuator::Travel);
        // When what held it back has ended, it goes on to what it shows a cycle later.
        if (ServerRuns() && Unit->Mode < umManual) heldAt = Now();
        if (Now() == heldAt + 1) OrderMove();
        if (ServerRuns() && Now() == heldAt + CycleTicks * 3 / 2)
            GoTo(Interlocked() ? 0 : int(Valve().SP * TActuator::Travel / 100));
    }
    TSight Look() const override {
        TSight sight = See(actuator.DrivenAway() && Calm() && Now() >= actuator.Stuck, false);
        sight.On.reset();
        if (!ServerRuns()) return sight;
        sight.Runs = Unit->Mode >= umManual ? actuator.Away(Valve().SP) : actuator.Way != 0;
        sight.Shown = Valve().TLS != TIVC::tlStands ? shRunning : shStanding;
        if (Now() < actuator.Stuck) sight.Known = false;
        return sight;
    }

    TActuator actuator;
    quint32 heldAt = 0;
};

}  // namespace

TEST(Lives, Valve) {
    LiveAll<TValveLife>({u"4.3 somebody sets 50 %; 6.7 «Включить»; 6.8 somebody sets 80 %"}, false);
}
TEST(Lives, ValveInCabinet) {
    LiveAll<TValveLife>({u"4.3 somebody sets 50 %; 6.7 «Включить»; 6.8 somebody sets 80 %"}, true);
}
