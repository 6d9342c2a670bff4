// What "plant types", "plant show --fields" and "plant serve --profile" tell an engineer.
#include "plant/listing.h"

#include "base/disk_file.h"
#include "blocks/check/project_check.h"
#include "blocks/register.h"
#include "plant/plant_text.h"
#include "plant/scenario.h"
#include "support/served_plant.h"

TEST(Listing, ShowsAlsoWhatIsNoField) {
    RegisterBlocks();
    TProject project;
    BuildPlant(
        project,
        {u"controller K1 upper"_s, u" aggregate A"_s, u"  Dry : PDCV"_s, u"   @program"_s, u"    1 > 2"_s,
         u"  Far : PFBDataLinkRead"_s, u"   @link Mill"_s, u"   @field Level Float"_s,
         u"  Here : PFBDataLinkRefWrite"_s, u"   @link Mill"_s, u"   @field Level Byte"_s, u"   >3 = A.Dry.XT"_s},
        u"listing"_s);
    QString text;
    QTextStream out(&text);
    PrintProject(out, project, true);
    EXPECT_TRUE(text.contains(u"\n      | 1 > 2\n")) << text.toStdString();
    EXPECT_TRUE(text.contains(u"\n      | @link Mill\n      | Level ('")) << text.toStdString();
    EXPECT_TRUE(text.contains(u"\n      >3 = A.Dry.XT\n")) << text.toStdString();
}

TEST(Listing, NamesWhatProgramsCallAndWhatAVectorGives) {
    RegisterBlocks();
    QString text;
    QTextStream out(&text);
    PrintTypes(out);
    PrintProcedures(out);
    EXPECT_TRUE(text.contains(u"\tMode\tРежим работы\tСтатус\tByte\t0 «Слежение», 1 «Ручной»"));
    EXPECT_TRUE(text.contains(u"\nV\t18.5.0\t1\tOnTime_\tНаработка \t"));
    EXPECT_TRUE(text.contains(u"\nP\tStartTimer\tTmr: Таймерная переменная\t\tЗапустить таймер\n"));
}

