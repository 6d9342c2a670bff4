#include <csignal>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include "archive/archive_project.h"
#include "archive/hour_file.h"
#include "base/disk_file.h"
#include "base/scoped.h"
#include "blocks/register.h"
#include "engine/cycle_hooks.h"
#include "engine/image.h"
#include "engine/naming.h"
#include "engine/project_loader.h"
#include "engine/registry.h"
#include "exchange/data_cache.h"
#include "exchange/discovery.h"
#include "plant/cycle.h"
#include "plant/plant_archive.h"
#include "plant/plant_text.h"
#include "support/built_image.h"
#include "support/every_type.h"
#include "support/paths.h"
#include "support/served_plant.h"

// Programs of others speak the same protocol: a script that shares no code with ours plays both ends against them.
TEST(Exchange, AStrangerUnderstandsBothEnds) {
    QProcess peer;
    peer.setProcessChannelMode(QProcess::MergedChannels);
    peer.start(u"python3"_s, {SourcePath(u"tests/plant/peer.py"_s), ProgramPath(u"plant"_s)});
    ASSERT_TRUE(peer.waitForFinished(300'000));
    EXPECT_EQ(peer.exitCode(), 0) << peer.readAll().constData();
}

// A property form begins with two copies of its block; the plant must not notice them come or go.
TEST(WorkingCopy, OfEveryBlockHoldsTheSameAndLeavesTheProjectAlone) {
    RegisterBlocks();
    TProject project;
    const TProjectScope bound(&project);
    BuildEverything(project);
    project.Dev(1)->SavePause = 77;
    project.Load(project.Save());
    const QByteArray image = project.Save();
    const TShiftList* shifts = project.Shifts;
    const int ids = project.MaxGlobalId();
    const auto stored = [](TFB& fb) {
        TByteWriter out;
        SaveFBFields(out, fb, sfProject | sfValues);
        SaveExtraBlock(out, fb, sfProject | sfValues);
        return out.Release();
    };
    project.ForEachFB([&](TFB& fb) {
        SCOPED_TRACE(DescribeFB(&fb).toStdString());
        const TFBPtr edited = fb.MakeWorkingCopy(), unedited = fb.MakeWorkingCopy();
        EXPECT_EQ(stored(*edited), stored(fb));
        EXPECT_EQ(DescribeFB(edited.get()), DescribeFB(&fb));
        EXPECT_TRUE(fb.InProject() && !edited->InProject());
    });
    EXPECT_EQ(project.Save(), image);
    EXPECT_EQ(project.Shifts, shifts);
    EXPECT_EQ(project.MaxGlobalId(), ids);
}

// Nobody sends the numbers of the tags: the server has them from the project that it runs, a workstation from its
// image.
TEST(Exchange, BothEndsNumberTheTagsOfEveryBlockAlike) {
    RegisterBlocks();
    const auto served = std::make_shared<TProject>(), loaded = std::make_shared<TProject>();
    BuildEverything(*served);
    served->SimulateOnSU = loaded->SimulateOnSU = true;
    served->NodeRole = nrServer;
    loaded->NodeRole = nrClient;
    {
        TPlantCycle plant(*served);
        for (int i = 0; i < 3; ++i) plant.Step();
    }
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
    Panel : PFBData
      @field Key Bool Уставка
      @field Note Str Уставка
      @field Lamp Bool Статус
      @field Gain Float Наладка
    Filter : PFltr
      >1 = Mill.Panel.Key
    Count : PFBDataCalc
      @field Lost Byte Аларм "Потеряно"
      @program
        Lost := 3
)";

    std::optional<TServedPlant> served;
    std::optional<TClientDataCache> cache;

    void SetUp() override {
        RegisterBlocks();
        served.emplace(BuiltImage(plant), u"Motor.QXP"_s);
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

    // What a property form does: applies its edits and waits for the result.
    TWriteResult Apply(const char16_t* block, bool save, const std::map<QString, TFieldValue>& fields = {},
                       const std::map<int, TFBAddr>& refs = {}) {
        const TFB& fb = *cache->Session()->Project().FindFBByPath(u"K1.Mill."_s + QString::fromUtf16(block));
        TFBEdits edits{{}, refs};
        for (const auto& [name, value] : fields) edits.Fields[fb.FieldNumberByName(name)] = value;
        QObject form;
        std::optional<TWriteResult> result;
        cache->ApplyFBChanges(save, fb, edits, {&form, [&](const TWriteResult& r) { result = r; }});
        EXPECT_FALSE(result);
        EXPECT_TRUE(Until([&] { return result.has_value(); }));
        return result.value_or(TWriteResult());
    }
    bool IsSaved() const { return QFile::exists(served->Folder.filePath(u"Motor.BAK"_s)); }
    void SetLevel(TSecureMode level) {
        cache->WriteData(stSecureMode, TFieldValue::Of(fdtByte, level));
        cache->Send();
        ASSERT_TRUE(Until([&] { return cache->Session()->Value(stSecureMode).Raw == level; }));
    }
};

}  // namespace

// The archive of a plant holds every hour, and each can be understood by itself.
TEST(Exchange, HistoryMadeInAdvance) {
    RegisterBlocks();
    QTemporaryDir folder;
    QFile file(folder.filePath(u"Demo.plant"_s));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(R"(project Demo
controller K1
  aggregate Mill
    Wires : PFBData
      @field Runs Bool Уставка "Работает"
    Blink : PSetD
      .TImp = 60000
      >DISet = K1.True
    M1 : PMotor
      .CTm = 100
      >S1 = Mill.Blink.Status
)") > 0);
    file.close();
    const TDateTime now = Now();
    const QString diary = folder.filePath(u"Demo.diary"_s);
    const QByteArray hourBeforeLast = QByteArray::number(SplitDateTime(now - 2 / 24.0).Hour).rightJustified(2, '0');
    WriteDiskFile(diary, hourBeforeLast + ":20 K1.Mill.Wires.Runs = True\n" + hourBeforeLast +
                             ":10 K1.Mill.Wires.Runs = False  # the order of the lines is free\n");
    const auto history = [&](const QString& hours) {
        return QProcess::execute(ProgramPath(u"plant"_s), {u"history"_s, file.fileName(), folder.path(), hours, diary});
    };
    ASSERT_EQ(history(u"3"_s), 0);
    const QString oldest = HourFileName(folder.path(), now - 3 / 24.0);
    const QByteArray written = ReadWholeFile(oldest);
    ASSERT_EQ(history(u"5"_s), 0);
    EXPECT_TRUE(QFile::exists(HourFileName(folder.path(), now - 4 / 24.0)));
    EXPECT_TRUE(ReadWholeFile(oldest) == written) << "a longer history stops short of what is there";
    EXPECT_NE(history(u"2"_s), 0);

    int events = 0;
    std::vector<int> minutesOfDiary;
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
            if (hour == 2 && fb->Name() == u"Wires") minutesOfDiary.push_back(SplitDateTime(r.Time).Minute);
        }
    }
    EXPECT_GT(events, 0);
    EXPECT_EQ(minutesOfDiary, (std::vector{10, 20}));
}

