// What the scenarios of the basin manager cannot say: files, statements, checks, and a plant that changes under it.
#include "blocks/cement/manager/basin_manager.h"

#include <gtest/gtest.h>
#include <set>

#include <QDir>
#include <QTemporaryDir>

#include "base/disk_file.h"
#include "base/folders.h"
#include "base/log.h"
#include "blocks/cement/manager/basin_kinds.h"
#include "blocks/cement/manager/work_basin.h"
#include "blocks/cement/mixing_libraries.h"
#include "blocks/operator/inputs.h"
#include "blocks/operator/menus.h"
#include "blocks/register.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"
#include "support/lying_libraries.h"
#include "support/paths.h"
#include "support/scene.h"

namespace {

QStringList PlantOfScenario(const QString& name) {
    const QStringList lines = ReadLines(SourcePath(u"tests/blocks/cement/manager/"_s + name));
    return lines.first(lines.indexOf(u"---"_s));
}

// Whole numbers get the bytes of the float.
void MirrorInEveryField(TFB& fb, float value) {
    for (int n = 1; n <= fb.FieldCount(); ++n) {
        const TStorage kind = fb.FieldStorageKind(n);
        fb.SetFieldValue(n, kind == fdtStr ? TFieldValue::Of(u"?"_s) : TFieldValue{kind, ReadRaw(kind, &value)});
        fb.ValueName(n, fb.FieldValue(n));
        fb.MessageInfo(n);
    }
    for (const TCommandListKind kind : {cmdCaptions, cmdTable}) fb.CommandList(kind);
}

// The plant of the shift's log, ready to calculate the portion that V1 gives to G1.
class BasinManager : public testing::Test {
protected:
    BasinManager() {
        RegisterBlocks();
        SetSettingsFolder(Folder.path());
        ServerTime = 0;
        Project.SimulateOnSU = true;
        LoadPlantText(Project, PlantOfScenario(u"shift_log.scn"_s), u"manager"_s);
        Project.NodeRole = nrRunner;
        cycle.emplace(Project);
        Run(3);
        Basin(u"V1").SetSlurry({1.68f, 36, {46, 10.5f, 2.4f, 0, 0, 0, 1.9f}});
        Basin(u"V1").SetVolume(320);
        Basin(u"V1").UseMode = umDosed;
        Basin(u"G1").UseMode = umReceiver;
        Manager().CardsMenu->Chs = 1;
    }
    ~BasinManager() override {
        SetSettingsFolder(settingsBefore);
        SetMixingLibraryFolder({});
    }

    TSiloComplex& Manager() const { return dynamic_cast<TSiloComplex&>(*Project.FindFBByPath(u"K1.M")); }
    TSilo& Basin(QStringView name) const { return dynamic_cast<TSilo&>(*Manager().MemberByName(name)); }
    void Run(int cycles) {
        for (; cycles > 0; --cycles) {
            TSteppedClock::Tick += 10;
            cycle->Step();
        }
    }
    void Order(TFB& fb, quint32 command) { fb.Set<&TFBObj::Command>(qint32(command)); }
    int Calculate() {
        Order(*Manager().CalcBtn, 1);
        Run(1);
        EXPECT_TRUE(Manager().CalcFinished);
        return Manager().CalcResult;
    }
    void Execute(QStringView working) { Order(Basin(working), 0x80000001); }
    QDir Logs() const { return QDir(Folder.filePath(u"CalcLogs"_s)); }

