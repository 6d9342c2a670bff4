// Motors with their starters.
#include <gtest/gtest.h>

#include "lives/drive_life.h"

namespace {

class TMotorLife final : public TDriveLife {
public:
    TMotorLife(quint32 seed, QStringView type, int contacts, bool inCabinet)
        : TDriveLife(seed, inCabinet, contacts > 0 || seed % 2 == 0) {  // perhaps the inputs belong to others
        // Without a contact only an output that is held tells how the motor stands.
        if (contacts > 0) starter.OutTyp = quint8(Any(otSolenoid, otBernard));
        QStringList settings = Outputs(starter.OutTyp);
        settings << u".CTm = %1"_s.arg(Any(100, 300)) << u".ImpulsTime = %1"_s.arg(Any(20, 50));
        for (int n = 1; n <= contacts; ++n) settings << u">S%1 = %2"_s.arg(contacts == 1 ? 1 : n - 1).arg(In(n));
        Drive(type.toString(), settings);
        if (contacts > 0) CanTrip(starter);
    }

private:
    void Turn() override {
        const bool ran = starter.On;
        starter.Work(Voltage(1), Voltage(2), Powered());
        if (ran && !Powered()) fellAt = Now();
        // One push starts and stops it. Nothing helps when it has fallen off since its contact was last read.
        const bool toggles = starter.OutTyp == otSlowOutput || starter.OutTyp == otOnePulse;
        if (toggles && !ran && starter.On && Now() - fellAt < 50) OrderMove();
        Signal(1, starter.On);
        for (int n = 2; n <= 3; ++n) Signal(n, starter.AtSpeed());
    }
    TSight Look() const override { return See(starter.On, starter.On); }

    TStarter starter;
    quint32 fellAt = 0;
};

}  // namespace

TEST(Lives, Motor) {
    LiveAll<TMotorLife>({48, 146, 180}, u"PMotor", 1, false);
}
TEST(Lives, Mtr2) {
    LiveAll<TMotorLife>({90, 130, 146}, u"PMtr2", 2, false);
}
TEST(Lives, Mtr3) {
    LiveAll<TMotorLife>({90, 130, 146}, u"PMtr3", 3, false);
}
TEST(Lives, MotorInCabinet) {
    LiveAll<TMotorLife>({126, 141, 191, 606, 9979}, u"PMotor", 1, true);
}
TEST(Lives, MotorWithoutContactInCabinet) {
    LiveAll<TMotorLife>({15, 74, 177, 702}, u"PMotor", 0, true);
}
TEST(Lives, Mtr2InCabinet) {
    LiveAll<TMotorLife>({126, 141, 148, 8526}, u"PMtr2", 2, true);
}
TEST(Lives, Mtr3InCabinet) {
    LiveAll<TMotorLife>({126, 141, 148}, u"PMtr3", 3, true);
}
