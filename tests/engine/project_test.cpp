#include "engine/project.h"

#include <gtest/gtest.h>

#include "engine/profile.h"
#include "engine/registry.h"
#include "support/bench.h"
#include "support/scene.h"

namespace {

// Two controllers; the first has aggregate 3 "Mill" with members "M1" and "M2".
struct Addresses : testing::Test {
    Addresses() {
        if (!FindFBType({fkAggregate, 1})) RegisterFBType<TAgr>();
        for (int n : {1, 2}) project.AddDevice(n);
        for (TDevice* dev : {project.Dev(1), project.Dev(2)}) {
            mill = static_cast<TAgr*>(CreateRegisteredFB(*dev, {3, 0}, {fkAggregate, 1}).release());
            dev->SetAgr(3, TFBOwner<TAgr>(mill));
            mill->InitFields();
            mill->SetName(u"Mill"_s);
        }
    }
    TProject project;
    TDevice& dev = project.AddDevice(1);
    TAgr* mill = nullptr;  // of the second controller
};

}  // namespace

TEST_F(Addresses, ResolveAndSpell) {
    EXPECT_EQ(dev.FBByAddr({255, 7}), &dev);
    EXPECT_EQ(dev.FBByAddr({3, 0}), dev.AgrByName(u"mill"));
    EXPECT_EQ(dev.FBByAddr({3, 9000}), nullptr);
    EXPECT_EQ(dev.RefToText({}), u"<Nil>"_s);
    EXPECT_EQ(dev.RefToText({12, 4, 3}), u"<Error: 12.4.3>"_s);
    EXPECT_EQ(dev.RefToText({255, 0, 2}), u"True"_s);

    // A field of another controller is named and held across the project.
    const TFBAddr far = project.TextToFieldRef(&dev, u"Dev2.Mill.ClearCond");
    EXPECT_EQ(far, TFBAddr(253, mill->GlobalId(), 2));
    EXPECT_EQ(dev.RefToText(far), u"Dev2.Mill.ClearCond"_s);
    EXPECT_EQ(dev.Resolve(far).Value, &mill->ClearCond);
    EXPECT_EQ(project.TextToFieldRef(&dev, u"Dev1.Mill.ClearCond"), TFBAddr(3, 0, 2));
    EXPECT_EQ(project.TextToFieldRef(&dev, u"Dev2.Mill.Nothing"), TFBAddr());
}

TEST_F(Addresses, FieldsThatMoveTakeTheirReferencesAlong) {
    TAgr& agr = *dev.Agr(3);
    agr.Refs[0] = {253, mill->GlobalId(), 2};
    EXPECT_TRUE(project.RenumberFieldRefs(*mill, 2, 1));
    EXPECT_EQ(agr.Refs[0].Field, 1u);
    EXPECT_TRUE(project.RenumberFieldRefs(*mill, 1, 0));
    EXPECT_FALSE(agr.Refs[0]);
}

TEST(Controller, LayoutHashOfAnEmptyOne) {
    TProject project;
    EXPECT_EQ(project.AddDevice(1).CalcLayoutHash(), 0xB550279D);
}

// What a write does depends on what this program is for the plant.
TEST_F(Addresses, WritesRunCommandsOnlyWhereThePlantRuns) {
    const auto write = [this](TNodeRole role, int n, auto value) {
        project.NodeRole = role;
        dev.SetFieldValue(n, TFieldValue::Read(StorageOf<decltype(value)>(), &value));
    };
    dev.Flags |= fbUpperOnly;
    write(nrClient, 1, qint32(3));
    EXPECT_EQ(dev.Command, 3);  // a workstation only stores it
    write(nrServer, 1, qint32(3));
    EXPECT_EQ(dev.Command, 0);  // saved at once: the controller is simulated
    EXPECT_FALSE(dev.Flags & fbSetPointsChanged);
    write(nrServer, 16, quint8(1));
    EXPECT_TRUE(dev.Flags & fbSetPointsChanged);
    EXPECT_TRUE(dev.SUChanged && dev.NUChanged);
}

