#include <gtest/gtest.h>

#include <QFile>
#include <QListWidget>
#include <QRegularExpression>
#include <QScreen>
#include <QTemporaryDir>
#include <QThread>

#include "base/folders.h"
#include "frames/elements/indicators/clock_label.h"
#include "frames/elements/navigation/drop_down_button.h"
#include "frames/elements/navigation/form_button.h"
#include "frames/elements/navigation/frame_buttons.h"
#include "frames/stage.h"

namespace {

const TMouse press{{5, 5}, Qt::LeftButton};

TEST(FormButton, OpensItsFrameForThoseWhoMay) {
    const QTemporaryDir folder;
    SetDataFolder(folder.path());
    QFile file(folder.filePath(u"mill.dk"_s));
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write("object F: TForm_TechKadr Caption = 'Mill' end") > 0);
    file.close();
    TFakePlant plant;
    plant.Set(u"SYSTEM.SecureMode"_s, smAdmin, fdtByte);
    auto frame = ReadFrame(
        "object F: TForm_TechKadr object B: TFormButtonAccess FormName = 'mill.dk' AccessLevel = smAdmin AutoClose = "
        "True end end");
    auto& button = Elem<TFormButtonAccess>(*frame, u"B");
    EXPECT_EQ(button.Get(u"FullFormPath").Text(), file.fileName());
    EXPECT_TRUE(button.Enabled);
    button.MouseDown(press);
    button.MouseDown(press);
    ASSERT_EQ(OpenFrames().size(), 1);
    EXPECT_EQ(OpenFrames()[0]->windowTitle(), u"Mill");
    plant.Connect(*frame, false);
    plant.Connect(*frame, true);
    EXPECT_EQ(OpenFrames().size(), 1);  // the rights are the same

    plant.Set(u"SYSTEM.SecureMode"_s, smTuning, fdtByte);
    RefreshAll(*frame);
    EXPECT_FALSE(button.Enabled);
    EXPECT_TRUE(OpenFrames().empty());
    CloseAllFrames();
}

TEST(FormButton, IsShutUntilThePlantTellsTheRights) {
    auto frame = ReadFrame(
        "object F: TForm_TechKadr object B: TFormButtonAccess AccessLevel = smTuning end\n"
        "object C: TFormButtonAccess end end");
    EXPECT_FALSE(Elem<TControl>(*frame, u"B").Enabled);
    EXPECT_TRUE(Elem<TControl>(*frame, u"C").Enabled);
}

TEST(FrameFiles, OddlySpelledAndIdlePropertiesAreReadWithoutAWord) {
    TFakePlant plant;
    auto frame = ReadFrame(
        "object F: TForm_TechKadr object Source: TTCPShadowData Connection = True end "
        "object Link: TDataFormLabel AlignMent = taCenter end end");
    EXPECT_EQ(Elem<TLabel>(*frame, u"Link").Alignment, taCenter);
    EXPECT_EQ(plant.Log, QStringList());
}

TEST(QueueButton, DropsItsListAndTheSameClickDoesNotBringItBack) {
    auto frame = ReadFrame(
        "object F: TForm_TechKadr object Q: TQUEButton Left = 40 Width = 150 FormHeight = 90 AppearSide = acRight end "
        "end");
    auto& button = Elem<TQUEButton>(*frame, u"Q");
    frame->Open(nullptr);
    QWidget& window = *frame->Widget();
    window.show();
    button.MouseDown(press);
    ASSERT_TRUE(button.Form() && button.Form()->isVisible());
    EXPECT_EQ(button.Form()->geometry(), QRect(window.mapToGlobal(QPoint(40, button.Height)), QSize(150, 90)));
    EXPECT_EQ(button.Form()->findChild<QListWidget*>()->count(), 11);
    button.Form()->hide();  // as the click beside it does
    button.MouseDown(press);
    EXPECT_FALSE(button.Form()->isVisible());

    window.move(0, window.screen()->geometry().bottom() - 60);
    button.Form()->show();
    button.MouseDown(press);  // no room below
    EXPECT_EQ(button.Form()->geometry().bottom() + 1, window.mapToGlobal(QPoint(0, 0)).y());

    button.Form()->hide();
    button.MouseUp(press);
    const QImage raised = Picture(button);
    QThread::msleep(60);
    Send(window, QEvent::MouseButtonPress, {60, 5});
    EXPECT_TRUE(button.Form()->isVisible());
    EXPECT_EQ(Picture(button), raised) << "the list gets the release";
}

struct TDetailHost : TFrameHost {
    QStringList Asked;
    void ShowDetailFrame(TControl& asking) override { Asked << asking.DetailFrame(); }
};

TEST(FrameButtons, StandInARowAndInTheirPanelsProperty) {
    const QByteArray text =
        "object F: TForm_TechKadr object P: TQvDrawFrameButtons Width = 30 Height = 20 Buttons = ("
        "object B1: TQvDrawFrameButton FramePath = 'a.dk' end object B2: TQvDrawFrameButton FramePath = 'b.dk' end "
        "object B3: TQvDrawFrameButton end) end end";
    auto frame = ReadFrame(text);
    auto& panel = Elem<TQvDrawFrameButtons>(*frame, u"P");
    EXPECT_EQ(panel.Width, 63);
    EXPECT_EQ(Elem<TControl>(*frame, u"B3").Bounds(), QRect(42, 0, 20, 20));
    TDetailHost host;
    frame->Host = &host;
    auto& second = Elem<TQvDrawFrameButton>(*frame, u"B2");
    second.MouseDown(press);
    second.MouseUp(press);
    EXPECT_EQ(host.Asked, QStringList{u"b.dk"_s});

    const TNode stored = StoreTree(*frame);
    EXPECT_TRUE(stored.Kids[0].Kids.empty());
    EXPECT_EQ(StoreTree(*ReadFrame(WriteTextForm(stored))), stored);
    panel.Set(u"Buttons", TObjects());
    EXPECT_EQ(StoreTree(*frame).Kids[0].Find(u"Buttons"), nullptr);
}

TEST(ClockLabel, TellsDateAndTime) {
    auto frame = ReadFrame("object F: TForm_TechKadr object C: TQvDateTimeLabel end end");
    static const QRegularExpression form(u"^\\d\\d\\.\\d\\d\\.\\d{4} \\d\\d:\\d\\d:\\d\\d$"_s);
    EXPECT_TRUE(form.match(Elem<TLabel>(*frame, u"C").Caption).hasMatch());
}

}  // namespace
