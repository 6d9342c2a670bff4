// A sequenced unit: its steps wait for oil, and start and stop its motor.
#include <gtest/gtest.h>

#include "lives/drive_life.h"

namespace {

const QString steps =
    uR"(
    Parked : PFBSFC upper
      @condition Parked "Откат"
      @program
        Stop(Motor)
    Begin : PFBSFC upper
      @condition Warm
        NOT W.DI4
    Warm : PFBSFC upper
      @condition Work "С задержкой" 20
        Motor.SSF
      @program
        Start(Motor)
    Work : PFBSFC upper
      @condition End
        NOT Motor.SSF
    End : PFBSFC upper
      @condition Parked
        NOT Motor.SSF
      @program
        Stop(Motor))"_s;

class TUnitLife final : public TDriveLife {
public:
    TUnitLife(const TFate& fate, bool inCabinet) : TDriveLife(fate, inCabinet, true) {
        starter.OutTyp = quint8(Some(u"OutTyp"_s, otSolenoid, otTwoPulses));
        QStringList lines = Outputs(starter.OutTyp);
        lines.prepend(u"\n    Motor : PMotor upper"_s);
        lines << u".CTm = 100"_s << u">S1 = "_s + In(1);
        const QString motor = lines.join(u"\n      "_s);
        const bool first = Some(u"MotorFirst"_s, 0, 1);
        if (first) Plant += motor;
        Drive(u"PSfcUlu"_s,
              {u".CTm = 400"_s, u">StartStep = A.Parked"_s, u">ILStep = A.End"_s, u">NoWorktep = A.Parked"_s,
               u">PuskStep = A.Begin"_s, u">WorkStep = A.Work"_s, u">ShutupStep = A.End"_s});
        Plant += steps;
        if (!first) Plant += motor;
        CanTrip(starter);
        Can(u"somebody clears the motor's alarm"_s, 4, [this] { Motor().Command = ucClearAlarms; });
        Lasts(u"there is no oil"_s, 3, dry);
    }

private:
    TUlu& Motor() const { return Block<TUlu>(u"A.Motor"_s); }
    void Turn() override {
        starter.Work(Voltage(1), Voltage(2), Powered());
        Signal(1, starter.On);
        if (ServerRuns()) Wire(wrIn4) = Now() < dry;
    }
    TSight Look() const override {
        TSight sight = See(starter.On, starter.On);
        if (ServerRuns() && !sight.Alarm) sight.Alarm = Motor().AlarmNo;
        return sight;
    }

    TStarter starter;
    quint32 dry = 0;
};

}  // namespace

TEST(Lives, Unit) {
    LiveAll<TUnitLife>({u"3.1 «Включить»; 6.5 «В ремонт»",
                        u"3.18-4.21 the unit reports a fault; 81.46-118.33 there is no oil; 82.1 «Включить»"},
                       false);
}
TEST(Lives, UnitInCabinet) {
    LiveAll<TUnitLife>({u"3.1 «Включить»; 6.5 «В ремонт»"}, true);
}
