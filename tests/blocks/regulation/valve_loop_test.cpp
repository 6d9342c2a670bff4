// A regulating valve on its simulated actuator, whose spring closes it, for longer than any written story.
#include <gtest/gtest.h>
#include <random>

#include "base/scoped.h"
#include "blocks/register.h"
#include "blocks/regulation/regulating_valve.h"
#include "blocks/regulation/valve_simulator.h"
#include "engine/project.h"
#include "engine/registry.h"

namespace {

struct ValveLoop : testing::Test {
    static void SetUpTestSuite() {
        if (AllFBTypes().empty()) RegisterBlocks();
    }

    ValveLoop() {
        project.SimulateOnSU = true;
        TDevice& dev = project.AddDevice(1);
        dev.Flags |= fbUpperOnly;
        dev.SetAgr(1, TFBOwner<TAgr>(static_cast<TAgr*>(CreateRegisteredFB(dev, {1, 0}, {fkAggregate, 1}).release())));
        valve = static_cast<TIVC*>(dev.Agr(1)->AddMember(CreateRegisteredFB(dev, {1, 1}, {fkUlu, 17})));
        drive = static_cast<TIvcI*>(dev.Agr(1)->AddMember(CreateRegisteredFB(dev, {1, 2}, {fkUlu, 18})));
        const auto wire = [this](int ref, QStringView field) {
            valve->Refs[size_t(ref - 1)] = {1, 2, drive->FieldNumberByName(field)};
        };
        wire(1, u"Close"), wire(2, u"Open"), wire(6, u"S0"), wire(7, u"S1"), wire(8, u"FB"), wire(13, u"Quick");
        valve->InitFields(), drive->InitFields();
        drive->FB0 = valve->FB0, drive->FB100 = valve->FB100;
        drive->SW = quint16(valve->SW);
        valve->Gap = qint16(drive->Gap);
        valve->LockMode = 0;
        valve->BaseMode = bmOnlyManual;
        valve->InitRefs(), drive->InitRefs();
        valve->Start(), drive->Start();
        for (int serves = 3; serves > 0; --serves) Serve();
    }

    void Serve() {
        tick += 10;
        valve->Serve();
        drive->Serve();
    }
    int Any(int from, int to) { return std::uniform_int_distribution(from, to)(random); }

    static inline quint32 tick = 0;
    TScoped<TTickSource> clock{TickSource, [] { return tick; }};
    std::mt19937 random{4};
    TProject project;
    TIVC* valve;
    TIvcI* drive;
};

}  // namespace

TEST_F(ValveLoop, AnySetPointIsReachedWithoutAnAlarm) {
    for (int n = 0; n < 5000; ++n) {
        const float wanted = Any(0, 3) ? float(Any(6, 94)) : Any(0, 1) ? 0.0f : 100.0f;
        valve->SP = wanted;
        if ((wanted == 0 || wanted == 100) && Any(0, 1)) {
            valve->Command = wanted == 0 ? ucStop : ucStart;
            valve->RunCommand(*valve->CommandFieldInfo());
        }
        const bool patient = n % 10 == 0;
        for (int serves = patient ? 1000 : Any(1, 300); serves > 0; --serves) {
            Serve();
            ASSERT_EQ(valve->AlarmNo, 0) << "set point " << n << " = " << wanted << ", tick " << tick;
        }
        if (!patient) continue;
        ASSERT_NEAR(valve->CodeToValue(drive->SimFB), wanted, 1.5) << "set point " << n;
    }
}

// The controller drives the valve; here a set point turns into what is sent down, and the answer into a set point.
TEST_F(ValveLoop, SetPointsTravelToTheLowerLevel) {
    project.Dev(1)->Flags &= quint16(~fbUpperOnly);
    valve->Flags |= fbLowerOnly;
    project.SimulateOnSU = false;
    project.NodeRole = nrRunner;
    const auto sent = [this](int flag) {
        Serve();
        const bool changed = valve->HasFlag(flag);
        valve->Flags &= quint16(~(fbDirectivesChanged | fbCommandsChanged));
        return changed;
    };
    valve->Flags &= quint16(~(fbDirectivesChanged | fbCommandsChanged));
    EXPECT_FALSE(sent(fbDirectivesChanged));

    valve->SP = 50;
    EXPECT_TRUE(sent(fbDirectivesChanged));
    EXPECT_EQ(valve->SPFB, 32768);
    EXPECT_FALSE(sent(fbDirectivesChanged));

    valve->SP = 100;  // an end is a command
    EXPECT_TRUE(sent(fbCommandsChanged));
    EXPECT_EQ(valve->Command, ucStart);

    valve->SSF = true;
    valve->FB = valve->TargetFB = 17040;  // the controller has decided otherwise
    EXPECT_FALSE(sent(fbCommandsChanged));
    EXPECT_NEAR(valve->SP, 20, 0.01);
    EXPECT_EQ(valve->SPFB, 17040);
    EXPECT_EQ(valve->State, 5);
}
