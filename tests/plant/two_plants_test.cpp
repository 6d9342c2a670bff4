// Two plants that talk to each other: as projects on the stepped clock, and as processes of their own.
#include <gtest/gtest.h>
#include <unistd.h>

#include <QRegularExpression>

#include "base/folders.h"
#include "base/log.h"
#include "blocks/datalink/simulation_tags.h"
#include "blocks/register.h"
#include "engine/external_simulation.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"
#include "ports/port_settings.h"
#include "support/served_plant.h"

namespace {

// It has a real bus on a serial port that does not exist.
const QString simulatedPlant =
    uR"(project Motor
controller K1
  aggregate A
    Line : PComPort
      .COMPort = 92
    Bus : PFBDisp7188
      >Port = A.Line
    Starter : PFBIOBoolOut
      >Disp = A.Bus
      .UnitType = 28
      .UnitNo = 1
      .Speed = 9600
      .Channels = 5
    Current : PFBIOFltInp upper
      >Disp = A.Bus
      .UnitType = 11
      .UnitNo = 2
      .Speed = 9600
      .Channels = 8
    Scale : PImitPort
    Test : PFBEchoTest
      >Port = A.Scale
      .UsePkt = 3
    Panel : PFBData upper
      @field Run Bool Уставка
      @field Amps Int Статус
    Logic : PSCV upper
      @program
        Starter.DO1 := Panel.Run;
        Panel.Amps := Current.AI2;
)"_s;

const QString simulatingPlant =
    uR"(project Motor
controller _K1
  aggregate A
    Bus : PFBDispImit
      .DispType = 1
      .DispKind = 92
    Starter : PFBIOBoolInp
      >Disp = A.Bus
      .UnitType = 28
      .UnitNo = 1
      .Speed = 9600
      .Channels = 5
    Current : PFBIOFltOut upper
      >Disp = A.Bus
      .UnitType = 11
      .UnitNo = 2
      .Speed = 9600
      .Channels = 8
    Scale : PImitPort
    Echo : PFBEcho
      >Port = A.Scale
    Model : PSCV upper
      @program
        Current.AO2 := 5;
        IF Starter.DI1 THEN Current.AO2 := 120;
)"_s;

// Keeps the shared memory of this test apart from that of any other.
struct TwoPlants : testing::Test {
    TwoPlants() {
        RegisterBlocks();
        SetSettingsFolder(settings.path());
        PortSettings().SetStr(u"MemoryPrefix", Format(u"two%d-", getpid()));
    }
    ~TwoPlants() override { SetSettingsFolder(settingsBefore); }

    const QString settingsBefore = SettingsFolder();
    const QTemporaryDir settings;
};

// ── On the stepped clock ────────────────────────────────────────────────────────────────────────────────────────────

struct TSteppedPlant {
    TSteppedPlant(const QString& text, const QString& fileName) {
        Project.SimulateOnSU = true;
        Project.NodeRole = nrClient;
        LoadPlantText(Project, text.split(u'\n'), fileName);
        Project.FileName = fileName;
        Project.NodeRole = nrRunner;
        Cycle.emplace(Project);
    }
    TDevice& Controller() { return *Project.Dev(1); }
    TTarget Field(QStringView path) { return Controller().Resolve(Controller().ParseFieldRef(path)); }
    qint64 Number(QStringView path) { return IntegerValue(Field(path).Value, Field(path).Storage); }

    TProject Project;
    std::optional<TPlantCycle> Cycle;
};

struct Simulation : TwoPlants {
    void Run(int ticks) {
        for (; ticks > 0; ticks -= 5) {
            TSteppedClock::Tick += 5;
            if (mill) mill->Cycle->Step();
            if (model) model->Cycle->Step();
        }
    }
    void StartMill(const QString& text = simulatedPlant) { mill.emplace(text, settings.filePath(u"Mill.plant"_s)); }
    void StartModel(const QString& text = simulatingPlant) { model.emplace(text, settings.filePath(u"_Mill.plant"_s)); }
    QString Told() { return std::exchange(messages, {}).join(u'|'); }

    const TScoped<bool> on{ExternalSimulation, true}, memory{SimulationOverSharedMemory, true};
    const TSteppedClock clock;
    QStringList messages;
    const TMessageScope heard{[this](const QString& text) { messages << text; }};
    const TLogScope unlogged{[](const QString&, quint8) {}};
    std::optional<TSteppedPlant> mill, model;
};

// ── As processes ────────────────────────────────────────────────────────────────────────────────────────────────────

// A served plant and a workstation that looks at it.
class TWatchedPlant {
public:
    TWatchedPlant(const QString& text, const QStringList& options, const QString& fileName = u"Mill.plant"_s)
        : served(text.toUtf8(), fileName, options + QStringList{u"--settings"_s, SettingsFolder()}),
          cache(served.Client()) {
        cache.Start();
    }
    // An orderly end gives the shared memory back.
    ~TWatchedPlant() {
        served.Server.terminate();
        served.Server.waitForFinished();
    }
    void Kill() { served.Server.kill(); }

