// Motors with their starters.
#include <gtest/gtest.h>

#include "blocks/register.h"
#include "lives/drive_life.h"

namespace {

struct TKind {
    const char* Name;
    const char16_t* Type;
    int Contacts;
    bool InCabinet;
};
void PrintTo(const TKind& kind, std::ostream* out) {
    *out << kind.Name;
}

class TMotorLife final : public TDriveLife {
public:
    TMotorLife(const TKind& kind, quint32 seed) : TDriveLife(seed, kind.InCabinet, kind.Contacts > 0) {
        // Without a contact only an output that is held tells how the motor stands.
        if (kind.Contacts > 0) starter.OutTyp = quint8(Any(otSolenoid, otBernard));
        QStringList settings = Outputs(starter.OutTyp);
        settings << u".CTm = %1"_s.arg(Any(100, 300)) << u".ImpulsTime = %1"_s.arg(Any(20, 50));
        for (int n = 1; n <= kind.Contacts; ++n)
            settings << u">S%1 = %2"_s.arg(kind.Contacts == 1 ? 1 : n - 1).arg(In(n));
        Drive(QString::fromUtf16(kind.Type), settings);
        if (kind.Contacts > 0) CanTrip(starter);
    }

private:
    void Turn() override {
        starter.Work(Voltage(1), Voltage(2), Powered());
        Signal(1, starter.On);
        for (int n = 2; n <= 3; ++n) Signal(n, starter.AtSpeed());
    }
    TSight Look() const override { return See(starter.On, starter.On); }

    TStarter starter;
};

struct Motors : testing::TestWithParam<TKind> {
    static void SetUpTestSuite() { RegisterBlocks(); }
};

}  // namespace

TEST_P(Motors, LiveByTheThreeLaws) {
    LiveAll([](quint32 seed) { return std::make_unique<TMotorLife>(GetParam(), seed); });
}

INSTANTIATE_TEST_SUITE_P(, Motors,
                         testing::Values(TKind{"Motor", u"PMotor", 1, false}, TKind{"Mtr2", u"PMtr2", 2, false},
                                         TKind{"Mtr3", u"PMtr3", 3, false}, TKind{"MotorInCabinet", u"PMotor", 1, true},
                                         TKind{"MotorWithoutContactInCabinet", u"PMotor", 0, true},
                                         TKind{"Mtr2InCabinet", u"PMtr2", 2, true},
                                         TKind{"Mtr3InCabinet", u"PMtr3", 3, true}),
                         testing::PrintToStringParamName());