TEST(Exchange, WhoCallsAtTheStartSeesNoSensorAtZero) {
    RegisterBlocks();
    const TServedPlant plant(
        "controller K1\n aggregate A\n  L : PIAPoint\n   >AIACP = A.D.Code\n"
        "  D : PFBData\n   @field Code Word Рабочие данные (RW)\n  Sensor : PSCV\n   @program\n    D.Code := 30000\n");
    TClientDataCache cache(plant.Client());
    double first = 0;
    cache.OnSession = [&first](const TClientDataCache::TSessionPtr& session) {
        if (session) first = session->Value(session->Find(u"K1.A.L.XT"_s)).Number();
    };
    cache.Start();
    ASSERT_TRUE(Until([&] { return cache.Session() != nullptr; }));
    EXPECT_NEAR(first, 45.8, 0.1);
}

// A start is no fall of all sensors to zero, and an alarm that it finds is told.
TEST(Exchange, TheArchiveBeginsWhenTheSensorsHaveBeenRead) {
    RegisterBlocks();
    QTemporaryDir folder;
    const TServedPlant plant(
        "controller K1\n aggregate A\n  D : PFBData\n   @field Code Word Уставка\n   .Code = 30000\n"
        "  L : PIAPoint\n   .XBH = 30\n   .XBHH = 40\n   >AIACP = A.D.Code\n",
        u"Motor.plant"_s, {u"--archive"_s, folder.path()});
    std::optional<THourFile> hour;
    ASSERT_TRUE(Until([&] { return (hour = THourFile::Load(HourFileName(folder.path(), Now()))).has_value(); }));
    const auto project = LoadProjectFromArchive(hour->InitSection());
    const TFB& level = *project->FindFBByPath(u"K1.A.L");
    const int value = level.FieldNumberByName(u"XI"), alarm = level.FieldNumberByName(u"XAHH");
    TFieldsDataBuff slice;
    slice.Unpack(TInitSection::Read(hour->InitSection()).Slice);
    int found = 0;
    for (int i = 0; i < slice.Count(); ++i)
        if (const TTagAddr at = slice.Item(i).Addr; at.FB == level.GlobalId() && at.Field == value) {
            EXPECT_NEAR(slice.Value(i, fdtFloat).Number(), 45.8, 0.1);
            ++found;
        }
    TArcRecords records(hour->Records());
    for (TArcRecord r; records.Next(r);)
        if (r.GlobalId == level.GlobalId() && r.FieldIndex == alarm) found += r.Value == "\1";
    EXPECT_EQ(found, 2);
}

