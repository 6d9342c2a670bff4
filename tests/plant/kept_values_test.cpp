// What people have set outlives the server, and nothing starts by it.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "base/disk_file.h"
#include "base/log.h"
#include "blocks/register.h"
#include "plant/plant_text.h"
#include "plant/served_project.h"
#include "plant/settings_keeper.h"
#include "support/scene.h"

namespace {

// A server that is started and ended on the image in its folder, as "plant serve" does.
struct KeptValues : testing::Test {
    KeptValues() { RegisterBlocks(); }
    void Build(const QString& text) {
        TProject project;
        const TProjectScope bound(&project);
        BuildPlant(project, text.split(u'\n'), QString());
        WriteDiskFile(file, project.Save());
    }
    void Start() {
        log.clear();
        const auto project = std::make_shared<TProject>();
        const TProjectScope bound(project.get());
        LoadPlantToServe(*project, file, true);
        served.emplace(project, Now());
        keeper.emplace(*project, served->Image());
    }
    void End(int secondsOff = 1) {
        keeper->Keep(*std::make_unique<TFileWriter>());
        served.reset();
        QByteArray settings = ReadDiskFile(Settings());
        const quint32 stamp = UtcSecondsStamp(QDateTime::currentSecsSinceEpoch() - secondsOff);
        std::memcpy(settings.data() + 5, &stamp, sizeof stamp);
        WriteWholeFile(Settings(), settings);
    }
    QString Settings() const { return folder.filePath(u"Works_Settings.qxs"_s); }
    TFB& Block(const QString& path) { return *served->Project().FindFBByPath(u"K1."_s + path); }
    void Set(const QString& path, const QString& value) {
        TFB& fb = Block(path.section(u'.', 0, -2));
        SetFieldFromText(fb, fb.FieldNumberByName(path.section(u'.', -1)), value);
    }
    QString Value(const QString& path) {
        const TFB& fb = Block(path.section(u'.', 0, -2));
        return fb.FieldValue(fb.FieldNumberByName(path.section(u'.', -1))).ToText();
    }

    const QTemporaryDir folder;
    const QString file = folder.filePath(u"Works.QXP"_s);
    QStringList log;
    TLogScope logging{[this](const QString& line, quint8) { log << line; }};
    TCollectedMessages messages;
    std::optional<TServedProject> served;
    std::optional<TSettingsKeeper> keeper;
};

}  // namespace

TEST_F(KeptValues, AfterALongStopNothingReturnsThatCouldSetAMachineGoing) {
    Build(
        uR"(controller K1 upper
  aggregate A
    Line : PFBData
      @field Run Bool Уставка
      @field Limit Float Уставка
      @field Tons Float Сохраняемый статус
      .Limit = 5
    Heat : PPID
      .KP = 2
    Fan : PMotor
    Hand : PMotor
      .BaseMode = 3
    Panel : PFBDataInp
      .DataType = 1)"_s);
    const struct {
        QString Field, Entered, Project;
        bool SetsGoing;
    } cases[] = {
        {u"A.Line.Run"_s, u"True"_s, u"False"_s, true},
        {u"A.Line.Limit"_s, u"42"_s, u"5"_s, false},
        {u"A.Line.Tons"_s, u"7"_s, u"0"_s, false},
        {u"A.Heat.EdValOP"_s, u"100"_s, u"0"_s, true},
        {u"A.Heat.KP"_s, u"3"_s, u"2"_s, false},
        {u"A.Fan.SaveMode"_s, u"1"_s, u"0"_s, false},  // by hand, and so off
        {u"A.Hand.SaveMode"_s, u"4"_s, u"0"_s, true},  // handed to a program
        {u"A.Panel.XT"_s, u"True"_s, u"False"_s, true},
    };
    for (const int secondsOff : {170, 190, 30 * 86400}) {
        Start();
        for (const auto& c : cases) Set(c.Field, c.Entered);
        End(secondsOff);
        Start();
        const bool isLong = secondsOff > 180;
        for (const auto& c : cases) {
            EXPECT_EQ(Value(c.Field), isLong && c.SetsGoing ? c.Project : c.Entered) << c.Field.toStdString();
            EXPECT_EQ(log.join(u'\n').contains(c.Field), isLong && c.SetsGoing) << log.join(u'\n').toStdString();
        }
    }
}
