#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include "archive/archive_project.h"
#include "archive/hour_file.h"
#include "base/scoped.h"
#include "blocks/register.h"
#include "engine/project_loader.h"
#include "engine/registry.h"
#include "exchange/data_cache.h"
#include "exchange/discovery.h"
#include "plant/cycle.h"
#include "plant/history.h"
#include "plant/plant_text.h"
#include "support/paths.h"
#include "support/served_plant.h"

static void KnowBlocks() {
    RegisterBlocks();
}

// Programs of others speak the same protocol: a script that shares no code with ours plays both ends against them.
TEST(Exchange, AStrangerUnderstandsBothEnds) {
    QProcess peer;
    peer.setProcessChannelMode(QProcess::MergedChannels);
    peer.start(u"python3"_s, {SourcePath(u"tests/plant/peer.py"_s), ProgramPath(u"plant"_s)});
    ASSERT_TRUE(peer.waitForFinished(120'000));
    EXPECT_EQ(peer.exitCode(), 0) << peer.readAll().constData();
}

namespace {

// A plant with a block of every type there is.
void BuildEverything(TProject& project) {
    TDevice& dev = project.AddDevice(1);
    TAgr* agr = nullptr;
    const auto addAggregate = [&](TFBKey key) {
        TFBPtr made = CreateRegisteredFB(dev, {dev.ChildCount() + 1, 0}, key);
        agr = static_cast<TAgr*>(made.release());
        dev.SetAgr(agr->AgrNo, TFBOwner<TAgr>(agr));
        agr->InitFields();
        agr->SetName(u"A%1"_s.arg(agr->AgrNo));
    };
    for (const TFBTypeReg* reg : AllFBTypes())
        if (reg->Key.Kind == fkAggregate) addAggregate(reg->Key);
    addAggregate({fkAggregate, 1});
    for (const TFBTypeReg* reg : AllFBTypes()) {
        if (reg->Key.Kind == fkAggregate || reg->Key.Kind == fkController) continue;
        TFB* fb = agr->AddMember(CreateRegisteredFB(dev, {agr->AgrNo, agr->ChildCount() + 1}, reg->Key));
        fb->InitFields();
        fb->SetName(u"B%1"_s.arg(fb->Index));
    }
}

}  // namespace

// Nobody sends the numbers of the tags: the server has them from the project that it runs, a workstation from its
// image.
TEST(Exchange, BothEndsNumberTheTagsOfEveryBlockAlike) {
    KnowBlocks();
    const auto served = std::make_shared<TProject>(), loaded = std::make_shared<TProject>();
    BuildEverything(*served);
    const TScoped simulated(SimulateOnSU, true);
    {
        const TScoped role(NodeRole, quint8(nrServer));
        TPlantCycle plant(*served);
        for (int i = 0; i < 3; ++i) plant.Step();
    }
    const TScoped role(NodeRole, quint8(nrClient));
    const TProjectScope bound(loaded.get());
    loaded->Load(served->Save());
    loaded->Start();
    const TTagSession server(served);
    TTagSession workstation(loaded);
    ASSERT_EQ(server.Count(), workstation.Count());
    for (int tag = 0; tag < server.Count(); ++tag) {
        ASSERT_TRUE(server.Info(tag).SameShape(workstation.Info(tag))) << server.FullName(tag).toStdString();
        ASSERT_EQ(workstation.Find(workstation.FullName(tag)), tag) << server.FullName(tag).toStdString();
    }
    TFieldsDataBuff all;
    server.Collect(all, 0);
    workstation.Apply(all);  // every field that the server shows has a place here
}

namespace {

// A plant that is served by a process of its own, and this program connected to it.
struct Connected : testing::Test {
    static constexpr const char* plant = R"(project Motor
controller K1
  aggregate Mill "Мельница"
    Wires : PFBData
      @field On Bool
      @field Runs Bool
    M1 : PMotor "Привод"
      .CTm = 100
      >DO0 = Mill.Wires.On
      >S1 = Mill.Wires.Runs
)";

    std::optional<TServedPlant> served;
    std::optional<TClientDataCache> cache;

    void SetUp() override {
        KnowBlocks();
        served.emplace(plant);
        cache.emplace(served->Client());
        cache->Start();
        ASSERT_TRUE(Until([this] { return cache->Session() != nullptr; }));
    }
    void TearDown() override {
        cache.reset();
        served.reset();
    }

    QString Text(const char16_t* name) const {
        return cache->Session()->Value(cache->Session()->Find(u"K1.Mill."_s + QString::fromUtf16(name))).ToText();
    }
};

}  // namespace

// The archive of a plant holds every hour, and each can be understood by itself.
TEST(Exchange, HistoryMadeInAdvance) {
    KnowBlocks();
    QTemporaryDir folder;
    QFile file(folder.filePath(u"Demo.plant"_s));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(R"(project Demo
controller K1
  aggregate Mill
    Wires : PFBData
      @field Runs Bool Статус "Работает"
    Blink : PSetD
      .TImp = 60000
      >DISet = K1.True
    M1 : PMotor
      .CTm = 100
      >S1 = Mill.Blink.Status
)") > 0);
    file.close();
    const TDateTime now = Now();
    QProcess plant;
    plant.start(ProgramPath(u"plant"_s), {u"history"_s, file.fileName(), folder.path(), u"3"_s});
    ASSERT_TRUE(plant.waitForFinished(60'000) && plant.exitCode() == 0) << plant.readAllStandardError().constData();

    int events = 0;
    for (int hour = 3; hour >= 1; --hour) {
        const TDateTime time = now - hour / 24.0;
        const auto found = THourFile::Load(GetArcPath(folder.path(), false, time) + GetArcName(time));
        ASSERT_TRUE(found) << hour;
        const auto project = LoadProjectFromArchive(found->InitSection());
        ASSERT_TRUE(project);
        TArcRecords records(found->Records());
        for (TArcRecord r; records.Next(r); ++events) {
            const TFB* fb = project->FBByGlobalId(r.GlobalId);
            ASSERT_TRUE(fb && fb->FieldArchiveFlag(r.FieldIndex));
            EXPECT_GE(r.Time, HourStart(time));
            TFieldValue::FromBytes(fb->FieldStorageKind(r.FieldIndex), r.Value);
        }
    }
    EXPECT_GT(events, 0);
}

// Whoever reads the hour later must not see the last values of the server before, nor another plant's as this one's.
TEST(Exchange, AnHourGoesOnAfterARestart) {
    KnowBlocks();
    QTemporaryDir folder;
    const TDateTime noon = 39522.5;
    const auto run = [&](const QString& field, float value) {
        const auto project = std::make_shared<TProject>();
        const TProjectScope bound(project.get());
        LoadPlantText(
            *project,
            {u"controller K1"_s, u" aggregate A"_s, u"  D : PFBData"_s, u"   @field "_s + field + u" Уставка"_s},
            QString());
        const auto tags = std::make_unique<TTagSession>(project);
        TPlantArchive archive(folder.path(), tags);
        archive.GoOn(noon);
        project->FindFBByPath(u"K1.A.D")->SetFieldValue(1, &value);
        tags->Refresh(noon, [&](int tag) { archive.Note(tag, noon); });
        archive.Save(noon);

        const auto hour = THourFile::Load(GetArcPath(folder.path(), false, noon) + GetArcName(noon));
        QStringList told;
        TArcRecords records(hour->Records());
        for (TArcRecord r; records.Next(r);)
            if (r.GlobalId == 3) told << TFieldValue::FromBytes(fdtFloat, r.Value).ToText();
        return told.join(u' ');
    };
    EXPECT_EQ(run(u"V Float"_s, 50), u"50"_s);
    EXPECT_EQ(run(u"V Float"_s, 0), u"50 0"_s);
    EXPECT_EQ(run(u"W Long"_s, 0), QString());
}

TEST_F(Connected, OrdersEditsAndMessages) {
    const auto session = cache->Session();
    TFB* motor = GetProject()->FindFBByPath(u"K1.Mill.M1");
    ASSERT_TRUE(motor);

    // A property form edits a copy; the server takes what differs and saves the project beside the plant text.
    const QByteArray image = [&] {
        const TProjectDataLock locked;
        return session->Project().Save();
    }();
    const auto edited = LoadProjectFromMemory(image), unedited = LoadProjectFromMemory(image);
    TFB &now = *edited->FBByGlobalId(motor->GlobalId()), &before = *unedited->FBByGlobalId(motor->GlobalId());
    const qint32 controlTime = 40;
    now.SetFieldValue(7, &controlTime);
    now.Refs[7] = now.Refs[6];
    EXPECT_TRUE(cache->ApplyFBChanges(true, *motor, now, before));
    EXPECT_TRUE(
        Until([&] { return Text(u"M1.CTm") == u"40" && QFile::exists(served->Folder.filePath(u"Motor.QXP"_s)); }));
    const auto saved = LoadProjectFromMemory([&] {
        QFile file(served->Folder.filePath(u"Motor.QXP"_s));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }());
    ASSERT_TRUE(saved);
    EXPECT_EQ(saved->FBByGlobalId(motor->GlobalId())->Refs[7], now.Refs[6]);
    EXPECT_EQ(motor->Refs[7], now.Refs[6]);                             // who wrote it sees it too
    EXPECT_FALSE(cache->ApplyFBChanges(true, *motor, before, before));  // nothing to send

    // The motor is told to start and does not answer: two alarms, each once.
    cache->CollectMessages(true);
    cache->SendFBCommand(*motor, 3);
    std::vector<TMessInfo> told;
    ASSERT_TRUE(Until([&] {
        while (auto message = cache->ExtractMessage()) {
            EXPECT_GT(message->StartTime, 40000) << message->FBName;  // none could end an alarm without it
            if (message->FBName == u"Привод" && message->Active()) told.push_back(*message);
        }
        return told.size() >= 2;
    }));
    EXPECT_EQ(told.size(), 2u);
    EXPECT_EQ(told[0].AgrName, u"Мельница"_s);
    EXPECT_EQ(told[0].FBNumber, motor->GlobalId());
    EXPECT_GE(told[0].Level, 4);
    EXPECT_FALSE(told[0].Text.isEmpty());
    EXPECT_EQ(Text(u"M1.Alm"), u"True"_s);

    // The server goes. Whoever still looks at the old session may do so.
    served->Server.kill();
    EXPECT_TRUE(Until([this] { return !cache->Session(); }));
    EXPECT_FALSE(cache->Send().get());
    EXPECT_FALSE(session->FullName(session->Count() - 1).isEmpty());
}
