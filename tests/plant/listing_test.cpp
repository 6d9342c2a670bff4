// What "plant types", "plant show --fields" and "plant serve --profile" tell an engineer.
#include "plant/listing.h"

#include "base/disk_file.h"
#include "blocks/register.h"
#include "plant/plant_text.h"
#include "support/served_plant.h"

TEST(Listing, ShowsAlsoWhatIsNoField) {
    RegisterBlocks();
    TProject project;
    BuildPlant(project,
               {u"controller K1 upper"_s, u" aggregate A"_s, u"  Dry : PDCV"_s, u"   @program"_s, u"    1 > 2"_s,
                u"  Far : PFBDataLinkRead"_s, u"   @link Mill"_s, u"   @field Level Float"_s},
               u"listing"_s);
    QString text;
    QTextStream out(&text);
    PrintProject(out, project, true);
    EXPECT_TRUE(text.contains(u"\n      | 1 > 2\n")) << text.toStdString();
    EXPECT_TRUE(text.contains(u"\n      | @link Mill\n      | Level ('")) << text.toStdString();
}

TEST(Listing, NamesWhatProgramsCallAndWhatAVectorGives) {
    RegisterBlocks();
    QString text;
    QTextStream out(&text);
    PrintTypes(out);
    PrintProcedures(out);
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
