#include "frames/window/frame_window.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QContextMenuEvent>
#include <QDeadlineTimer>
#include <QDialog>
#include <QEventLoop>
#include <QFile>
#include <QMenu>
#include <QPointer>
#include <QScreen>
#include <QScrollBar>
#include <QTemporaryDir>

#include "base/folders.h"
#include "base/scoped.h"
#include "base/ticks.h"
#include "frames/elements/indicators/bar_graph.h"
#include "frames/kernel/registry.h"
#include "frames/stage.h"
#include "frames/window/frame_files.h"
#include "frames/window/frame_opener.h"
#include "support/pointer.h"
#include "widgets/slips.h"

namespace {

struct FrameWindow : testing::Test {
    QTemporaryDir folder;
    TFakePlant plant;

    QString Write(const QString& name, const QByteArray& text) {
        const QString path = folder.filePath(name);
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(text) == text.size());
        return path;
    }
    void SetUp() override { SetDataFolder(folder.path()); }
    void TearDown() override { CloseAllFrames(); }
};

TEST_F(FrameWindow, FollowsThePlantWhenItComesAndGoes) {
    plant.Connected = false;
    plant.Set(u"K1.A.P1.XT"_s, 30);
    TForm_TechKadr& window = *LoadTechKadr(Write(u"mill.dk"_s,
                                                 "object F: TForm_ProtoTechKadr RefreshInterval = 100 "
                                                 "object Bar: TDataBarGraph FbName = 'K1.A.P1 7' end end"),
                                           true);
    auto& bar = Elem<TDataBarGraph>(window.Frame(), u"Bar");
    EXPECT_EQ(bar.Value, 50);
    plant.Connected = true;
    NotifyTags(true);
    EXPECT_EQ(bar.Value, 30);
    plant.Connected = false;
    NotifyTags(false);
    plant.Set(u"K1.A.P1.XT"_s, 40);
    plant.Connected = true;
    window.RefreshTimer();
    EXPECT_EQ(bar.Value, 30);  // its tags are void until it binds again
    NotifyTags(true);
    EXPECT_EQ(bar.Value, 40);
    EXPECT_EQ(CurrentFrame(), &window);
    EXPECT_EQ(FindFrameByFileName(window.KadrFileName.toUpper()), &window);
    window.close();
    EXPECT_TRUE(OpenFrames().empty());
}

