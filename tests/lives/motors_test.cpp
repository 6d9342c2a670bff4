// Motors with their starters.
#include <gtest/gtest.h>

#include "lives/drive_life.h"

namespace {

class TMotorLife final : public TDriveLife {
public:
    TMotorLife(const TFate& fate, QStringView type, int contacts, bool inCabinet)
        : TDriveLife(fate, inCabinet, contacts > 0 || fate.Chance % 2 == 0) {  // perhaps the inputs belong to others
        // Without a contact only an output that is held tells how the motor stands.
        if (contacts > 0) starter.OutTyp = quint8(Some(u"OutTyp"_s, otSolenoid, otBernard));
        QStringList settings = Outputs(starter.OutTyp);
        settings << u".CTm = %1"_s.arg(Some(u"CTm"_s, 100, 300))
                 << u".ImpulsTime = %1"_s.arg(Some(u"ImpulsTime"_s, 20, 50));
        for (int n = 1; n <= contacts; ++n) settings << u">S%1 = %2"_s.arg(contacts == 1 ? 1 : n - 1).arg(In(n));
        Drive(type.toString(), settings);
        if (contacts > 0) CanTrip(starter);
    }

private:
    void Turn() override {
        const bool ran = starter.On;
        starter.Work(Voltage(1), Voltage(2), Powered());
        if (ran && !Powered()) fellAt = Now();
        // One push starts and stops it. Nothing helps when it has fallen off since its contact was last read, or when
        // that cannot be read for long.
        const bool toggles = starter.OutTyp == otSlowOutput || starter.OutTyp == otOnePulse;
        if (toggles && !ran && starter.On && (Now() - fellAt < 50 || !Wired())) OrderMove();
        Signal(1, starter.On);
        for (int n = 2; n <= 3; ++n) Signal(n, starter.AtSpeed());
    }
    TSight Look() const override { return See(starter.On, starter.On); }

    TStarter starter;
    quint32 fellAt = 0;
};

}  // namespace

TEST(Lives, Motor) {
    LiveAll<TMotorLife>({u"OutTyp 1; 3.1 «Включить»; 13 «Включить»; 23 «Выключить»; 33 «Выключить»",
                         u"ImpulsTime 22; OutTyp 3; 3.1 the program starts it; 3.26-4.55 an interlock stops it"},
                        u"PMotor", 1, false);
}
TEST(Lives, Mtr2) {
    LiveAll<TMotorLife>({u"OutTyp 2; 3.1 «Включить»; 13 «Включить»; 23 «Выключить»; 33 «Выключить»"}, u"PMtr2", 2,
                        false);
}
TEST(Lives, Mtr3) {
    LiveAll<TMotorLife>({u"OutTyp 1; 3.1 «Включить»; 13 «Включить»; 23 «Выключить»; 33 «Выключить»"}, u"PMtr3", 3,
                        false);
}
TEST(Lives, MotorInCabinet) {
    LiveAll<TMotorLife>(
        {u"ImpulsTime 32; Model 2; OutTyp 3; 105.7 «Включить»; 106.73-117.58 the cabinet has no power; "
         u"117.3 the program stops it",
         u"ImpulsTime 38; Others 4; OutTyp 4; 12.19-13.79 the server is started anew; 20.5 «Выключить»; "
         u"63.3 the program starts it; 64.89-65.71 the cabinet has no power; 65.6 the program stops it"},
        u"PMotor", 1, true);
}
TEST(Lives, MotorWithoutContactInCabinet) {
    LiveAll<TMotorLife>({u"9.5 the program starts it; 32.8-32.89 the cabinet has no power",
                         u"3.1 «Включить»; 14.2 «Выключить»; 14.3 «Включить»"},
                        u"PMotor", 0, true);
}
TEST(Lives, Mtr2InCabinet) {
    LiveAll<TMotorLife>({u"OutTyp 1; 3.1 «Включить»; 13 «Включить»; 23 «Выключить»; 33 «Выключить»"}, u"PMtr2", 2,
                        true);
}
TEST(Lives, Mtr3InCabinet) {
    LiveAll<TMotorLife>({u"OutTyp 1; 3.1 «Включить»; 13 «Включить»; 23 «Выключить»; 33 «Выключить»"}, u"PMtr3", 3,
                        true);
}