TEST(Exchange, AValueThatItsBlockAnnouncesIsArchivedOnceChangedOrNot) {
    RegisterBlocks();
    QTemporaryDir folder;
    const auto project = std::make_shared<TProject>();
    LoadPlantText(*project, {u"controller K1"_s, u" aggregate A"_s, u"  D : PFBData"_s, u"   @field V Float Уставка"_s},
                  QString());
    TServedProject served(project, 39522.5);
    const TPlantArchive archive(folder.path(), served);
    TFB& data = *project->FindFBByPath(u"K1.A.D");
    const auto noted = [&] {
        int count = 0;
        served.Tags().Refresh(39522.5, [&count](int) { ++count; });
        return count;
    };
    data.NotifyFieldChange(1);
    EXPECT_EQ(noted(), 1);
    EXPECT_EQ(noted(), 0);
    *static_cast<float*>(data.FieldAddr(1)) = 5;
    data.NotifyFieldChange(1);
    EXPECT_EQ(noted(), 1);
}

TEST(PlantCycle, CallsTheCycleHookUntilABlockStopsIt) {
    TProject project;
    project.AddDevice(1);
    int calls = 0;
    const TScoped hook(CycleHook, [&calls] { ++calls; });
    TPlantCycle plant(project);
    plant.Step();
    project.OnStopServe();
    plant.Step();
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(project.Dev(1)->Status, dsNoMaster);  // a second cycle would have made it the master
}

TEST_F(Connected, OrdersEditsAndMessages) {
    const auto session = cache->Session();
    TFB* motor = GetProject()->FindFBByPath(u"K1.Mill.M1");
    ASSERT_TRUE(motor);

    // The server takes what a property form has edited, and saves the project.
    SetLevel(smAdmin);
    const TFBAddr wire = motor->Refs[6];
    EXPECT_TRUE(Apply(u"M1", false, {{u"CTm"_s, TFieldValue::Of(fdtLong, 40)}}, {{8, wire}}).Confirmed);
    EXPECT_TRUE(Apply(u"M1", true).Confirmed);  // "Сохранить" after "Применить"
    EXPECT_TRUE(Until([&] { return Text(u"M1.CTm") == u"40" && IsSaved(); }));
    const auto saved = LoadProjectFromMemory([&] {
        QFile file(served->Folder.filePath(u"Motor.QXP"_s));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }());
    ASSERT_TRUE(saved);
    EXPECT_EQ(saved->FBByGlobalId(motor->GlobalId())->Refs[7], wire);
    EXPECT_EQ(motor->Refs[7], wire);  // who wrote it sees it too

    // The motor is told to start and does not answer: one alarm, once.
    cache->CollectMessages(true);
    cache->SendFBCommand(*motor, 3);
    std::vector<TMessInfo> told;
    ASSERT_TRUE(Until([&] {
        while (auto message = cache->ExtractMessage()) {
            EXPECT_GT(message->StartTime, 40000) << message->FBName;  // none could end an alarm without it
            if (message->FBName == u"Привод" && message->Active()) told.push_back(*message);
        }
        return !told.empty();
    }));
    EXPECT_EQ(told.size(), 1u);
    EXPECT_EQ(told[0].AgrName, u"Мельница"_s);
    EXPECT_EQ(told[0].FBNumber, motor->GlobalId());
    EXPECT_GE(told[0].Level, 4);
    EXPECT_FALSE(told[0].Text.isEmpty());
    EXPECT_EQ(Text(u"M1.Alm"), u"True"_s);

    // A workstation that starts now learns of them too.
    cache.emplace(served->Client());
    cache->CollectMessages(true);
    cache->Start();
    QStringList texts;
    EXPECT_TRUE(Until([&] {
        const auto message = cache->ExtractMessage();
        if (message) texts << message->Text;
        return message && message->FBName == u"Привод" && message->Active();
    }));
    EXPECT_TRUE(Until([&] {
        if (const auto message = cache->ExtractMessage()) texts << message->Text;
        return texts.contains(u"Потеряно: 3");
    }));

    // The server goes. Whoever still looks at the old session may do so.
    served->Server.kill();
    EXPECT_TRUE(Until([this] { return !cache->Session(); }));
    QString failed;
    cache->OnOrdersFailed = [&failed](const QString& text) { failed = text; };
    cache->SendFBCommand(*motor, 3);
    EXPECT_TRUE(Until([&] { return failed.contains(u"не отправлена"); }));
    EXPECT_FALSE(session->FullName(session->Count() - 1).isEmpty());
}