    const TSteppedClock Clock;
    const QTemporaryDir Folder;
    QStringList Logged;
    const TLogScope Listening{[this](const QString& text, quint8) { Logged << text; }};
    TProject Project;

private:
    const QString settingsBefore = SettingsFolder();
    std::optional<TPlantCycle> cycle;
};

TEST_F(BasinManager, AnExecutedVariantIsToldToTheArchive) {
    QStringList statements;
    const TArchiveStatementScope archive([&](const QString& statement, quint16 manager) {
        statements << statement;
        EXPECT_EQ(manager, Manager().GlobalId());
    });
    ASSERT_EQ(Calculate(), mixDone);
    Execute(u"W1");
    const auto dose = [&](QStringView basin, QStringView volume) {
        return Format(
            u"INSERT INTO VOLSARCH(VOLSID          ,CALCID,BASSID,VOLUME) "
            u"VALUES(GEN_ID(VOLSARCH,1),17    , %d   ,%s )",
            Basin(basin).GlobalId(), volume);
    };
    const QString variant =
        u"INSERT INTO VARARCH(ARCHID           ,CALCID,DT,Hum  ,Dens , Ca  , Fe  , Si  , Al  , Mg  ,S    ,K ) "
        u"VALUES(GEN_ID(VARARCH,1),17    ,'15.03.2008 12:00:00', 38.68,  1.63, 42.89,  2.34, 13.52,  3.02,  0.00,"
        u"  0.00,  0.00);"_s;
    EXPECT_EQ(statements, (QStringList{variant, dose(u"V1", u"140.16"), dose(u"G1", u"1200.00")}));
}

TEST_F(BasinManager, EachCalculationOfASecondHasItsOwnLog) {
    Manager().UseFileLogging = true;
    ASSERT_EQ(Calculate(), mixDone);
    Manager().CardsMenu->Chs = 0;
    ASSERT_EQ(Calculate(), mixNoSolution);
    ASSERT_EQ(Logs().entryList(QDir::Files), (QStringList{u"15032008120000.txt"_s, u"15032008120001.txt"_s}));

    const auto linesOf = [&](const QString& file) {
        return From1251(ReadWholeFile(Logs().filePath(file))).split(u"\r\n"_s);
    };
    const QStringList good = linesOf(u"15032008120000.txt"_s), failed = linesOf(u"15032008120001.txt"_s);
    for (const char16_t* line :
         {u"Параметры,передаваемые в расчетную библиотеку(15.03.2008 12:00:00)", u"Тип расчета = Оптимальная смесь",
          u"K_LB :0.000", u"prKH :0.980", u"prP  :0.000", u"DevKH:0.020", u"UseMode = CorrBas",
          u"Ca:46.000; Si:10.500; Al:2.400; Mg:0.000; K:0.000; S:0.000; Fe:1.900", u"Код возврата функции = 0"})
        EXPECT_TRUE(good.contains(QStringView(line))) << QString::fromUtf16(line).toStdString();
    const auto volumeOf = [&](QStringView heading) { return good.value(good.indexOf(heading) + 2); };
    EXPECT_EQ(volumeOf(u"*******************Аргумент №1***********************"), u"Volume = 0.000"_s);
    EXPECT_TRUE(volumeOf(u"*******************Результат №1***********************").startsWith(u"Volume = 140.16"));
    EXPECT_TRUE(failed.contains(u"Техкарта не установлена."_s));
    EXPECT_TRUE(failed.contains(u"Код возврата функции = 4"_s));
}

TEST_F(BasinManager, AVariantStandsWhenItsLogCannotBeWritten) {
    WriteWholeFile(Logs().path(), "no folder");
    Manager().UseFileLogging = true;
    EXPECT_EQ(Calculate(), mixDone);
    EXPECT_NEAR(Basin(u"W1").KH, 0.98, 1e-4);
    EXPECT_EQ(Logged.filter(u"Протокол расчета смеси не записан"_s).size(), 1);
}

TEST_F(BasinManager, WithoutTheLibraryNothingIsCalculatedOrLogged) {
    SetMixingLibraryFolder(Folder.path());
    BlendCalc().Unload();
    Manager().UseFileLogging = true;
    EXPECT_EQ(Calculate(), blendNoLibrary);
    EXPECT_FALSE(Logs().exists());
    SetMixingLibraryFolder({});
    EXPECT_EQ(Calculate(), mixDone);
}

TEST_F(BasinManager, ALibraryThatLiesOrThrowsLeavesNoVariant) {
    const TLyingLibraries libraries;
    Manager().UseFileLogging = true;
    Manager().CalcTypeMenu->Chs = 2;
    EXPECT_EQ(Calculate(), blendException);
    EXPECT_TRUE(ReadWholeFile(Logs().filePath(u"15032008120000.txt"_s)).contains("\r\nout of order\r\n"));
    Manager().CalcTypeMenu->Chs = 1;
    EXPECT_EQ(Calculate(), mixNoSolution);
    Manager().CplxType = cxFlow;
    EXPECT_EQ(Calculate(), 7);
    EXPECT_FALSE(dynamic_cast<TWrkSilo&>(Basin(u"W1")).Variant);
}

TEST_F(BasinManager, TheLibraryIsGivenNoMoreArgumentsThanItsArrayHolds) {
    TCalcParam param{calcMix, {TBlendCalc::MaxArgs, {nullptr, {.UseMode = umFull, .Volume = 2, .Density = 1}}}};
    EXPECT_EQ(BlendCalc().Calc(param, false), mixDone);
    EXPECT_EQ(+param.Result.Volume, 50);
    param.Args.emplace_back();
    EXPECT_THROW(BlendCalc().Calc(param, false), EError);
}

TEST_F(BasinManager, AnErasedVariantHandsOutNoDoses) {
    ASSERT_EQ(Calculate(), mixDone);
    Order(Basin(u"W1"), 0x80000002);
    Execute(u"W1");
    EXPECT_EQ(Basin(u"V1").VDose, 0);
    EXPECT_FALSE(Basin(u"V1").IsMember);
}

TEST_F(BasinManager, SimulatedSamplesBearTheNamesOfTheProjectsBasins) {
    Manager().SimLabXBtn = std::exchange(Manager().AvgBtn, nullptr);
    std::set<QString> samples;
    for (int press = 0; press < 400; ++press) {
        Order(*Manager().SimLabXBtn, 1);
        Run(2);
        samples.insert(Manager().LabX->Result.Sample);
    }
    for (const QString& name : {u"VB-1"_s, u"VB-2"_s, u"VB-9"_s}) EXPECT_TRUE(samples.contains(name));
}

TEST_F(BasinManager, AVariantOutlivesOneOfItsBasins) {
    ASSERT_EQ(Calculate(), mixDone);
    Manager().iRow = 1;
    Run(1);
    Manager().SetMember(Basin(u"V1").Index, nullptr);
    Project.InitAllRefs();
    Execute(u"W1");
    Run(2);
    EXPECT_TRUE(Basin(u"G1").IsMember);
    EXPECT_EQ(Manager().SiloName, u"V2"_s);
}

TEST_F(BasinManager, AReadingThatIsNoNumberIsSkipped) {
    auto& basin = dynamic_cast<THorSilo&>(Basin(u"G1"));
    for (const float reading : {NAN, INFINITY, -3e38f}) {
        basin.HI.BindTo(reading);
        Run(11);
        EXPECT_EQ(basin.LCur, 2.875f);
        EXPECT_NEAR(basin.Vnet, 1250, 0.1);
    }
}

TEST_F(BasinManager, AWorkingCopyWritesToNoLivingBlock) {
    Basin(u"V1").Refs[size_t(TVertSilo::RefNo<&TSilo::Shadow>() - 1)] = Basin(u"V2").AddrAs({}, 0);
    Project.InitAllRefs();
    const TFBPtr basin = Basin(u"V1").MakeWorkingCopy(), manager = Manager().MakeWorkingCopy();
    basin->InitRefs();
    basin->Set<&TSilo::Ca>(50);
    manager->Set<&TSiloComplex::CalcId>(99);
    EXPECT_EQ(Basin(u"V2").Ca, 0);
    EXPECT_EQ(Manager().CalcId, 17);
    EXPECT_EQ(basin->CheckConfig(), u"K1.M.V2 ссылка на родственный бассейн не образует кольцо"_s);
}

TEST_F(BasinManager, TheTableOfDosesMustFitTheWorkingBasins) {
    EXPECT_EQ(Manager().CheckConfig(), QString());
    Manager().SetMember(Basin(u"W2").Index, nullptr);
    Project.InitAllRefs();
    EXPECT_EQ(Manager().CheckConfig(),
              u"K1.M\r\nКоличество строк дозировок K1.Doses не,соответствует количеству рабочих бассейнов."_s);

    const int doses = TSiloComplex::RefNo<&TSiloComplex::DosesAgr>();
    Manager().Refs[size_t(doses - 1)] = Manager().CardsAgr->AddrAs({}, 0);
    Project.InitAllRefs();
    EXPECT_FALSE(Manager().RefAt(doses));
    EXPECT_EQ(Calculate(), mixDone);
}

// A workstation starts the blocks, takes whatever the server says of them and asks them for texts, but never serves
// them.
TEST(BasinsInAWorkstation, StandEveryValueAndMoveNothing) {
    RegisterBlocks();
    const TSteppedClock clock;
    for (const QStringList& text : {PlantOfScenario(u"shift_log.scn"_s), PlantOfScenario(u"basins.scn"_s),
                                    PlantOfScenario(u"participant_queue.scn"_s), PlantOfScenario(u"air_meter.scn"_s),
                                    PlantOfScenario(u"../basins/filling.scn"_s)}) {
        const TCollectedMessages faults;
        TProject project;
        const TProjectScope bound(&project);
        LoadPlantText(project, text, u"basins"_s);
        project.NodeRole = nrClient;
        project.OnFieldChange = [](int, int message) { ADD_FAILURE() << "announced " << message; };
        project.Start();
        for (const float value : {1.f, 0.f, -3e38f, NAN}) {
            project.ForEachFB([&](TFB& fb) {
                if (fb.Kind == fkCement || fb.Kind == fkAggregate || fb.Kind == fkFlowMeter)
                    MirrorInEveryField(fb, value);
            });
            project.InitAllRefs();
        }
        EXPECT_EQ(faults.Texts, QStringList());
    }
}

TEST(BlendProcedures, TheCompilerRefusesWhatIsNoComponent) {
    RegisterBlocks();
    const struct {
        QString Old, New, Refusal;
    } cases[] = {
        {u">4 = A.Spare"_s, {}, u"cсылка 4 вектора ФБ Parts не назначена."_s},
        {u">4 = A.Spare"_s, u">4 = A.Keys"_s, u"Количество полей блока Keys (5)меньше необходимого(20)"_s},
        {u"DryMass,"_s, u"Dry,"_s, u"ФБ Rich не содержит поля с именем DryMass"_s},
    };
    for (const auto& c : cases) {
        TProject project;
        try {
            BuildPlant(project, PlantOfScenario(u"programs.scn"_s).replaceInStrings(c.Old, c.New), u"blends"_s);
            ADD_FAILURE() << c.Refusal.toStdString();
        } catch (const EPlantText& e) {
            EXPECT_TRUE(e.Message.contains(c.Refusal)) << e.what();
        }
    }
}

TEST(ParticipantQueue, OnlyAPossibleParticipantNeedsItsOrderAndItsReport) {
    RegisterBlocks();
    TProject project;
    LoadPlantText(project, PlantOfScenario(u"participant_queue.scn"_s), u"queue"_s);
    const TFB& queue = *project.FindFBByPath(u"K1.A.Q");
    const auto access = [&](QStringView name) { return queue.RefInfo(queue.TypeInfo().RefNamed(name))->Access; };
    EXPECT_EQ(access(u"OnControl_2"), acRequired);
    EXPECT_EQ(access(u"OperDone_20"), acRequired);
    EXPECT_EQ(access(u"Reserv1_2"), acOptional);
    EXPECT_EQ(access(u"OperDone_3"), acOptional);
}

}  // namespace
