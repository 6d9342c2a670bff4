// A damper that a servo leads to its set point by a sensor of its position.
#include <gtest/gtest.h>

#include "blocks/cement/machines/servo.h"
#include "lives/actuator.h"
#include "lives/wired_life.h"

namespace {

class TServoLife final : public TWiredLife {
public:
    TServoLife(const TFate& fate, bool inCabinet) : TWiredLife(fate, inCabinet, false) {
        const QStringList lines{u"\n    Servo : PIServo upper"_s,
                                u".ADMin = %1"_s.arg(lowest),
                                u".TM = %1"_s.arg(TActuator::Travel),
                                u".TZH = 300"_s,
                                u".DB = 3"_s,
                                u".UseShim = %1"_s.arg(Some(u"UseShim"_s, 0, 1)),
                                u">DO0 = "_s + Out(1),
                                u">DO1 = "_s + Out(2),
                                u">AIXT = A.W.Code"_s};
        Plant += lines.join(u"\n      "_s);
        for (const int percent : {0, 30, 60, 100})
            Can(u"somebody sets %1 %"_s.arg(percent), 3, [this, percent] {
                servo->Set<&TIServo::SP>(float(percent));
                damper.Target = percent * TActuator::Travel / 100;
                OrderMove();
            });
        Can(u"somebody clears the alarms"_s, 3, [this] { servo->Set<&TIServo::Command>(1); });
        Fails(u"the damper is stuck"_s, 2, damper.Stuck);
        Fails(u"the sensor's wire is broken"_s, 2, broken);
    }

private:
    void Served() override {
        TWiredLife::Served();
        servo = &Block<TIServo>(u"A.Servo"_s);
    }
    void Machine() override {
        damper.Work(Voltage(1), Voltage(2), Powered());
        Code(Now() < broken ? 0 : damper.Code(lowest, 65535));
    }
    TSight Look() const override {
        TSight sight{.Driven = damper.DrivenAway() && Calm(), .Reached = Wired()};
        sight.Known = Wired() && Now() >= broken;
        if (!ServerRuns()) return sight;
        sight.Runs = damper.Away(servo->SP);
        sight.Shown = servo->GS ? shRunning : shStanding;
        sight.Alarm = servo->AL_NOUP ? 1 : servo->AL_NODOWN ? 2 : servo->AL_TMO ? 3 : 0;
        return sight;
    }

    static constexpr int lowest = 13107;
    TActuator damper;
    quint32 broken = 0;
    TIServo* servo = nullptr;
};

}  // namespace

TEST(Lives, Servo) {
    LiveAll<TServoLife>({u"45.1 somebody sets 60 %; 46.97-48.63 the server is started anew",
                         u"3.1 somebody sets 30 %; 20.98-25.38 the sensor's wire is broken"},
                        false);
}
TEST(Lives, ServoInCabinet) {
    LiveAll<TServoLife>(
        {u"25.9 somebody sets 100 %; 26.02-34.65 the server is started anew",
         u"Others 3; 3-11.62 answers come late; 3.1 somebody sets 30 %; 5.24-5.46 the server is started anew; "
         u"6.6 somebody sets 100 %; 28.9 somebody clears the alarms",
         u"27.08-63.28 the sensor's wire is broken; 37.7 somebody sets 30 %; 47.2 somebody clears the alarms"},
        true);
}
