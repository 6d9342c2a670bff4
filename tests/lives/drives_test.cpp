// Motors with their starters.
#include <gtest/gtest.h>

#include "blocks/drives/control_unit.h"
#include "blocks/register.h"
#include "lives/wired_life.h"

namespace {

// What the outputs of a drive work: a contactor that they hold, one that holds itself between two buttons, or one that
// each push turns over.
struct TStarter {
    quint8 OutTyp = otSolenoid;
    bool On = false, Pushed = false;

    void Work(bool out0, bool out1, bool power) {
        const bool push = !std::exchange(Pushed, out0) && out0;
        switch (OutTyp) {
            case otReversing:
            case otTwoPulses: On = !out0 && (On || out1); break;
            case otSlowOutput:
            case otOnePulse: On = On != push; break;
            case otBernard: On = out0 && (On || out1); break;  // out0 holds it against its spring
            default: On = out0;
        }
        On = On && power;
    }
};

struct TMotorKind {
    const char* Name;
    QLatin1StringView Type;
    bool InCabinet;
};
void PrintTo(const TMotorKind& kind, std::ostream* out) {
    *out << kind.Name;
}

class TMotorLife final : public TWiredLife {
public:
    TMotorLife(const TMotorKind& kind, quint32 seed) : TMotorLife(kind, seed, kind.Type != "PMotor"_L1 || seed % 3) {}

private:
    TMotorLife(const TMotorKind& kind, quint32 seed, bool hasContact)
        : TWiredLife(seed, kind.InCabinet, hasContact), hasContact(hasContact) {
        // Without a contact only an output that is held tells how the motor stands.
        starter.OutTyp = quint8(hasContact ? Any(otSolenoid, otBernard) : otSolenoid);
        const auto set = [this](const QString& name, const auto& value) {
            Plant += u"\n      %1 = %2"_s.arg(name).arg(value);
        };
        Plant += u"\n    M : %1 upper"_s.arg(kind.Type);
        set(u".OutTyp"_s, starter.OutTyp);
        set(u".CTm"_s, Any(100, 300));
        set(u".ImpulsTime"_s, Any(20, 50));
        set(u">DO0"_s, Out(1));
        if (starter.OutTyp != otSolenoid && starter.OutTyp != otSlowOutput && starter.OutTyp != otOnePulse)
            set(u">DO1"_s, Out(2));
        set(u">RS"_s, u"!True"_s);
        set(u">AL_IN"_s, u"A.W.Fault"_s);
        set(u">IL0"_s, u"A.W.Stop"_s);
        if (kind.Type != "PMotor"_L1) set(u">S0"_s, In(1));
        if (hasContact) set(u">S1"_s, In(2));
        if (kind.Type == "PMtr3"_L1) set(u">S2"_s, In(3));

        const auto orders = [this](const QString& name, int weight, TUluCommand command) {
            Can(name, weight, [this, command] { Command(command); });
        };
        orders(u"somebody orders \"Включить\""_s, 6, ucStart);
        orders(u"somebody orders \"Выключить\""_s, 6, ucStop);
        orders(u"somebody orders \"Сбросить аварию\""_s, 3, ucClearAlarms);
        orders(u"somebody orders \"Автомат\""_s, 1, ucAuto);
        orders(u"somebody orders \"Ручное\""_s, 1, ucManual);
        orders(u"somebody orders \"В ремонт\""_s, 1, ucToRepair);
        orders(u"somebody orders \"Из ремонта\""_s, 2, ucFromRepair);
        Can(u"the program starts it"_s, 4, [this] { Program(true); });
        Can(u"the program stops it"_s, 4, [this] { Program(false); });
        Fails(u"an interlock stops it"_s, 3, [this](quint32 until) { interlocked = until; });
        Fails(u"the unit reports a fault"_s, 1, [this](quint32 until) { faulty = until; });
        if (hasContact)
            Fails(u"its protection trips"_s, 2, [this](quint32 until) {
                tripped = until;
                Lose();
            });
    }

    void Served() override {
        TWiredLife::Served();
        motor = &Block<TUlu>(u"A.M"_s);
    }

    void Command(TUluCommand command) {
        if (!ServerRuns()) return;
        const bool resumes = command == ucAuto && motor->Mode == umAlarm;
        motor->Command = command;
        if (command == ucFromRepair) inRepair = false;
        if (command == ucToRepair && Now() >= faulty) inRepair = true;
        if (command == ucStop || command == ucToRepair) Order(false);
        if ((command == ucStart || resumes) && !inRepair) Order(true);
    }

    // It is heard by a drive in automatic mode alone.
    void Program(bool on) {
        if (!ServerRuns() || motor->Mode != umAuto) return;
        motor->ADir = on;
        Order(on);
    }

    void Machine() override {
        starter.Work(Voltage(1), Voltage(2), Powered() && Now() >= tripped);
        if (starter.On != std::exchange(wasOn, starter.On)) turnedAt = Now();
        Signal(1, starter.On);
        if (Now() - turnedAt > 30) inMode = starter.On;
        Signal(2, inMode && Powered()), Signal(3, inMode && Powered());
        if (!ServerRuns()) return;
        Wire(wrStop) = Now() < interlocked;
        Wire(wrFault) = Now() < faulty;
        if (Now() % 10 == 0 && Now() < std::max(interlocked, faulty)) Order(false);  // the cycle reads them now
    }

    TSight Look() const override {
        if (!ServerRuns()) return {.Runs = starter.On, .Known = false};
        const TShown shown = motor->GS ? shOnItsWay : motor->SSF ? shRunning : shStanding;
        return {starter.On, shown, motor->AlarmNo, Wired()};
    }

    const bool hasContact;
    TUlu* motor = nullptr;
    TStarter starter;
    bool wasOn = false, inMode = false, inRepair = false;
    quint32 turnedAt = 0, interlocked = 0, faulty = 0, tripped = 0;
};

struct Motors : testing::TestWithParam<TMotorKind> {
    static void SetUpTestSuite() { RegisterBlocks(); }
};

}  // namespace

TEST_P(Motors, LiveByTheThreeLaws) {
    LiveAll([](quint32 seed) { return std::make_unique<TMotorLife>(GetParam(), seed); });
}

INSTANTIATE_TEST_SUITE_P(, Motors,
                         testing::Values(TMotorKind{"Motor", "PMotor"_L1, false}, TMotorKind{"Mtr2", "PMtr2"_L1, false},
                                         TMotorKind{"Mtr3", "PMtr3"_L1, false},
                                         TMotorKind{"MotorInCabinet", "PMotor"_L1, true},
                                         TMotorKind{"Mtr2InCabinet", "PMtr2"_L1, true},
                                         TMotorKind{"Mtr3InCabinet", "PMtr3"_L1, true}),
                         testing::PrintToStringParamName());