    bool Comes(QStringView tag, int value) {
        return Until([&] {
            const auto& session = cache.Session();
            return session && session->Value(session->Find(tag)).ToText() == QString::number(value);
        });
    }
    void Write(QStringView name, int value) {
        ASSERT_TRUE(Until([this] { return cache.Session() != nullptr; }));
        const int tag = cache.Session()->Find(name);
        cache.WriteData(tag, TFieldValue::Of(cache.Session()->Info(tag).Kind, value));
        cache.Send();
    }

private:
    TServedPlant served;
    TClientDataCache cache;
};

QString LinkedPlant(const QString& port, const QString& writes, const QString& reads) {
    return Format(
        uR"(project Motor
controller K1
  aggregate A
    Line : %s
    Conf : PFBDataConf
      >Port = A.Line
      .PktTimeOut = 20
      .DownTimeCnt = 10
    Out : PFBDataLinkWrite
      @link %s
      @field Rate Long Уставка
      >DataConf = A.Conf
      .Rate = 1
    In : PFBDataLinkRead
      @link %s
      @field Rate Long Статус
      >DataConf = A.Conf
)",
        port, writes, reads);
}

void ExchangeAndOutliveAKill(const QString& millPort, const QString& kilnPort) {
    const QString kilnText = LinkedPlant(kilnPort, u"Kiln"_s, u"Mill"_s);
    TWatchedPlant mill(LinkedPlant(millPort, u"Mill"_s, u"Kiln"_s), {});
    std::optional<TWatchedPlant> kiln(std::in_place, kilnText, QStringList());
    mill.Write(u"K1.A.Out.Rate", 70);
    kiln->Write(u"K1.A.Out.Rate", 80);
    ASSERT_TRUE(kiln->Comes(u"K1.A.In.Rate", 70));
    ASSERT_TRUE(mill.Comes(u"K1.A.In.Rate", 80));
    ASSERT_TRUE(mill.Comes(u"K1.A.Conf.K1_A_In", dlOk));

    kiln->Kill();
    ASSERT_TRUE(mill.Comes(u"K1.A.Conf.K1_A_In", dlNoLink));
    kiln.emplace(kilnText, QStringList());
    EXPECT_TRUE(kiln->Comes(u"K1.A.In.Rate", 70));
    EXPECT_TRUE(mill.Comes(u"K1.A.In.Rate", 1));
    EXPECT_TRUE(mill.Comes(u"K1.A.Conf.K1_A_In", dlOk));
}

}  // namespace

TEST_F(TwoPlants, ExchangeTagsOverUdp) {
    const QString network = Format(u"127.%d.%d.", 100 + getpid() / 256 % 100, getpid() % 256);
    const QStringView port = u"PUDPPort\n      .IPAddr = \"%s%d %0:s%2:d\"";
    ExchangeAndOutliveAKill(Format(port, network, 201, 202), Format(port, network, 202, 201));
}

TEST_F(TwoPlants, ExchangeTagsOverSharedMemory) {
    ExchangeAndOutliveAKill(u"PTesselPort"_s, u"PTesselPort\n      .Format = \"WR\""_s);
}

TEST_F(TwoPlants, OneSimulatesTheOthersInputsAndOutputs) {
    const QStringList options{u"--external-simulation=memory"_s};
    TWatchedPlant mill(simulatedPlant, options);
    ASSERT_TRUE(mill.Comes(u"K1.Status", dsWaitImit));
    std::optional<TWatchedPlant> model(std::in_place, simulatingPlant, options, u"_Mill.plant"_s);
    ASSERT_TRUE(mill.Comes(u"K1.A.Panel.Amps", 5));
    mill.Write(u"K1.A.Panel.Run", 1);
    ASSERT_TRUE(mill.Comes(u"K1.A.Panel.Amps", 120));

    model->Kill();
    ASSERT_TRUE(mill.Comes(u"K1.Status", dsWaitImit));
    model.emplace(simulatingPlant, options, u"_Mill.plant"_s);
    mill.Write(u"K1.A.Panel.Run", 0);
    EXPECT_TRUE(mill.Comes(u"K1.Status", dsOn));
    EXPECT_TRUE(mill.Comes(u"K1.A.Panel.Amps", 5));
}

