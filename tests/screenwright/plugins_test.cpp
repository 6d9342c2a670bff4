// The example plug-in, ticked and unticked, beside one that is broken.
#include <QListWidget>
#include <QPlainTextEdit>

#include "base/log.h"
#include "engine/packages.h"
#include "screenwright/desk.h"
#include "screenwright/glyph.h"
#include "st/procedures.h"

namespace {

struct Plugins : TDesk {
    void SetUp() override {
        Write(u"Plugins/broken.so"_s, "no shared object");
        ASSERT_TRUE(QFile::link(ProgramPath(u"../examples/dial.so"_s), Path(u"Plugins/dial.so"_s)));
        TDesk::SetUp();
    }
    bool HasDialButton() { return Main->ComponentPalette().findChild<QAbstractButton*>(u"TDataDial"_s); }

    // Returns what the dialog says of the dial.
    QString TickDial(Qt::CheckState tick) {
        QString description;
        InNextDialog([&](QDialog& dialog) {
            auto& list = *dialog.findChild<QListWidget*>();
            list.setCurrentRow(1);
            list.currentItem()->setCheckState(tick);
            description = dialog.findChild<QPlainTextEdit*>()->toPlainText();
            PushButton(dialog, u"Сохранить");
        });
        Run(u"ActionShowPlugins");
        return description;
    }
};

TEST_F(Plugins, AFrameKeepsTheElementOfAnUntickedOneAndSaysSo) {
    EXPECT_FALSE(HasDialButton());
    TickDial(Qt::Checked);
    EXPECT_EQ(Read(u"Gen.Ini"_s).trimmed(), "[ActivePlugins]\r\nPLUGIN1=dial.so");
    Open();
    Place(u"TDataDial"_s, {30, 40});
    EXPECT_NE(ClassGlyph(Designer::Selected()->Class()).pixmap(GlyphSize).toImage(),
              ClassGlyph(TComponent::Info).pixmap(GlyphSize).toImage());
    Designer::Selected()->Set(u"NeedleColor", TIdent{u"clNavy"_s});
    Run(u"Action_Save");
    const QByteArray saved = Read(u"A.dk"_s);

    EXPECT_TRUE(TickDial(Qt::Unchecked).startsWith(u"Пример"));
    EXPECT_FALSE(HasDialButton());
    ASSERT_TRUE(Work().OpenFrame(Path(u"A.dk"_s)));
    EXPECT_EQ(Errors.Lines, QStringList{u"Класс TDataDial (DataDial1) не найден"_s});
    Run(u"Action_Save");
    EXPECT_EQ(Read(u"A.dk"_s), saved);

    TickDial(Qt::Checked);
    ASSERT_TRUE(Work().OpenFrame(Path(u"A.dk"_s)));
    EXPECT_EQ(Frame().Find(u"DataDial1")->Get(u"NeedleColor"), TValue(TIdent{u"clNavy"_s}));
}

TEST_F(Plugins, ABrokenOneIsToldByNameAndTheStartGoesOn) {
    Write(u"Gen.Ini"_s, "[ActivePlugins]\r\nPLUGIN0=broken.so\r\nPLUGIN1=DIAL.SO\r\n");
    Start();
    ASSERT_EQ(Told.size(), 1);
    EXPECT_TRUE(Told[0].contains(u"broken.so"));
    EXPECT_TRUE(HasDialButton());
}

TEST_F(Plugins, TheSameFileIsAPackageForTheWorkstationAndCountsOnce) {
    QDir().mkpath(Path(u"bin"_s));
    ASSERT_TRUE(QFile::link(Path(u"Plugins/dial.so"_s), Path(u"bin/dial.so"_s)));
    LoadPackagesFromFolder(Path(u"bin"_s));
    ASSERT_NO_THROW(ReadFrame("object F: TForm_TechKadr object D: TDataDial end end"));
    TickDial(Qt::Checked);
    EXPECT_EQ(Main->ComponentPalette().findChildren<QAbstractButton*>(u"TDataDial"_s).size(), 1);
    TickDial(Qt::Unchecked);
    ASSERT_TRUE(FindClass(u"TDataDial"));
    UnregisterClass(*FindClass(u"TDataDial"));
    EXPECT_EQ(Told, QStringList());
}

TEST_F(Plugins, APackageThatRefusesLeavesNothing) {
    QDir().mkpath(Path(u"bin"_s));
    ASSERT_TRUE(QFile::link(ProgramPath(u"tests/refusing_package.so"_s), Path(u"bin/refusing.so"_s)));
    QStringList told;
    const TMessageScope messages([&](const QString& text) { told += text; });
    LoadPackagesFromFolder(Path(u"bin"_s));
    EXPECT_EQ(told, QStringList{u"Пакет refusing не загружен из-за ошибки - неизвестная ошибка"_s});
    EXPECT_FALSE(FindClass(u"TRefusedLamp"));
    EXPECT_FALSE(FindStProc(u"Refused"));
    EXPECT_FALSE(FindStSlot(91));
}

}  // namespace
