#include "base/settings.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "base/errors.h"
#include "base/folders.h"
#include "base/text.h"

namespace {

struct Settings : testing::Test {
    QTemporaryDir dir;
    Settings() { SetSettingsFolder(dir.path()); }

    QByteArray Read(const QString& name) {
        QFile f(dir.filePath(name));
        return f.open(QIODevice::ReadOnly) ? f.readAll() : QByteArray();
    }
    void Write(const QString& name, const QByteArray& bytes) {
        QFile f(dir.filePath(name));
        ASSERT_TRUE(f.open(QIODevice::WriteOnly));
        f.write(bytes);
    }
};

TEST_F(Settings, AreReadableTextAndComeBackWhole) {
    {
        TSettings s = MachineSettings(u"SOFTWARE\\Velkor\\QMV\\Demo");
        s.SetStr(u"MenuPath", u"D:\\Кадры\\новое меню.txt"_s);
        s.SetBytes(u"MsgShowMask", QByteArray(1, 'p'));
        s.SetBool(u"ShowAlerter", true);
        s.SetFloat(u"Scale", -0.25);
        s.Sub(u"Grid").SetStrings(u"History", {u" a"_s, u"\"b\""_s, u"две\r\nстроки"_s});
    }
    EXPECT_EQ(QString::fromUtf8(Read(u"machine.conf"_s)),
              u"[SOFTWARE\\Velkor\\QMV\\Demo]\n"
              "MenuPath=D:\\Кадры\\новое меню.txt\n"
              "MsgShowMask=hex:70\n"
              "ShowAlerter=1\n"
              "Scale=-0.25\n"
              "\n"
              "[SOFTWARE\\Velkor\\QMV\\Demo\\Grid]\n"
              "HistoryCount=3\n"
              "History0=\" a\"\n"
              "History1=\"\"b\"\"\n"
              "History2=percent:%D0%B4%D0%B2%D0%B5%0D%0A%D1%81%D1%82%D1%80"
              "%D0%BE%D0%BA%D0%B8\n"_s);
    const TSettings s = MachineSettings(u"software\\velkor\\qmv\\DEMO\\");
    EXPECT_EQ(s.GetStr(u"menupath"), u"D:\\Кадры\\новое меню.txt"_s);
    EXPECT_EQ(s.GetBytes(u"MsgShowMask"), "p");
    EXPECT_TRUE(s.GetBool(u"ShowAlerter"));
    EXPECT_EQ(s.GetFloat(u"Scale"), -0.25);
    EXPECT_EQ(s.GetInt(u"MenuPath", 7), 7);
    EXPECT_EQ(s.Sub(u"Grid").GetStrings(u"History"), (QStringList{u" a"_s, u"\"b\""_s, u"две\r\nстроки"_s}));
}

TEST_F(Settings, ListProjectsInNameOrderWithoutCase) {
    Write(u"machine.conf"_s,
          "# by hand\n[Software\\QMV\\beta\\Deep]\nx=1\n[SOFTWARE\\qmv\\Alpha]\n DefaultPrj = 1\n"
          "[SOFTWARE\\QMV\\BETA]\nx=1\n[SOFTWARE\\QMVX\\No]\nx=1\n");
    const TSettings projects = MachineSettings(u"SOFTWARE\\QMV");
    EXPECT_EQ(projects.Subkeys(), (QStringList{u"Alpha"_s, u"beta"_s}));
    EXPECT_TRUE(projects.Sub(u"alpha").GetBool(u"DefaultPrj"));
    EXPECT_FALSE(projects.Sub(u"Gamma").Exists());

    MachineSettings(u"SOFTWARE\\QMV\\beta").Erase();
    EXPECT_EQ(Read(u"machine.conf"_s),
              "# by hand\n[SOFTWARE\\qmv\\Alpha]\n DefaultPrj = 1\n[SOFTWARE\\QMVX\\No]\nx=1\n");
}

TEST_F(Settings, OfTwoProgramsMeetInOneFile) {
    TSettings runner = UserSettings(u"Grid"), designer = UserSettings(u"Grid");
    runner.SetInt(u"Width", 5);
    designer.SetInt(u"Height", 6);
    runner.Save();
    designer.Save();
    EXPECT_EQ(UserSettings(u"grid").Names(), (QStringList{u"Width"_s, u"Height"_s}));
}

TEST_F(Settings, IniFilesKeepEveryByteThatWasNotSet) {
    const QByteArray before = To1251(
        u"; фильтр\r\n[Grid\\Filters\\State]\r\nActive=1\r\nValue0=вкл,выкл;да\r\n"
        "Path=C:\\new\\Кадры\r\n\r\n[Other]\r\nDateFrom=39522,5\r\nq=' x '\r\n");
    Write(u"a.flt"_s, before);
    TSettings s = IniFile(dir.filePath(u"a.flt"_s), u"Grid\\Filters\\State", u',');
    EXPECT_EQ(s.GetStr(u"Value0"), u"вкл,выкл;да"_s);
    EXPECT_EQ(IniFile(dir.filePath(u"a.flt"_s), u"Other").GetFloat(u"DateFrom"), 39522.5);
    EXPECT_EQ(IniFile(dir.filePath(u"a.flt"_s), u"Other").GetStr(u"q"), u" x "_s);
    s.SetFloat(u"active", 2.5);
    s.SetStr(u"Новый", u"№1"_s);
    s.Save();
    QByteArray after = before;
    after.replace("Active=1", "active=2,5");
    after.replace(To1251(u"Path=C:\\new\\Кадры\r\n"), To1251(u"Path=C:\\new\\Кадры\r\nНовый=№1\r\n"));
    EXPECT_EQ(Read(u"a.flt"_s), after);
}

TEST_F(Settings, FolderThatCannotBeWrittenIsReported) {
    Write(u"file"_s, "");
    SetSettingsFolder(dir.filePath(u"file/below"_s));
    TSettings s = UserSettings(u"Grid");
    s.SetInt(u"Width", 5);
    EXPECT_THROW(s.Save(), EInOutError);
    EXPECT_THROW(s.SetInt(u"a=b", 5), EAssert);
}

TEST_F(Settings, FoldersComeFromTheCommandLine) {
    QStringList arguments = {u"runner"_s, u"--settings"_s, dir.path(), u"x"_s, u"--data=/tmp"_s};
    TakeFolderOptions(arguments);
    EXPECT_EQ(arguments, (QStringList{u"runner"_s, u"x"_s}));
    EXPECT_EQ(SettingsFolder(), dir.path());
    EXPECT_EQ(DataFolders().value(0), u"/tmp"_s);
    arguments = {u"runner"_s, u"--settings"_s};
    EXPECT_THROW(TakeFolderOptions(arguments), EError);
}

}  // namespace
