// A frame, a set of trends or an archive asks for a block by its number, however often the plant is built anew.
#include "plant/former_numbers.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "base/disk_file.h"
#include "base/format.h"
#include "blocks/register.h"
#include "engine/project_loader.h"
#include "plant/lost_edits.h"
#include "plant/plant_text.h"

TEST(FormerNumbers, StayWithTheirBlocksAndGoToNobodyElse) {
    RegisterBlocks();
    const QTemporaryDir folder;
    const QString image = folder.filePath(u"Works.QXP"_s);
    // An aggregate, then its motors, each with its output or none (0). The numbers follow.
    const struct {
        const char* What;
        QString Blocks, Numbers;
        int Written = 0;  // 1: the controller's number stands in the text, too; 2: so do those of its outputs
        QString Controller = u"K1"_s;
    } builds[] = {
        {"a first one goes by the place", u"Mill M1/1 M2/2 M3/3 M4/4"_s, u"4 5 6 7 8"_s},
        {"one more, one less, and one with a new name", u"Mill New/5 M1/1 M3/3 Pump/4"_s, u"4 9 5 7 8"_s},
        {"another machine where the last one was", u"Mill New/5 M1/1 M3/3 Fan/6"_s, u"4 9 5 7 10"_s},
        {"the last one has gone", u"Mill New/5 M1/1 M3/3"_s, u"4 9 5 7"_s},
        {"its number is nobody's, and who comes back has his", u"Mill New/5 M1/1 M2/2 M3/3 Last/7"_s,
         u"4 9 5 6 7 11"_s},
        {"the aggregate has a new name, and one more", u"Line Extra/8 New/5 M1/1 M2/2 M3/3 Last/7"_s,
         u"4 12 9 5 6 7 11"_s},
        {"one gets a number in the text", u"Line New/5 M1/1 M2/2(20) Last/7"_s, u"4 9 5 20 11"_s},
        {"a new name keeps its own beside one that is written", u"Line New/5 Other/1 M2/2 Last/7(30)"_s,
         u"4 9 5 20 30"_s},
        {"so do all when their controller gets another", u"Line New/5 Other/1 M2/2 Last/7(30)"_s, u"4 9 5 20 30"_s, 0,
         u"K2"_s},
        {"so do all in an aggregate that alone goes without", u"Hall New/5 Belt/1 M2/2 Last/7(30)"_s, u"4 9 5 20 30"_s,
         2, u"K2"_s},
        {"one gets the numbers that it has", u"Hall/(4) New/0(9) Belt/1(5) M2/2(20) Last/7(30)"_s, u"4 9 5 20 30"_s, 2,
         u"K2"_s},
        {"where the number goes with the name, a drive is known by its output, and one without is another",
         u"Hall/(4) Gate/0 Belt/1(5) Fan/2 Last/7(30)"_s, u"4 31 5 20 30"_s, 2, u"K2"_s},
        {"another line in its place has its own, whatever its drives are called", u"Dust New/3 M1/4 Fan/6 Last/8(40)"_s,
         u"41 42 43 44 40"_s, 2, u"K2"_s},
        {"a new name keeps its own where the numbers go from the text", u"Dust New/3 M1/4 Fan/6 Pump/8"_s,
         u"41 42 43 44 40"_s, 1, u"K2"_s},
    };
    for (const auto& build : builds) {
        const auto written = [&](int since, const QString& number) {
            return build.Written < since ? QString() : number;
        };
        QString text = Format(u"controller %s %s upper\n  aggregate IO %s\n    Out : PFBData %s\n", build.Controller,
                              written(1, u"(1)"_s), written(2, u"(2)"_s), written(2, u"(3)"_s));
        for (int n = 1; n < 9; ++n) text += Format(u"      @field O%d Bool\n", n);
        const QStringList blocks = build.Blocks.split(u' ');
        const QString aggregate = blocks[0].section(u'/', 0, 0);
        text += Format(u"  aggregate %s %s\n    .ClearCond = True\n    >Cond = IO.Out.O1\n", aggregate,
                       blocks[0].section(u'/', 1));
        for (const QString& block : blocks.mid(1)) {
            const QString output = block.section(u'/', 1);
            text += Format(u"    %s : PMotor %s\n      >DO0 = %s\n", block.section(u'/', 0, 0), output.mid(1),
                           output[0] == u'0' ? u"!False"_s : u"IO.Out.O"_s + output[0]);
        }
        TProject project;
        const TProjectScope bound(&project);
        TFormerNumbers former(image);
        BuildPlant(project, text.split(u'\n'), QString(), nullptr, &former);
        QStringList numbers;
        for (const QString& block : blocks) {
            const QString path = block == blocks[0] ? QString() : u'.' + block.section(u'/', 0, 0);
            numbers << QString::number(project.FindFBByPath(build.Controller + u'.' + aggregate + path)->GlobalId());
        }
        EXPECT_EQ(numbers.join(u' '), build.Numbers) << build.What;
        former.NoteGone(project);
        WriteDiskFile(image, project.Save());
        // As beside an image that was built elsewhere, where M3 has this number.
        if (&build == builds) WriteWholeFile(folder.filePath(u"Works.numbers"_s), "7 k1.mill.new");

        // The text has the numbers of the plant that runs, also when the disk has damaged the image.
        if (&build == std::end(builds) - 1) {
            QFile::rename(image, BuiltImageName(image));
            WriteWholeFile(image, "no image");
        }
        WriteWholeFile(folder.filePath(u"Works.plant"_s), text.toUtf8());
        TProject shown;
        LoadPlant(shown, folder.filePath(u"Works.plant"_s));
        EXPECT_EQ(CompareProjects(shown, project), QStringList()) << build.What;
    }
}
