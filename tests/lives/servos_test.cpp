// A damper with a motor and a sensor of its position, which a servo leads to its set point. "Runs" means here that it
// is away from there.
#include <gtest/gtest.h>

#include "blocks/cement/machines/servo.h"
#include "lives/wired_life.h"

namespace {

class TServoLife final : public TWiredLife {
public:
    TServoLife(quint32 seed, bool inCabinet) : TWiredLife(seed, inCabinet, false) {
        GoesOn = true;
        Plant +=
            uR"(
    Servo : PIServo upper
      .ADMin = %1
      .DB = 3
      .TM = %2
      .TZH = 300
      .UseShim = %3
      >DO0 = %4
      >DO1 = %5
      >AIXT = A.W.Code)"_s.arg(lowest)
                .arg(travel)
                .arg(Any(0, 1))
                .arg(Out(1), Out(2));
        for (const int percent : {0, 30, 60, 100})
            Can(u"somebody sets %1 %"_s.arg(percent), 3, [this, percent] {
                servo->SP = float(percent);
                target = percent * travel / 100;
                Order(true);
            });
        Can(u"somebody clears the alarms"_s, 3, [this] { servo->Set<&TIServo::Command>(1); });
        Fails(u"the damper is stuck"_s, 2, [this](quint32 until) { stuck = until; });
        Fails(u"the sensor's wire is broken"_s, 2, [this](quint32 until) { broken = until; });
    }

private:
    void Served() override {
        TWiredLife::Served();
        servo = &Block<TIServo>(u"A.Servo"_s);
    }
    bool Away(int percent) const { return std::abs(position - target) > travel * percent / 100; }

    void Machine() override {
        const int way = Voltage(2) - Voltage(1);
        if (Powered() && Now() >= stuck) position = std::clamp(position + way, 0, travel);
        const bool blind = Now() < broken;
        Code(blind ? 0 : quint16(lowest + (65535 - lowest) * position / travel));
        if (CycleComes()) Order(!blind && Away(1));
    }
    TSight Look() const override {
        const bool driven = Voltage(1) || Voltage(2);
        if (!ServerRuns()) return {.Driven = driven, .Runs = Away(5), .Reached = false, .Known = false};
        const int alarm = servo->AL_NOUP ? 1 : servo->AL_NODOWN ? 2 : servo->AL_TMO ? 3 : 0;
        return {driven, Away(5), servo->GS ? shRunning : shStanding, alarm, Wired(), Wired() && Now() >= broken};
    }

    static constexpr int lowest = 13107, travel = 1000;
    int position = 0, target = 0;
    quint32 stuck = 0, broken = 0;
    TIServo* servo = nullptr;
};

}  // namespace

TEST(Lives, Servo) {
    LiveAll<TServoLife>(false);
}
TEST(Lives, ServoInCabinet) {
    LiveAll<TServoLife>(true);
}