namespace {

class TDeafPort final : public TFBType<TDeafPort, TFB> {
public:
    bool Fails = true;
    static TTypeDesc Describe() { return {{fkPort, 1}}; }
    void Constructed() override { Ok = true; }
    void PresServe() override {
        if (Fails) throw EError(u"нет ответа"_s);
    }
};

struct TIdlePort final : TFBType<TIdlePort, TFB> {
    static TTypeDesc Describe() { return {{fkPort, 2}}; }
};

struct TDeadLink final : TFBType<TDeadLink, TFB> {
    static TTypeDesc Describe() { return {{fkLink, 99}}; }
    void PresServe() override {}
};

// Its value is that of the field which it names.
struct TMirror final : TFBType<TMirror, TFB> {
    TIn<TBool> Source;
    static TTypeDesc Describe() {
        const auto value = [](TFB& fb) -> void* { return const_cast<TBool*>(static_cast<TMirror&>(fb).Source.Get()); };
        return {{fkPoint, 99},
                fbNoFlags,
                {FieldAt(u"Value"_s, {}, dtStatus, fdtBool, value)},
                {R<&TMirror::Source>(rkBool, u"Source"_s, {}, acRequired)}};
    }
};

struct TOneChannel final : TFBType<TOneChannel, TFB> {
    TBool Channel;
    static TTypeDesc Describe() { return {{fkModule, 99}}; }
    int FieldLimit() const override { return 254; }
    TTarget ChannelField(int n) override { return n == 255 ? TTarget{this, nullptr, &Channel, fdtBool} : TTarget(); }
    QString ChannelFieldName(int n) const override { return n == 255 ? u"C1"_s : QString(); }
};

// As a newcomer writes it: nothing asks whether the project has assigned the reference.
struct TTrusting final : TFBType<TTrusting, TFB> {
    float Value = 7;
    TIn<float> Input, Other;
    static TTypeDesc Describe() {
        return {{fkAnalog, 99},
                fbNoFlags,
                {F<&TTrusting::Value>(u"Value"_s, {}, dtStatus)},
                {R<&TTrusting::Input>(rkFloat, u"AI"_s, {}, acRequired),
                 R<&TTrusting::Other>(rkFloat, u"Other"_s, {}, acOptional)}};
    }
    void Serve() override { Value = *Input + 1; }
};

}  // namespace

// The block itself is served well in between: that is no news about its port.
TEST(Controller, TellsOnceWhatGoesOnFailing) {
    const TCollectedMessages messages;
    const TLogScope log([](const QString&, quint8) {});
    TBench bench;
    auto& port = bench.Add<TDeafPort>(u"Port"_s);
    bench.Dev.Start();
    const auto serve = [&](bool fails) {
        port.Fails = fails;
        for (int cycle = 0; cycle < 3; ++cycle) bench.Dev.Serve();
        return messages.Texts.size();
    };
    EXPECT_EQ(serve(true), 1);
    EXPECT_EQ(serve(false), 1);
    EXPECT_EQ(serve(true), 2);
    EXPECT_EQ(bench.Dev.Status, dsOn);
}

TEST(Controller, WaitsOnlyOnceForAPortWithoutPreServeWork) {
    const TCollectedMessages messages;
    TBench bench;
    bench.Add<TIdlePort>(u"First"_s);
    bench.Add<TIdlePort>(u"Second"_s);
    bench.Dev.Start();
    for (const int status : {dsNoMaster, dsWaitIO, dsOn, dsOn}) {
        bench.Dev.Serve();
        EXPECT_EQ(bench.Dev.Status, status);
    }
    EXPECT_TRUE(messages.Texts.isEmpty());
}

TEST(Controller, GoesOnWithoutThePortAndTheLinkThatWereRemoved) {
    TBench bench;
    TFB& port = bench.Add<TDeafPort>(u"Port"_s);
    bench.Add<TDeadLink>(u"Link"_s);
    port.Ok = false;
    bench.Dev.Start();
    for (int cycle = 0; cycle < 2; ++cycle) bench.Dev.Serve();
    EXPECT_EQ(bench.Dev.Status, dsWaitIO);
    bench.Agr->SetMember(1, nullptr);
    bench.Dev.Serve();
    EXPECT_EQ(bench.Dev.Status, dsWaitLink);
    bench.Agr->SetMember(2, nullptr);
    bench.Dev.Serve();
    EXPECT_EQ(bench.Dev.Status, dsOn);
}