TEST_F(TwoPlants, OneSimulatesTheUpperLevelAloneBesideRealControllers) {
    const QStringList options{u"--external-simulation=memory"_s, u"--lower-level"_s};
    const auto onTheUpperLevel = [](QString text) {  // a dispatcher is the controller's unless it says otherwise
        static const QRegularExpression head(u"(aggregate A|PFBDisp\\w+|PFBIOBool\\w+)\n"_s);
        return text.replace(head, u"\\1 upper\n"_s);
    };
    TWatchedPlant mill(onTheUpperLevel(simulatedPlant), options);
    const TWatchedPlant model(onTheUpperLevel(simulatingPlant), options, u"_Mill.plant"_s);
    ASSERT_TRUE(mill.Comes(u"K1.A.Panel.Amps", 5));
    mill.Write(u"K1.A.Panel.Run", 1);
    EXPECT_TRUE(mill.Comes(u"K1.A.Panel.Amps", 120));
}

TEST_F(Simulation, CarriesPortsTooAndGivesTheBusBackWhenItIsForbidden) {
    StartMill();
    StartModel();
    Run(1500);
    EXPECT_EQ(mill->Controller().Status, dsOn);
    EXPECT_EQ(mill->Number(u"A.Panel.Amps"), 5);
    EXPECT_GT(mill->Number(u"A.Test.Count"), 0);
    EXPECT_EQ(mill->Number(u"A.Test.Errors"), 0);
    EXPECT_EQ(mill->Number(u"A.Line.Connected"), 0);
    EXPECT_EQ(Told(), QString());

    mill->Controller().CanImit = false;
    Run(100);
    EXPECT_EQ(Told(), u"Имитация для контроллера K1 прекращена"_s);
    EXPECT_EQ(mill->Controller().Status, dsWaitIO);
    mill->Controller().CanImit = true;
    Run(200);
    EXPECT_EQ(Told(), u"Имитация для контроллера K1 возобновлена"_s);
    EXPECT_EQ(mill->Controller().Status, dsOn);
}

TEST_F(Simulation, WaitsForTheFirstInputsAndHandsOnRawOutputsAtOnce) {
    StartMill(QString(simulatedPlant).replace(u".Channels = 5"_s, u".Channels = 5\n      .Inverse = 2"_s));
    StartModel();
    for (int i = 0; i < 300 && mill->Controller().Status != dsOn; ++i) Run(5);
    EXPECT_EQ(mill->Number(u"A.Current.AI2"), 5);
    Run(100);
    // Outputs change at every phase of the send period, and must not wait for its end.
    for (int i = 1; i <= 8; ++i) {
        *static_cast<TBool*>(mill->Field(u"A.Panel.Run").Value) = i % 2 == 1;
        Run(15);
        EXPECT_EQ(model->Number(u"A.Starter.DI"), 2 + i % 2) << i;
        Run(5 * i);
    }
}

TEST_F(Simulation, TellsOnceWhyItDoesNotWork) {
    StartMill();
    Run(8900);
    EXPECT_EQ(Told(), QString());
    Run(20'000);
    EXPECT_EQ(Told(),
              u"У контроллера K1 нет связи с ИТОУ или проектом по СУ.|"
              u"У контроллера K1 нет связи с ИТОУ или проектом по НУ."_s);

    StartMill();
    StartModel(QString(simulatingPlant).replace(u".UnitNo = 1"_s, u".UnitNo = 3"_s));
    Run(2000);
    ASSERT_EQ(messages.size(), 1);
    EXPECT_TRUE(Told().contains(u"контроллера _K1 на НУ. Вероятно"_s));

    model.reset();
    StartMill(simulatedPlant + u"    Twin : PImitPort\n"_s);
    Run(100);
    ASSERT_EQ(messages.size(), 1);
    EXPECT_TRUE(Told().endsWith(u"тэгов c полем Recv ФБ A.Scale"_s));
    EXPECT_EQ(mill->Controller().Status, dsWaitImit);
}

TEST_F(Simulation, NamesAreThoseThatOtherProgramsDerive) {
    StartModel(
        uR"(controller K1
  aggregate A
    Bus : PFBDispImit
      .DispType = 1
      .DispKind = 2
    In : PFBIOFltInp upper
      >Disp = A.Bus
      .UnitNo = 5
      .UnitType = 32
      .Speed = 9600
      .Prop1 = 0
      .Prop2 = 65535
      .Channels = 1
    Other : PFBIOFltInp upper
      .UnitNo = 202
      .Channels = 1)"_s);
    EXPECT_EQ(BuildTagList(model->Controller(), sdRead, slUpper).at(1).Name.left(3), "00!");
    EXPECT_EQ(BuildTagList(model->Controller(), sdRead, slUpper).at(0).Name, QByteArray("125W\xDC") + "051");
    EXPECT_EQ(SimLinkName(u"Dev1"_s, sdRead, slUpper), u"_DEV1"_s);
    EXPECT_EQ(SimLinkName(u"_Dev1"_s, sdWrite, slLower), u"_dev1"_s);
    EXPECT_EQ(SimLinkName(u"Мельница1"_s, sdRead, slUpper), u"_Hельниц"_s);
    EXPECT_EQ(SimLinkName(u"Мельница1"_s, sdWrite, slLower), u"Lельниц"_s);
}