TEST_F(FrameWindow, IsRefreshedWhateverItsFileSays) {
    plant.Set(u"K1.A.P1.XT"_s, 30);
    TForm_TechKadr& window = *LoadTechKadr(Write(u"mill.dk"_s,
                                                 "object F: TForm_ProtoTechKadr RefreshInterval = 0 "
                                                 "object Bar: TDataBarGraph FbName = 'K1.A.P1' end end"),
                                           true);
    const auto& bar = Elem<TDataBarGraph>(window.Frame(), u"Bar");
    plant.Set(u"K1.A.P1.XT"_s, 40);
    for (const QDeadlineTimer limit(30'000); bar.Value != 40 && !limit.hasExpired();) QApplication::processEvents();
    EXPECT_EQ(bar.Value, 40);
}

// Offers a line that the plant allows or forbids, and a detail frame.
struct TOffering : TGraphicElem {
    static const TClassInfo Info;
    bool Allowed = true;
    TDetailPath DetailFramePath;
    QStringList Done;
    TMenuRows MenuRows() override {
        return {{.Caption = u"Пуск М&К"_s, .Action = [this] { Done << u"Пуск"_s; }, .Enabled = Allowed},
                DetailFrameRow(*this)};
    }
    QString DetailFrame() const override { return DetailFramePath; }
};
const TClassInfo TOffering::Info =
    Published<TOffering>("TOffering", TGraphicElem::Info, {P<&TOffering::DetailFramePath>("DetailFramePath")});

TEST_F(FrameWindow, ARightClickOffersWhatTheUppermostElementCanDo) {
    RegisterClass(TOffering::Info);
    TForm_TechKadr& window = *LoadTechKadr(Write(u"mill.dk"_s,
                                                 "object F: TForm_ProtoTechKadr ClientWidth = 300 ClientHeight = 200 "
                                                 "object P: TPanel Left = 0 Top = 0 Width = 50 Height = 50 end "
                                                 "object A: TOffering Width = 100 Height = 100 end "
                                                 "object B: TOffering Left = 60 Width = 100 Height = 100 end end"),
                                           true);
    EXPECT_EQ(window.BuildPopupMenu({20, 20}), nullptr);  // the panel lies above
    EXPECT_EQ(window.BuildPopupMenu({200, 150}), nullptr);
    const QMenu* menu = window.BuildPopupMenu({80, 80});
    ASSERT_TRUE(menu);
    EXPECT_EQ(menu->actions()[0]->text(), u"Пуск М&&К");  // which shows one "&"
    menu->actions()[0]->trigger();
    auto& b = Elem<TOffering>(window.Frame(), u"B");
    EXPECT_EQ(b.Done.size(), 1);
    EXPECT_FALSE(menu->actions()[1]->isVisible());

    QWidget* canvas = window.Frame().Widget();
    QContextMenuEvent click(QContextMenuEvent::Mouse, {80, 80}, canvas->mapToGlobal(QPoint(80, 80)));
    QCoreApplication::sendEvent(canvas, &click);
    const QMenu* open = window.findChildren<QMenu*>().back();
    ASSERT_TRUE(open->isVisible());
    b.Allowed = false;
    window.RefreshTimer();
    EXPECT_FALSE(open->actions()[0]->isEnabled());

    QApplication::activePopupWidget()->close();
    window.ToFront();
    QApplication::processEvents();
    QContextMenuEvent key(QContextMenuEvent::Keyboard, {80, 80}, canvas->mapToGlobal(QPoint(80, 80)));
    QCoreApplication::sendEvent(canvas, &key);
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr) << "the operator has chosen no element";
}

TEST_F(FrameWindow, DetailsOpenOnceForEachElementThatAsks) {
    RegisterClass(TOffering::Info);
    const QByteArray empty = "object F: TForm_ProtoTechKadr end";
    const QString beside = Write(u"mills/detail.dk"_s, empty), common = Write(u"KADRS/Common.DK"_s, empty);
    const QString file = Write(u"mills/mill.dk"_s,
                               "object F: TForm_ProtoTechKadr "
                               "object A: TOffering DetailFramePath = 'Detail.dk' end "
                               "object B: TOffering DetailFramePath = 'common.dk' end "
                               "object C: TOffering DetailFramePath = 'none.dk' end end");
    TFrame& frame = LoadTechKadr(file, true)->Frame();
    const auto ask = [&](QStringView name) { frame.Host->ShowDetailFrame(Elem<TOffering>(frame, name)); };
    ask(u"A"), ask(u"A"), ask(u"B");
    ASSERT_EQ(OpenFrames().size(), 3u);
    EXPECT_EQ(OpenFrames()[1]->KadrFileName, beside);
    EXPECT_EQ(OpenFrames()[2]->KadrFileName, common);
    EXPECT_THROW(ask(u"C"), EInOutError);
}

struct TCounting : TGraphicElem {
    static const TClassInfo Info;
    int Presses = 0;
    void MouseDown(const TMouse&) override { ++Presses; }
};
const TClassInfo TCounting::Info = Published<TCounting>("TCounting", TGraphicElem::Info, {});

quint32 handClock = 1000;

TEST_F(FrameWindow, TakesNoClickThatWasMeantForTheFrameBefore) {
    const TScoped<TTickSource> clock{TickSource, +[] { return handClock; }};
    GuardAgainstSlips();
    RegisterClass(TCounting::Info);
    const QByteArray text = "object F: TForm_ProtoTechKadr object A: TCounting Width = 100 Height = 100 end end";
    const auto presses = [](TForm_TechKadr& window) {
        TPointer pointer(window);
        pointer.MoveTo(window.mapToGlobal(QPoint(50, 50)));
        pointer.Click(Qt::LeftButton);
        return Elem<TCounting>(window.Frame(), u"A").Presses;
    };
    TForm_TechKadr& first = *LoadTechKadr(Write(u"first.dk"_s, text), true);
    EXPECT_EQ(presses(first), 0);
    handClock += 30;
    EXPECT_EQ(presses(first), 1);
    first.ToFront();
    EXPECT_EQ(presses(first), 2) << "it was there";
    EXPECT_EQ(presses(*LoadTechKadr(Write(u"second.dk"_s, text), true)), 0);
    handClock += 1000;
    QMenu left;
    left.popup({});
    first.ToFront();
    EXPECT_FALSE(left.isVisible()) << "its orders are not for this frame";
    EXPECT_EQ(presses(first), 2);
}

TEST_F(FrameWindow, ScrollsOverWhatHasNoRoom) {
    TForm_TechKadr& window =
        *LoadTechKadr(Write(u"wide.dk"_s,
                            "object F: TForm_ProtoTechKadr ClientWidth = 200 ClientHeight = 100 BorderStyle = bsSingle "
                            "object Far: TShape Left = 400 Top = 10 Width = 50 Height = 20 end "
                            "object Strip: TPanel Left = 0 Top = 40 Width = 200 Height = 20 "
                            "Anchors = [akLeft, akTop, akRight] end end"),
                      true);
    EXPECT_EQ(window.size(), QSize(200, 100));
    EXPECT_EQ(window.Frame().Widget()->width(), 450);
    EXPECT_GT(window.horizontalScrollBar()->maximum(), 0);
    EXPECT_EQ(window.verticalScrollBar()->maximum(), 0);
    EXPECT_EQ(Elem<TControl>(window.Frame(), u"Strip").Width, 200);
    window.horizontalScrollBar()->setValue(250);
    window.Frame().Changed();
    EXPECT_EQ(window.Frame().Widget()->x(), -250);
}

TEST_F(FrameWindow, IsShownWhateverItsFileSaysAndComesForwardWithTheKeyboardInNoControl) {
    TForm_TechKadr& window = *LoadTechKadr(
        Write(u"mill.dk"_s, "object F: TForm_ProtoTechKadr Visible = False object B: TDataCommander end end"), true);
    QWidget* canvas = window.Frame().Widget();
    window.resize(700, 500);
    QCoreApplication::processEvents();
    EXPECT_TRUE(canvas->isVisible());
    EXPECT_EQ(window.focusWidget(), canvas);
    Elem<TWindowElem>(window.Frame(), u"B").Widget()->setFocus();
    window.ToFront();
    EXPECT_EQ(window.focusWidget(), canvas);
}

TEST_F(FrameWindow, OpensOnTheScreenThoughItWasDrawnOnALargerOne) {
    constexpr int border = 8;  // no window knows its own before it is shown
    const QRect screen = QApplication::primaryScreen()->availableGeometry();
    const auto isOnScreen = [&](const QWidget& w) {
        return screen.contains(w.pos()) && screen.adjusted(0, 0, border, border).contains(w.frameGeometry());
    };
    const QByteArray size = "ClientWidth = 300 ClientHeight = " + QByteArray::number(screen.height() * 2 / 3);
    const QString file = Write(
        u"far.dk"_s, "object F: TForm_ProtoTechKadr Left = 5000 Top = 4000 BorderStyle = bsDialog " + size + " end");
    TForm_TechKadr& window = *LoadTechKadr(file, true);
    EXPECT_TRUE(isOnScreen(window));
    PlaceFormAt(window, screen.center());  // with too little room below and above
    EXPECT_TRUE(isOnScreen(window));
}

TEST_F(FrameWindow, TheOpenerFindsItsFileAndKeepsOneWindow) {
    Write(u"KADRS/valves.dk"_s, "object F: TForm_ProtoTechKadr end");
    Write(u"elsewhere/pumps.dk"_s, "object F: TForm_ProtoTechKadr end");
    Write(u"bad.dk"_s, "object F: TForm_ProtoTechKadr object X: TNever end end");
    EXPECT_EQ(FindFrameFile(u"pumps.dk"_s), QString());
    AddToSearchPath(folder.filePath(u"elsewhere"_s));
    EXPECT_EQ(FindFrameFile(u"Pumps.DK"_s), folder.filePath(u"elsewhere/pumps.dk"_s));
    {
        TFrameOpener opener;
        opener.SetFormName(u"Valves.dk"_s);
        opener.ShowForm();
        opener.ShowForm();
        ASSERT_EQ(OpenFrames().size(), 1u);
        EXPECT_EQ(opener.Form()->KadrFileName, folder.filePath(u"KADRS/valves.dk"_s));
        opener.SetFormName(u"bad.dk"_s);
        EXPECT_FALSE(opener.FullFormPath().isEmpty());
        opener.ShowForm();
        EXPECT_EQ(opener.Form(), nullptr);
        opener.SetFormName(u"pumps.dk"_s);
        opener.ShowForm();
        EXPECT_EQ(OpenFrames().size(), 1u);
    }
    EXPECT_TRUE(OpenFrames().empty());
}

// An element asks, and meanwhile its frame is closed by whoever opened it.
TEST_F(FrameWindow, LivesUntilItsQuestionIsAnswered) {
    const QPointer<TForm_TechKadr> window =
        LoadTechKadr(Write(u"mill.dk"_s, "object F: TForm_ProtoTechKadr end"), true);
    QDialog question;
    question.setModal(true);
    question.show();
    const auto settle = [] {
        QEventLoop wait;
        QTimer::singleShot(150, &wait, &QEventLoop::quit);
        wait.exec();
    };
    const TPlantOrder order(window->Frame());
    EXPECT_TRUE(order.CanGo());
    window->close();
    settle();
    EXPECT_TRUE(window && OpenFrames().empty());
    EXPECT_FALSE(order.CanGo()) << "an order from a frame that nobody sees";
    question.hide();
    settle();
    EXPECT_FALSE(window);
}

}  // namespace