// A pipe in place of the file that is written first holds its writer as a dead disk would.
TEST_F(Connected, ADiskThatHangsDoesNotHoldThePlantAndARestartFindsWhatOperatorsSet) {
    cache.reset();
    QString text = QString::fromUtf8(plant) +
                   uR"(    Dose : PFBDataInp
    Program : PFBDataCalc
      @field Since Long Вычисляемое
      @program
        IF (Dose.XT = 5) AND NOT IsTimerStarted(Since) THEN StartTimer(Since);
        IF IsTimerStarted(Since) AND (GetTimer(Since) > 100) THEN Dose.XT := 3
)"_s;
    served.emplace(BuiltImage(text.replace(u"K1\n"_s, u"K1\n  .SaveSettingsPeriod = 1\n"_s)), u"Motor.QXP"_s);
    const auto connect = [this] {
        cache.emplace(served->Client());
        cache->Start();
        return Until([this] { return cache->Session() != nullptr; });
    };
    const auto order = [this](int tag, const TFieldValue& value) {
        cache->WriteData(tag, value);
        cache->Send();
        return Until([&] { return cache->Session()->Value(tag) == value; });
    };
    const QByteArray pipe = QFile::encodeName(served->Folder.filePath(u"Motor_Settings.TMP"_s));
    const QString settings = served->Folder.filePath(u"Motor_Settings.qxs"_s);
    ASSERT_EQ(mkfifo(pipe.constData(), 0600), 0);
    ASSERT_TRUE(connect());
    const int key = cache->Session()->Find(u"K1.Mill.Panel.Key");
    cache->WriteData(stSavePrj, TFieldValue::Of(fdtBool, true));
    EXPECT_TRUE(order(key, TFieldValue::Of(fdtBool, true)));
    EXPECT_TRUE(order(key, TFieldValue::Of(fdtBool, false))) << "the plant stands still";
    EXPECT_FALSE(QFile::exists(settings));
    QFile disk(QFile::decodeName(pipe));
    ASSERT_TRUE(disk.open(QIODevice::ReadOnly));  // it refuses the first settings and takes what comes behind
    EXPECT_TRUE(Until([&] { return QFile::exists(settings); }));

    EXPECT_TRUE(order(cache->Session()->Find(u"K1.Mill.Dose.XT"), TFieldValue::Of(fdtFloat, 5)));
    EXPECT_TRUE(order(key, TFieldValue::Of(fdtBool, true)));
    std::this_thread::sleep_for(std::chrono::seconds(2));
    served->Server.kill();  // the power fails
    ASSERT_TRUE(served->Server.waitForFinished());
    served->Server.start();
    ASSERT_TRUE(served->Server.waitForReadyRead(20'000) && connect());
    EXPECT_EQ(Text(u"Panel.Key"), u"True"_s);
    EXPECT_EQ(Text(u"Dose.XT"), u"3"_s) << "what a program has made of an entry";

    // An engineer builds the plant anew: with a block and two kept fields more, by which the numbers of all blocks
    // move, and then with those two in the other order, by which nothing moves but their names.
    const auto rebuild = [&](const QString& from, const QString& to) {
        served->Server.terminate();
        EXPECT_TRUE(served->Server.waitForFinished() && served->Server.exitCode() == 0 && text.contains(from));
        WriteDiskFile(served->Folder.filePath(u"Motor.QXP"_s), BuiltImage(text.replace(from, to)));
        served->Server.start();
        EXPECT_TRUE(served->Server.waitForReadyRead(20'000) && connect());
    };
    const QString on = u"      @field On Bool Уставка\n"_s, off = u"      @field Off Bool Уставка\n"_s;
    rebuild(u"  Panel : "_s, u"  Added : PFBData\n"_s + on + off + u"  Panel : "_s);
    EXPECT_EQ(Text(u"Panel.Key"), u"True"_s);
    EXPECT_EQ(Text(u"Added.On"), u"False"_s);
    EXPECT_TRUE(order(cache->Session()->Find(u"K1.Mill.Added.On"), TFieldValue::Of(fdtBool, true)));
    rebuild(on + off, off + on);
    EXPECT_EQ(Text(u"Added.On"), u"True"_s);
    EXPECT_EQ(Text(u"Added.Off"), u"False"_s);

    // A second server on the same files leaves them to the first.
    QProcess second;
    second.setProcessChannelMode(QProcess::MergedChannels);
    second.start(ProgramPath(u"plant"_s),
                 {u"serve"_s, served->Folder.filePath(u"Motor.QXP"_s), u"--port"_s, QString::number(FreePlantPort())});
    QString said;
    EXPECT_TRUE(
        Until([&] { return (said += QString::fromUtf8(second.readAll())).contains(u"уже ведёт другой сервер"); }));
    second.kill();
    second.waitForFinished();
}

TEST_F(Connected, AnEditThatCannotBeSentStopsTheApplyAndIsNamed) {
    SetLevel(smOper);
    const TFieldValue on = TFieldValue::Of(fdtBool, true);
    const TFBAddr wire = cache->Session()->Project().FindFBByPath(u"K1.Mill.M1")->RefAt(7);
    const std::tuple<const char16_t*, QString, TFieldValue> cases[] = {
        {u"Panel.Lamp", u"Lamp"_s, on},
        {u"прав на изменение поля K1.Mill.Panel.Gain", u"Gain"_s, TFieldValue::Of(fdtFloat, 2)},
        {u"Panel.Note", u"Note"_s, TFieldValue::Of(QString(MaxLongStr + 1, u'x'))},
    };
    for (const auto& [told, field, value] : cases) {
        const TWriteResult result = Apply(u"Panel", true, {{u"Key"_s, on}, {field, value}});
        EXPECT_FALSE(result.Confirmed);
        EXPECT_TRUE(result.Problem.contains(QStringView(told))) << result.Problem.toStdString();
    }
    EXPECT_TRUE(Apply(u"Panel", true, {{u"Key"_s, on}}, {{1, wire}}).Problem.contains(u"количество ссылок"));
    EXPECT_TRUE(Apply(u"M1", false, {}, {{8, wire}}).Problem.contains(u"нет прав"));
    EXPECT_TRUE(Apply(u"Panel", false, {{u"Note"_s, TFieldValue::Of(u"смена 2"_s)}}).Confirmed);
    EXPECT_TRUE(Until([this] { return Text(u"Panel.Note") == u"смена 2"; }));
    EXPECT_EQ(Text(u"Panel.Key"), u"False"_s);
    EXPECT_FALSE(IsSaved());
}

// The server's disk refuses it, or an engineer has built the plant anew while the former one runs on.
TEST_F(Connected, ASaveThatFailsIsToldWithItsReason) {
    SetLevel(smAdmin);
    QStringList told;
    cache->OnOrdersFailed = [&told](const QString& text) { told << text; };
    const QString file = served->Folder.filePath(u"Motor.QXP"_s);
    const auto save = [this](bool key) {
        return Apply(u"Panel", true, {{u"Key"_s, TFieldValue::Of(fdtBool, key)}}).Confirmed;
    };
    ASSERT_TRUE(QFile::remove(file) && QDir().mkpath(file));
    EXPECT_TRUE(save(true)) << "the edit itself is taken";
    EXPECT_TRUE(Until([&] { return told.size() == 1 && told[0].contains(u"не подтвердил, что проект сохранён"); }));
    for (const QString& note : {u"1"_s, u"2"_s})
        EXPECT_TRUE(Apply(u"Panel", false, {{u"Note"_s, TFieldValue::Of(note)}}).Confirmed);
    EXPECT_NE(cache->Session()->Value(stSavePrj).Raw, 0u) << "other orders do not hide it";
    ASSERT_TRUE(QDir().rmdir(file));
    EXPECT_TRUE(save(false));
    EXPECT_TRUE(QFile::exists(file));
    EXPECT_EQ(told.size(), 1);

    const QByteArray next = BuiltImage(QString::fromUtf8(plant) + u"    Next : PFBData\n"_s);
    WriteDiskFile(file, next);
    EXPECT_TRUE(save(true));
    EXPECT_TRUE(Until([&] { return told.size() == 2 && told[1].contains(u"новая сборка"); }));
    EXPECT_EQ(ReadWholeFile(file), next);

    cache.reset();
    served.emplace(plant);  // from its text
    cache.emplace(served->Client());
    cache->OnOrdersFailed = [&told](const QString& text) { told << text; };
    cache->Start();
    ASSERT_TRUE(Until([this] { return cache->Session() != nullptr; }));
    EXPECT_TRUE(save(true));
    EXPECT_TRUE(Until([&] { return told.size() == 3 && told[2].contains(u"запущен из текста"); }));
    EXPECT_FALSE(QFile::exists(served->Folder.filePath(u"Motor.QXP"_s)));
}

// Nobody looks into the server's log before the restart that loses them.
TEST_F(Connected, SettingsThatTheDiskRefusesAreAnAlarm) {
    const QString settings = served->Folder.filePath(u"Motor_Settings.qxs"_s);
    const auto enter = [this](bool key) {
        cache->WriteData(cache->Session()->Find(u"K1.Mill.Panel.Key"), TFieldValue::Of(fdtBool, key));
        cache->Send();
    };
    cache->CollectMessages(true);
    const auto told = [this](bool active) {
        return Until([this, active] {
            const auto message = cache->ExtractMessage();
            return message && message->FBName == u"K1" && message->Active() == active;
        });
    };
    QFile::remove(settings);
    ASSERT_TRUE(QDir().mkpath(settings));
    enter(true);
    EXPECT_TRUE(told(true));
    ASSERT_TRUE(QDir().rmdir(settings));
    enter(false);
    EXPECT_TRUE(told(false));
}

TEST_F(Connected, AnOrderThatTimedOutIsToldAndNeverCarriedOut) {
    QStringList failed;
    cache->OnOrdersFailed = [&failed](const QString& text) { failed << text; };
    const pid_t server = pid_t(served->Server.processId());
    kill(server, SIGSTOP);
    siginfo_t stopped;
    waitid(P_PID, id_t(server), &stopped, WSTOPPED | WNOWAIT);
    for (const auto& [name, value] :
         {std::pair(u"Key"_s, TFieldValue::Of(fdtBool, 1)), {u"Note"_s, TFieldValue::Of(u"x"_s)}}) {
        cache->WriteData(cache->Session()->Find(u"K1.Mill.Panel."_s + name), value);
        cache->Send();
    }
    ASSERT_TRUE(Until([&] { return !failed.isEmpty(); }));
    EXPECT_EQ(failed, QStringList{u"Команда не подтверждена сервером: K1.Mill.Panel.Key.\n"
                                  u"Команда не отправлена: K1.Mill.Panel.Note: нет связи с сервером."_s});
    EXPECT_FALSE(cache->Session());

    kill(server, SIGCONT);
    ASSERT_TRUE(Until([this] { return cache->Session() != nullptr; }));
    EXPECT_EQ(Text(u"Panel.Key"), u"False"_s);
}
