#include "exchange/plant_settings.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "base/ask.h"
#include "base/folders.h"
#include "base/log.h"
#include "engine/fb.h"

namespace {

struct PlantSettingsFile : testing::Test {
    QTemporaryDir folder;
    QStringList asked;
    TAskScope ask{[this](TAskKind, const QString& text, int) { return asked << text, anOk; }};

    void Write(const char* text) {
        QFile file(folder.filePath(u"machine.conf"_s));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(text) >= 0);
        file.close();
        SetSettingsFolder(folder.path());
    }
    void TearDown() override {
        PlantSettings = TPlantSettings();
        SetMasterHost({});
    }
};

}  // namespace

TEST_F(PlantSettingsFile, TheFirstDefaultProjectCounts) {
    Write("[SOFTWARE\\Velkor\\QMV\\Alone]\nPartnerPort=1\n");
    EXPECT_FALSE(InitTopLevelSettings());
    EXPECT_EQ(asked, QStringList{u"Не задан проект по умолчанию."_s});

    Write(R"([SOFTWARE\Velkor\QMV\Second]
DefaultPrj=1
[SOFTWARE\Velkor\QMV\First]
DefaultPrj=1
EnableCurrData=0
ArcPath= D:\Archives
MsgShowMask=hex:40
[SOFTWARE\Velkor\Folders]
D:=/mnt/d
\\SRV\QMV=/mnt/srv
)");
    ASSERT_TRUE(InitTopLevelSettings());
    EXPECT_EQ(PlantSettings.Project, u"First"_s);
    EXPECT_EQ(PlantSettings.PartnerPort, 19020);
    EXPECT_FALSE(PlantSettings.EnableCurrData);
    EXPECT_EQ(PlantSettings.MsgShowMask, 64);
    EXPECT_EQ(PlantSettings.MsgSoundMask, 112);

    EXPECT_EQ(GetArchivePath(), u"/mnt/d/Archives/"_s);
    SetMasterHost(u"SRV"_s);
    EXPECT_EQ(GetArchivePath(), u"/mnt/srv/"_s);
    SetMasterHost(u"srv\\QMV\\.."_s);
    EXPECT_EQ(GetArchivePath(), u"/mnt/d/Archives/"_s);

    PlantSettings.AutoPopup = true;
    PlantSettings.MsgLoopMask = 96;
    PlantSettings.WriteAlerterSettings();
    const TPlantSettings read = TPlantSettings::Read(u"first"_s);
    EXPECT_TRUE(read.AutoPopup);
    EXPECT_EQ(read.MsgLoopMask, 96);
}

TEST_F(PlantSettingsFile, ValuesAreReadAsPeopleWriteThemOrLogged) {
    Write(
        "[SOFTWARE\\Velkor\\QMV\\P]\nShowAlerter=True\nShowOnTop=false\nMsgShowMask=64\nMsgLoopMask=300\nAutoPopup="
        "da\n");
    QStringList logged;
    const TLogScope log([&](const QString& text, quint8) { logged += text; });
    TPlantSettings::Read(u"P"_s);
    const TPlantSettings s = TPlantSettings::Read(u"P"_s);
    EXPECT_TRUE(s.ShowAlerter && !s.ShowOnTop && !s.AutoPopup);
    EXPECT_EQ(s.MsgShowMask, 64);
    EXPECT_EQ(s.MsgLoopMask, 64);
    ASSERT_EQ(logged.size(), 2) << "each mistake once";
    EXPECT_TRUE(logged[0].contains(u"AutoPopup=da") && logged[1].contains(u"MsgLoopMask=300"));
}

TEST_F(PlantSettingsFile, DatabasesOnOtherMachines) {
    for (const char16_t* name : {u"srv:c:\\db.fdb", u"srv:db"}) EXPECT_TRUE(IsRemoteDbName(QString::fromUtf16(name)));
    for (const char16_t* name : {u"c:\\db.fdb", u"c:/db.fdb", u"db.fdb", u"srv:"})
        EXPECT_FALSE(IsRemoteDbName(QString::fromUtf16(name)));
}
