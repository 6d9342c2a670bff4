// Whatever a plant, its operators and its program do to a drive at once, the drive finds its mode.
#include <gtest/gtest.h>
#include <random>

#include "base/scoped.h"
#include "blocks/drives/control_unit.h"
#include "blocks/register.h"
#include "engine/data_container.h"
#include "engine/project.h"
#include "engine/registry.h"

namespace {

constexpr int runs = 2000, servesInRun = 200, wires = 14;

struct RandomOrders : testing::TestWithParam<int> {
    static void SetUpTestSuite() { RegisterBlocks(); }

    RandomOrders() {
        project.SimulateOnSU = true;
        project.SimPrj = true;
        TDevice& dev = project.AddDevice(1);
        dev.Flags |= fbUpperOnly;
        dev.SetAgr(1, TFBOwner<TAgr>(static_cast<TAgr*>(CreateRegisteredFB(dev, {1, 0}, {fkAggregate, 1}).release())));
        wiring = static_cast<TFBData*>(dev.Agr(1)->AddMember(CreateRegisteredFB(dev, {1, 1}, {fkVector, 1})));
        unit = static_cast<TUlu*>(dev.Agr(1)->AddMember(CreateRegisteredFB(dev, {1, 2}, {fkUlu, quint16(GetParam())})));
        wiring->SetNFields(wires);
        for (int n = 1; n <= wires; ++n) wiring->DefineField(n, {}, {}, dtStatus, fdtBool);
        for (int n = 1; n <= unit->RefCount(); ++n) unit->Refs[size_t(n - 1)] = {1, 1, n};
        unit->InitFields();
    }

    int Any(int from, int to) { return std::uniform_int_distribution(from, to)(random); }
    bool OneIn(int n) { return Any(1, n) == 1; }

    void Begin() {
        for (int n = 1; n <= wires; ++n) wiring->ClearFieldValue(n);
        unit->RefModes = 0;
        const auto trust = [this](int ref, int mode) { unit->RefModes |= quint32(mode) << (2 * ref - 2); };
        if (OneIn(2)) trust(RefNo<&TUlu::LSIn>(), tmFalse), trust(RefNo<&TUlu::RSIn>(), tmTrue);
        for (int ref = RefNo<&TUlu::S0In>(); ref <= unit->RefCount(); ++ref)
            if (OneIn(3)) trust(ref, Any(tmNone, tmTrue));
        unit->BaseMode = quint8(Any(bmOnlyAuto, bmLocalInterlock));
        unit->SaveMode = quint8(Any(0, 4));
        unit->OutTyp = quint8(Any(otSolenoid, otBernard));
        unit->BaseSt = OneIn(2), unit->ILP = OneIn(2), unit->EnaForce = OneIn(2);
        unit->CTm = Any(20, 400);
        unit->ImpulsTime = quint16(Any(0, 60));
        // Fields from 20 on are the type's own settings: flags, percents and times.
        for (int n = 20; n <= unit->FieldCount(); ++n)
            if (const TTarget f = unit->Field(n); HasProperty(f.Info->DataType, dpStoredSU))
                *static_cast<quint8*>(f.Value) = quint8(f.Storage == fdtBool ? Any(0, 1) : Any(1, 50));
        unit->Ok = false;
        unit->InitRefs();
        unit->Start();
    }

    void Disturb() {
        tick += quint32(Any(1, 40));
        const auto wire = [this](int ref, bool value) { *static_cast<TBool*>(wiring->FieldAddr(ref)) = value; };
        if (OneIn(10))
            wire(RefNo<&TUlu::LSIn>(), OneIn(6)), wire(RefNo<&TUlu::RSIn>(), !OneIn(6)),
                wire(RefNo<&TUlu::ALIn>(), OneIn(6));
        for (int ref = RefNo<&TUlu::S0In>(); ref <= unit->RefCount(); ++ref)
            if (OneIn(10)) wire(ref, OneIn(2));
        if (OneIn(4)) unit->Command = Any(ucNone, ucClearAlarms);
        if (OneIn(8)) unit->ADir = OneIn(2);
        if (OneIn(50)) unit->Sim ^= 1;
        if (OneIn(50)) project.SecurityLevel = quint8(Any(smOper, smEditor));
    }

    static inline quint32 tick = 0;
    TScoped<TTickSource> clock{TickSource, [] { return tick; }};
    std::mt19937 random{4};
    TProject project;
    TFBData* wiring;
    TUlu* unit;
};

}  // namespace

TEST_P(RandomOrders, AlwaysLeadToAMode) {
    for (int run = 0; run < runs; ++run) {
        Begin();
        for (int serve = 0; serve < servesInRun; ++serve) {
            Disturb();
            ASSERT_NO_THROW(unit->Serve()) << "run " << run << ", serve " << serve;
            const bool regulates = unit->State >= 4;
            ASSERT_TRUE(regulates || unit->State == unit->SSF * 2 + unit->GS);
            const bool bothOn = *unit->DO0 && *unit->DO1;
            ASSERT_FALSE(bothOn && (unit->OutTyp == otReversing || unit->OutTyp == otTwoPulses))
                << "run " << run << ", serve " << serve;
        }
    }
}

// The module behind the outputs had lost its power, and is about to be told again what they order.
TEST_P(RandomOrders, DoNotStartAMotorAfterAPowerCut) {
    if (GetParam() == 2 || GetParam() == 17) return;  // a valve goes on
    for (int run = 0; run < runs; ++run) {
        Begin();
        unit->BaseSt = false;
        for (int serve = Any(1, 100); serve > 0; --serve) Disturb(), unit->Serve();
        unit->Command = unit->Mode >= umAlarm && unit->Dir ? ucStart : ucNone;  // by somebody who does not know of it
        *static_cast<TBool*>(wiring->FieldAddr(unit->RefCount())) = false;      // IL1 would be an order
        const auto all = [](const TOut<TBool>&) { return true; };
        unit->ModuleLost(all, all);
        unit->Serve();
        const bool driven = unit->HasTwoOutputs() ? *unit->DO1 : *unit->DO0;
        const bool stopsByIt = unit->OutTyp == otSlowOutput || unit->OutTyp == otOnePulse;
        ASSERT_FALSE(driven && !stopsByIt && unit->Mode >= umAlarm) << "run " << run;
    }
}

// Also one that lasts a single cycle, and just that in which somebody orders the start.
TEST_P(RandomOrders, GiveWayToAnInterlock) {
    const int stops = unit->TypeInfo().FindRef<&TUlu::IL0In>();
    const auto wire = [this](int ref, bool value) { *static_cast<TBool*>(wiring->FieldAddr(ref)) = value; };
    for (int run = 0; run < runs; ++run) {
        Begin();
        unit->BaseSt = unit->EnaForce = false;
        for (int serve = Any(1, 100); serve > 0; --serve) Disturb(), unit->Serve();
        project.SecurityLevel = smOper;
        if (unit->Mode == umForced) continue;
        wire(stops + 1, false);
        unit->Command = ucStart;
        for (const bool on : {true, false}) wire(stops, on), unit->Serve();
        ASSERT_FALSE(unit->Mode >= umForced && unit->Dir && unit->Switching() && unit->LastDirective() == drSet1)
            << "run " << run;
    }
}

INSTANTIATE_TEST_SUITE_P(Drives, RandomOrders, testing::Values(1, 2, 10, 11, 17));