TEST(Controller, GivesTheLowerLevelThePermissionToSimulateThatTheProjectHas) {
    TBench bench;
    bench.Project.NodeRole = nrServer;
    bench.Project.SimPrj = true;
    bench.Dev.Start();
    EXPECT_TRUE(bench.Dev.LowSimPrj);

    const auto sentAfter = [&](qint32 command) {
        bench.Dev.Set<&TDevice::Command>(command);
        bench.Dev.Serve();
        return bench.Dev.CommandName(bench.Dev.Command, cmdCaptions);
    };
    constexpr qint32 asOnUpperLevel = 4;
    bench.Dev.LowSimPrj = false;  // as the lower level reports it
    EXPECT_EQ(sentAfter(asOnUpperLevel), u"Разрешить имитацию на НУ"_s);
    bench.Project.SimPrj = false;
    bench.Dev.LowSimPrj = true;
    EXPECT_EQ(sentAfter(asOnUpperLevel), u"Запретить имитацию на НУ"_s);
}

TEST(Controller, BooksTheTimeOfEachMemberWhileProfiled) {
    TBench bench;
    const int member = bench.Add<TOneChannel>(u"IO"_s).GlobalId();
    bench.Agr->Serve();
    EXPECT_FALSE(ServeStatistic(member));
    const TScoped profiled(ProfilingOn, true);
    bench.Agr->Serve();
    ASSERT_TRUE(ServeStatistic(member));
    EXPECT_EQ(ServeStatistic(member)->TotalUs, 0u);  // nothing is known of the time before the first mark
    ResetServeStatistics();
}

TEST(Controller, AnUnassignedInputStopsItsBlockAloneAndIsNamed) {
    const TCollectedMessages messages;
    const TLogScope log([](const QString&, quint8) {});
    TBench bench;
    const auto& lost = bench.Add<TTrusting>(u"Lost"_s);
    auto& next = bench.Add<TTrusting>(u"Next"_s);
    next.Refs[0] = {1, lost.Index, TTrusting::FieldNo<&TTrusting::Value>()};
    bench.Project.InitAllRefs();
    for (int cycle = 0; cycle < 3; ++cycle) bench.Agr->Serve();
    EXPECT_EQ(lost.Value, 7);
    EXPECT_EQ(next.Value, 8);
    EXPECT_EQ(messages.Texts, QStringList{u"TFb.Serve: Обращение по неназначенной ссылке: AI (ФБ = Dev1.Mill.Lost)"_s});
}

TEST(Controller, ReferencesToAChannelHoldWhileOtherFieldsMove) {
    TBench bench;
    auto& module = bench.Add<TOneChannel>(u"IO"_s);
    const TFBAddr channel(1, 1, 255);
    bench.Agr->Refs[0] = channel;
    bench.Project.MoveFieldRefs(module, 1, 2, bench.Dev, 1);
    EXPECT_EQ(bench.Agr->RefTarget(1).Value, &module.Channel);
    EXPECT_EQ(bench.Dev.RefToText(channel), u"Mill.IO.C1"_s);
    EXPECT_FALSE(module.FieldAddr(254));
}

TEST(Project, InReferenceEditModeAChangeIsAnnouncedAndNotBound) {
    TBench bench;
    bench.Project.RefEditMode = true;
    QString told;
    bench.Project.OnRefChange = [&told](int n, TFBAddr a, int id) {
        told = Format(u"%d %s %d", n, AddressText(a), id);
    };
    bench.Agr->Refs[0] = {TFBAddr::Controller, 0, bench.Dev.FieldNumberByName(u"True")};
    bench.Project.RefChanged(*bench.Agr, 1);
    EXPECT_EQ(told, u"1 255.0.2 2"_s);
    EXPECT_TRUE(bench.Project.RefsChanged() && !bench.Agr->ExecFlag);
    bench.Project.InitAllRefs();
    EXPECT_TRUE(!bench.Project.RefsChanged() && bench.Agr->ExecFlag);
}

// The first stands before the block behind whose reference its value lies.
TEST_F(Addresses, ALoadedImageBindsValuesThatLieBehindReferences) {
    if (!FindFBType({fkPoint, 99})) RegisterFBType<TMirror>();
    for (int n : {1, 2}) {
        TFB& mirror = *mill->AddMember(CreateRegisteredFB(*mill->Device(), {3, n}, {fkPoint, 99}));
        mirror.InitFields();
        mirror.SetName(u"Mirror"_s + QString::number(n));
    }
    mill->Member(1)->Refs[0] = {3, 2, 1};
    mill->Member(2)->Refs[0] = {3, 0, 2};
    TProject loaded;
    loaded.Load(project.Save());
    const TAgr& agr = *loaded.Dev(2)->Agr(3);
    EXPECT_EQ(static_cast<TMirror*>(agr.Member(1))->Source.Get(), &agr.ClearCond);
}