// An interlock on a number would never stop the motor. What a block lacks is told on its line, and stops nothing.
TEST(Listing, AWronglyWiredPlantIsWarnedOf) {
    const QTemporaryDir folder;
    const QString text = folder.filePath(u"Crusher.plant"_s), image = folder.filePath(u"Crusher.QXP"_s);
    WriteWholeFile(text,
                   "controller K1 upper\n aggregate A\n  Io : PFBData\n   @field On Bool Рабочие данные (RW)\n"
                   "   @field Real Float Рабочие данные (RW)\n  M : PMotor\n   >DO0 = A.Io.On\n   >IL0 = A.Io.Real\n"
                   "  Alarm : PFBData\n   @field Trip Bool Аларм\n  Words : PAlm\n   @watch A.Alarm.Trip\n   "
                   "@program\n    NewLevel := 1\n");
    const QString expected =
        text +
        u":6: ФБ K1.A.M (Мотор, Ref=1.2.0) Refs[IL0] \"Останавливающая блокировка\" типа \"Логическое\" "
        u"ссылается на поле A.Io.Real неподходящего типа \"Вещественное\"\n"_s;
    for (const QStringList& command : {QStringList{u"build"_s, text, image}, {u"show"_s, text}}) {
        QProcess plant;
        plant.start(ProgramPath(u"plant"_s), command);
        ASSERT_TRUE(plant.waitForFinished(20'000));
        EXPECT_EQ(plant.exitCode(), 0);
        EXPECT_EQ(QString::fromUtf8(plant.readAllStandardError()), expected);
    }
}

TEST(Listing, AnImageThatNoServerCouldLoadReplacesNone) {
    const QTemporaryDir folder;
    const QString text = folder.filePath(u"Works.plant"_s), image = folder.filePath(u"Works.QXP"_s);
    WriteWholeFile(text,
                   "controller K1 upper\n aggregate A\n  D : PFBData\n   @field On Bool\n"
                   "controller K2 upper\n aggregate A\n  Hours : POnTime\n   >1 = K1.A.D.On\n");
    WriteWholeFile(image, "the former one");
    QProcess plant;
    plant.start(ProgramPath(u"plant"_s), {u"build"_s, text, image});
    ASSERT_TRUE(plant.waitForFinished(20'000));
    EXPECT_EQ(plant.exitCode(), 1);
    EXPECT_TRUE(QString::fromUtf8(plant.readAllStandardError()).contains(u"K2.A.Hours"));
    EXPECT_EQ(ReadWholeFile(image), "the former one");
}

TEST(Listing, ARegulatorWithoutAlarmLimitsIsWarnedOf) {
    RegisterBlocks();
    TProject project;
    const TProjectScope bound(&project);
    const QStringList plant{
        u"controller K1 upper"_s, u" aggregate A"_s,     u"  X : PFBData"_s, u"   @field V Float Уставка"_s,
        u"  Pid : PPID"_s,        u"   >AIXI = A.X.V"_s, u"   .HDV = 1"_s,   u"   .HL_OP = 100"_s,
        u"   .HL_SP = 100"_s,     u"   .XBMax = 100"_s};
    BuildPlant(project, plant, u"pid"_s);
    const std::vector<TFinding> found = FindMistakes(project);
    ASSERT_EQ(found.size(), 1u);
    EXPECT_TRUE(found[0].Text.contains(u"нижняя граница LAA (0) должна быть МЕНЬШЕ верхней границы HAA (0)"));
    BuildPlant(project, plant + QStringList{u"   .HAA = 90"_s}, u"pid"_s);
    EXPECT_TRUE(FindMistakes(project).empty());
}

TEST(Listing, BlocksThatWouldNeverWorkAsTheyAreTunedAreWarnedOf) {
    RegisterBlocks();
    TProject project;
    const TProjectScope bound(&project);
    BuildPlant(project, {u"controller K1 upper"_s, u" aggregate A"_s,        u"  Mute : PFBInpFP"_s,
                         u"   .SelfBit = 1"_s,     u"  Heard : PFBInpInt"_s, u"   .SelfBit = 2"_s,
                         u"   .XBH = 5"_s,         u"  F1 : PFeeder"_s,      u"   .SelfBit = 1"_s,
                         u"  F2 : PFeeder"_s,      u"   .SelfBit = 1"_s,     u"   .MAX_OUTPUT = 9"_s,
                         u"  F3 : PFeeder"_s,      u"   .SelfBit = 1"_s,     u"   .MAX_OUTPUT = 9"_s,
                         u"  Line : PComPort"_s,   u"  Doser : PDriver"_s,   u"   >AISP = A.Mute.EdVal"_s,
                         u"   >Port = A.Line"_s,   u"   >Feeders1 = A.F1"_s, u"   >Feeders2 = A.F2"_s,
                         u"   >Feeders3 = A.F3"_s},
               u"inputs"_s);
    QStringList told;
    for (const TFinding& finding : FindMistakes(project)) told << finding.Text;
    ASSERT_EQ(told.size(), 4) << told.join(u'\n').toStdString();
    EXPECT_TRUE(told[0].contains(u"K1.A.Mute (") && told[0].contains(u"не задан диапазон"));
    EXPECT_TRUE(told[1].contains(u"K1.A.F1 (") && told[1].contains(u"MAX_OUTPUT"));
    EXPECT_TRUE(told[2].contains(u"K1.A.Doser (") && told[2].contains(u"AEDISCR"));
    EXPECT_TRUE(told[3].contains(u"Tgr"));
}

// A scenario without a plant of its own plays on the one that is named before it, whose mistakes bear that file's
// lines.
TEST(Listing, AScenarioPlaysOnThePlantThatIsNamedBeforeIt) {
    RegisterBlocks();
    const QTemporaryDir folder;
    const QString plant = folder.filePath(u"Works.plant"_s), steps = folder.filePath(u"Start.scn"_s);
    WriteWholeFile(plant, "controller K1 upper\n aggregate A\n  Io : PFBData\n   @field Level Float Уставка\n");
    WriteWholeFile(steps, "---\n10 A.Io.Level = 5\n10 A.Io.Level == 5\n");
    QStringList told;
    const auto run = [&](const QString& on) {
        return RunScenario(steps, on, [&](const QString& line) { told << line; });
    };
    EXPECT_EQ(run(plant).Passed, 1);
    WriteWholeFile(plant, "controller K1 upper\n aggregate A\n  Io : PFBDta\n");
    EXPECT_EQ(run(plant).Failed, 1);
    EXPECT_EQ(run({}).Failed, 1);
    ASSERT_EQ(told.size(), 2);
    EXPECT_TRUE(told[0].startsWith(plant + u":3: "_s)) << told[0].toStdString();
    EXPECT_TRUE(told[1].contains(u"plant check Works.plant Start.scn")) << told[1].toStdString();
}

TEST(Listing, AProfiledServerEndsWithItsSlowestBlocks) {
    TServedPlant plant(
        "controller K1 upper\n aggregate A\n  Sum : PFBDataCalc\n   @field Count Long\n   @program\n"
        "    Sum.Count := Sum.Count + 1",
        u"Motor.plant"_s, {u"--profile"_s});
    TClientDataCache cache(plant.Client());
    cache.Start();
    ASSERT_TRUE(Until([&] {
        const auto tags = cache.Session();
        return tags && tags->Value(tags->Find(u"K1.A.Sum.Count"_s)).ToText().toInt() > 0;
    }));
    plant.Server.terminate();
    ASSERT_TRUE(plant.Server.waitForFinished(20'000));
    EXPECT_TRUE(plant.Server.readAllStandardOutput().contains("  K1.A.Sum\n"));
}
