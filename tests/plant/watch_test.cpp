// A script that follows a plant by `plant watch`.
#include "base/disk_file.h"
#include "base/format.h"
#include "support/built_image.h"
#include "support/served_plant.h"

TEST(Watch, TellsWhatHasChangedWhileTheServerWasAway) {
    TServedPlant served(BuiltImage(uR"(
controller K1 upper
  aggregate Crush
    Total : PFBDataCalc
      @field Last Long Сохраняемый статус
      @field Known Bool Вычисляемое
      @program
        IF NOT Known THEN [Last := Last + 1; Known := True]
)"_s),
                        u"Motor.QXP"_s);
    WriteWholeFile(served.Folder.filePath(u"machine.conf"_s),
                   Format(u"[SOFTWARE\\Velkor\\QMV\\Motor]\nDefaultPrj=1\nSearchAddress=127.0.0.1\nPartnerPort=%d\n",
                          served.Client().BasePort)
                       .toUtf8());
    QProcess watch;
    watch.start(ProgramPath(u"plant"_s), {u"watch"_s, u"--settings"_s, served.Folder.path()});
    QString said;
    const auto says = [&](const QString& line) {
        return Until([&] { return (said += QString::fromUtf8(watch.readAllStandardOutput())).contains(line); });
    };
    EXPECT_TRUE(says(u"connected"_s));
    served.Server.terminate();
    EXPECT_TRUE(served.Server.waitForFinished());
    served.Server.start();
    EXPECT_TRUE(says(u"K1.Crush.Total.Last = 2"_s)) << "a shift that ended meanwhile would be in no report";
    watch.kill();
    watch.waitForFinished();
}
