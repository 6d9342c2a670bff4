#include "exchange/plant_settings.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "base/ask.h"
#include "base/folders.h"
#include "base/log.h"
#include "base/machine_key.h"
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
DefaultPrj=True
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

    EXPECT_EQ(TArchivePlace::Present().Find(), u"/mnt/d/Archives/"_s);
    SetMasterHost(u"SRV"_s);
    EXPECT_EQ(TArchivePlace::Present().Find(), u"/mnt/srv/"_s);
    SetMasterHost(u"srv\\QMV\\.."_s);
    EXPECT_EQ(TArchivePlace::Present().Find(), u"/mnt/d/Archives/"_s);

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

TEST_F(PlantSettingsFile, AKeyThatCannotBeHadIsTold) {
    Write("[Old]\nA=1\n");
    const QString open = folder.path(), closed = folder.filePath(u"closed"_s);
    QDir().mkpath(closed + u"/machine.conf"_s);  // unreadable for root too
    const struct {
        QString Folder, Key;
        TKeyMode Mode;
        QString Outcome;
    } cases[] = {
        {open, u"Old"_s, kmRead, u"opened"_s},
        {open, u"New"_s, kmTryRead, u"nothing"_s},
        {open, u"New"_s, kmRead, u"\\New не найдена."_s},
        {open, u"New"_s, kmWrite, u"opened"_s},
        {open, u"New"_s, kmReadOrCreate, u"opened"_s},
        {closed, u"Old"_s, kmWrite, u"\\Old не создана."_s},
        {closed, u"Old"_s, kmReadOrCreate, u"\\Old не открыта."_s},
    };
    for (const auto& c : cases) {
        SetSettingsFolder(c.Folder);
        Guarded([&] { asked << (OpenMachineIniKey(c.Key, c.Mode) ? u"opened"_s : u"nothing"_s); });
        EXPECT_TRUE(asked.takeLast().contains(c.Outcome)) << &c - cases;
    }
    EXPECT_FALSE(InitTopLevelSettings());
    EXPECT_TRUE(asked.value(0).contains(u"нет прав") && asked.value(0).contains(closed));
}
