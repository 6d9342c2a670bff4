// The alarm windows as an operator uses them, with messages made here.
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QMenu>
#include <QScreen>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QWindow>

#include "base/ask.h"
#include "base/folders.h"
#include "base/scoped.h"
#include "base/ticks.h"
#include "exchange/plant_settings.h"
#include "frames/sound_player.h"
#include "frames/window/screen_room.h"
#include "grid/view/cell_delegate.h"
#include "runner/message_levels.h"
#include "runner/message_viewer.h"
#include "support/paths.h"

namespace {

struct TFreshSettings {
    QTemporaryDir Folder;
    TFreshSettings() {
        SetSettingsFolder(Folder.path());
        PlantSettings = TPlantSettings::Read(u"Demo"_s);
    }
};

quint32 alerterClock = 0;

class Alerter : TFreshSettings, public testing::Test {
protected:
    void Say(int source, int level, int value, const QString& name = u"Блок"_s) {
        TMessInfo m;
        m.StartTime = 46000 + ++time / 86400.0;
        m.FBNumber = quint16(source);
        m.Level = quint8(level);
        m.FBName = name;
        m.Value = TFieldValue::Of(fdtLong, value);
        news.push_back(m);
    }

    const TScoped<TTickSource> clock{TickSource, +[] { return alerterClock; }};
    std::deque<TMessInfo> news;
    int time = 0;
    TMessCount counter;
    TMessViewer viewer{counter, [this]() -> std::optional<TMessInfo> {
                           if (news.empty()) return std::nullopt;
                           const TMessInfo m = news.front();
                           news.pop_front();
                           return m;
                       }};
    const TMessGrid& grid = *viewer.Grid;

    // "Блок 2!" stands, "!!" waits for an answer too; the current one is in brackets.
    QString Shown() {
        QStringList lines;
        for (int i = 0; i < grid.ItemCount(); ++i) {
            const TMessInfo& m = *grid.MessList[i];
            const QString line = QString::number(m.FBNumber) + (m.Active() ? m.Acknowledged ? u"!"_s : u"!!"_s : u""_s);
            lines << (i == grid.GetCurrentItem() ? u'[' + line + u']' : line);
        }
        return lines.join(u' ');
    }
    static bool Until(const std::function<bool()>& done) {
        for (const QDeadlineTimer limit(10'000); !done() && !limit.hasExpired();)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
        return done();
    }
    void Press(const char* button, quint32 ticksLater = 100) {
        alerterClock += ticksLater;
        viewer.findChild<QAbstractButton*>(QString::fromLatin1(button))->click();
    }
};

TEST_F(Alerter, AnAlarmStaysUntilItIsOverAndAcknowledged) {
    Say(1, 4, 1);
    Say(2, 6, 1);
    Say(3, 5, 1);
    Say(4, 3, 1);  // of a level that is not shown
    viewer.Refresh();
    EXPECT_EQ(Shown(), u"[1!!] 2!! 3!!");
    EXPECT_EQ(counter.text(), u"3");

    Press("btnAckCurMess");
    EXPECT_EQ(Shown(), u"1! [2!!] 3!!") << "the next one to answer becomes current";

    Say(3, 1, 0);
    Say(2, 6, 1);  // told again, as after a lost connection
    viewer.Refresh();
    EXPECT_EQ(Shown(), u"1! [2!!] 3");
    EXPECT_EQ(counter.text(), u"2");

    Press("btnAckNoActuals");
    EXPECT_EQ(Shown(), u"1! [2!!]");
    Say(1, 1, 0);
    viewer.Refresh();
    EXPECT_EQ(Shown(), u"[2!!]") << "acknowledged before it ended";
}

TEST_F(Alerter, OnlyANewMessageMovesTheCursor) {
    PlantSettings.SetNewPos = true;
    Say(1, 6, 1);
    Say(2, 6, 1);
    viewer.Refresh();
    EXPECT_EQ(Shown(), u"1!! [2!!]");
    time = -3600;  // the clock was put back
    Say(3, 6, 1);
    viewer.Refresh();
    EXPECT_EQ(Shown(), u"[3!!] 1!! 2!!");
    Press("btnAckCurMess");
    Say(3, 1, 0);
    viewer.Refresh();
    EXPECT_EQ(Shown(), u"[1!!] 2!!") << "the next click would answer what nobody has read";
}

TEST_F(Alerter, TheTickAnswersTheLineThatWasRead) {
    PlantSettings.SetNewPos = true;
    Say(1, 4, 1);
    viewer.Refresh();
    alerterClock += 100;
    Say(2, 6, 1);
    viewer.Refresh();
    Press("btnAckCurMess", 49);
    EXPECT_EQ(Shown(), u"1!! [2!!]") << "it has just come";
    Press("btnAckCurMess", 1);
    EXPECT_EQ(Shown(), u"[1!!] 2!");
    Press("btnAckCurMess", 20);
    EXPECT_EQ(Shown(), u"[1!!] 2!") << "a double click";
    Press("btnAckCurMess", 5);
    EXPECT_EQ(Shown(), u"[1!] 2!") << "who answers one after another expects the next";

    viewer.Grid->OnItemSelect(1, 0, 0);
    viewer.Grid->OnItemSelect(0, 0, 0);  // he clicks the line, and then at once the tick
    Press("btnAckCurMess", 0);
    EXPECT_EQ(Shown(), u"[1!] 2!");

    viewer.PopupViewer();
    auto* tick = viewer.findChild<QAbstractButton*>(u"btnAckCurMess"_s);
    tick->setAttribute(Qt::WA_UnderMouse);
    Say(3, 6, 1);
    viewer.Refresh();
    EXPECT_EQ(Shown(), u"1! 2! [3!!]") << "the mouse was left there after the last answer";
    Say(4, 6, 1);
    viewer.Refresh();
    EXPECT_EQ(Shown(), u"1! 2! [3!!] 4!!") << "he is about to answer";
    tick->setAttribute(Qt::WA_UnderMouse, false);
    Say(5, 6, 1);
    viewer.Refresh();
    EXPECT_EQ(Shown(), u"1! 2! 3!! 4!! [5!!]");
}

TEST_F(Alerter, AChangedProjectLeavesNoAlarmStandingForEver) {
    for (int source : {1, 2, 3}) Say(source, 6, 1);
    viewer.Refresh();
    viewer.EndOrphans([](const TMessInfo& m) { return m.FBNumber != 1; }, 46001);
    Say(2, 6, 1, u"Другой блок"_s);  // has the old number, and an alarm of its own
    Say(3, 6, 1);
    viewer.Refresh();
    EXPECT_EQ(Shown(), u"[1] 2 3!! 2!!");
    EXPECT_EQ(counter.text(), u"2");
}

TEST_F(Alerter, TheListComesBackWhollyOnTheScreen) {
    const QRect desk = viewer.screen()->availableGeometry();
    viewer.setGeometry(desk.right() - 50, desk.bottom() - 10, 400, 150);
    viewer.PopupViewer();
    EXPECT_TRUE(Until([&] { return desk.contains(viewer.frameGeometry()); }));

    PlantSettings.AutoPopup = true;
    viewer.showMinimized();
    Say(1, 6, 1);
    viewer.Refresh();
    EXPECT_TRUE(viewer.isVisible() && !viewer.isMinimized());

    viewer.move(30, 40);
    viewer.hide();
    TMessViewer next(counter, {});
    next.PopupViewer();
    EXPECT_EQ(QRect(next.pos(), next.size()), QRect(30, 40, 400, 150));
}

// Its buttons stand at the right edge.
TEST_F(Alerter, AFixedListFitsItsScreenToo) {
    PlantSettings.FixedWndPos = true;
    viewer.resize(5000, 150);
    viewer.PopupViewer();
    EXPECT_TRUE(Until([&] { return viewer.minimumSize() == viewer.size(); }));
    EXPECT_TRUE(viewer.screen()->availableGeometry().contains(viewer.frameGeometry()));
}

TEST_F(Alerter, TheCounterStaysWhateverTheDesktopDoes) {
    EXPECT_NE(counter.windowType(), Qt::Tool) << "some desktops hide those while another window is worked with";
    counter.show();
    counter.showMinimized();
    EXPECT_TRUE(Until([&] { return counter.isVisible() && !counter.isMinimized(); }));
}

TEST_F(Alerter, TheListTakesTheKeyboardOnlyWhenSomebodyAsksForIt) {
    const auto takesKeyboard = [&] { return !(viewer.windowHandle()->flags() & Qt::WindowDoesNotAcceptFocus); };
    PlantSettings.AutoPopup = true;
    Say(1, 6, 1);
    viewer.Refresh();
    EXPECT_TRUE(viewer.isVisible() && !takesKeyboard()) << "a new window might get it without asking";
    EXPECT_TRUE(Until(takesKeyboard));
    viewer.hide();
    viewer.PopupViewer();
    EXPECT_TRUE(takesKeyboard());
}

// Or the click on one of its lines would go to what lies under it.
TEST_F(Alerter, AnOpenMenuStaysWhenTheListComesUp) {
    QMenu menu;
    menu.addAction(u"Выключить"_s);
    menu.popup({});
    PlantSettings.AutoPopup = true;
    Say(1, 6, 1);
    viewer.Refresh();
    EXPECT_TRUE(viewer.isVisible() && menu.isVisible());
    EXPECT_EQ(viewer.windowType(), Qt::Window) << "a tool has no place in the taskbar";
}

TEST_F(Alerter, WhatIsReadWithTheListEndsAboveIt) {
    const QRect desk = viewer.screen()->availableGeometry();
    QWidget archive;
    new TEndAboveList(archive);
    archive.setGeometry(desk);
    archive.show();
    const QRect whole = archive.frameGeometry();
    const auto endsAt = [&](int bottom) { return Until([&] { return archive.frameGeometry().bottom() == bottom; }); };
    for (int time = 0; time < 2; ++time) {
        viewer.setGeometry(desk.adjusted(desk.width() / 2, desk.height() - 150, 0, 0));
        viewer.PopupViewer();
        EXPECT_TRUE(endsAt(viewer.frameGeometry().top() - 1));
        if (time == 0) viewer.hide();
        EXPECT_TRUE(time == 1 || endsAt(whole.bottom()));
    }
    archive.hide();
    EXPECT_EQ(archive.frameGeometry(), whole) << "its stored place knows nothing of the list";
}

TEST_F(Alerter, EveryLevelCanBeReadAndNoNameIsCutBesideFreeRoom) {
    viewer.Grid->MessList.ShowMask = 0xFF;
    const QString longName = u"Подшипник разгрузки мельницы"_s;
    for (int level = 2; level < MessLevelCount; ++level) Say(level, level, 1, longName);
    viewer.PopupViewer();
    viewer.resize(1300, 170);
    viewer.Refresh();
    ASSERT_EQ(grid.ItemCount(), 5);

    const auto luminance = [](QRgb color) {  // as the guidelines for accessible screens reckon it
        const auto part = [](int value) {
            const double v = value / 255.0;
            return v <= 0.04045 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4);
        };
        return 0.2126 * part(qRed(color)) + 0.7152 * part(qGreen(color)) + 0.0722 * part(qBlue(color));
    };
    TColumnData& name = *viewer.Grid->FindColumn(u"FbName");
    for (int i = 0; i < grid.ItemCount(); ++i) {
        TCellLook look;
        name.OnGetCellAttr(i, {}, look);
        const auto [dark, light] = std::minmax({luminance(look.Text.rgb()), luminance(look.Back.rgb())});
        EXPECT_GE((light + 0.05) / (dark + 0.05), 4.5) << "level " << int(grid.MessList[i]->Level);
        EXPECT_GE(name.Width(), CellTextWidth(grid, name, i, longName));
    }
}

TEST_F(Alerter, ManyMessagesCostNoPause) {
    QElapsedTimer clock;
    clock.start();
    for (int i = 0; i < 100'000; ++i) Say(i % 50, 5, i);
    viewer.Refresh();
    grid.verticalScrollBar()->setValue(500);
    for (int second = 0; second < 50; ++second) {
        for (int i = 0; i < 20; ++i) Say(i, 5, -second - 1);
        viewer.Refresh();
    }
    EXPECT_EQ(grid.ItemCount(), 101'000);
    EXPECT_EQ(grid.TopRow(), 500) << "who reads is left in peace";
    Press("btnAckNoActuals");
    EXPECT_EQ(grid.ItemCount(), 50);
    EXPECT_LT(clock.elapsed(), 15'000) << "two seconds with sanitizers; a walk over the list for each takes minutes";
}

TEST_F(Alerter, TheSystemsOwnDataHoldASoundForEachLevel) {
    SetDataFolder(SourcePath(u"data"_s));  // what is installed beside the programs; a plant need bring none
    PlantSettings.MsgSoundMask = 0xFF;
    viewer.Grid->MessList.ShowMask = 0xFF;
    const TSoundPlayer player;
    for (int level = 2; level < MessLevelCount; ++level) Say(level, level, 1);
    viewer.Refresh();
    ASSERT_EQ(grid.ItemCount(), 5);
    for (int i = 0; i < grid.ItemCount(); ++i)
        EXPECT_TRUE(QFileInfo(ResolvePath(grid.MessList[i]->SoundFile)).isFile()) << i;
}

TEST_F(Alerter, AnAlarmThatANewConnectionTellsAgainGoesOnSounding) {
    SetDataFolder(SourcePath(u"data"_s));
    TSoundPlayer player;
    for (int connection = 1; connection <= 2; ++connection) {
        Say(1, 6, 1);
        viewer.Refresh();
        if (connection == 1) player.PlayTimerHandler();
        EXPECT_TRUE(player.Playing()) << connection;
    }
    Press("btnAckCurMess");
    player.PlayTimerHandler();
    EXPECT_FALSE(player.Playing());
}

TEST_F(Alerter, SettingsThatCannotBeStoredAreToldAndHoldForThisRun) {
    SetSettingsFolder(u"/dev/null/closed"_s);
    QStringList asked;
    const TAskScope ask([&](TAskKind, const QString& text, int) {
        asked += text;
        return anOk;
    });
    QTimer::singleShot(0, &viewer, [this] {
        Press("cbxAutoPopup");
        viewer.findChild<QDialog*>()->accept();
    });
    Press("btnSettings");
    EXPECT_TRUE(asked.value(0).contains(u"machine.conf"));
    EXPECT_TRUE(PlantSettings.AutoPopup);
}

TEST_F(Alerter, ALevelShownAgainSoundsAsBefore) {
    PlantSettings.ShowAlerter = true;
    PlantSettings.WriteAlerterSettings();
    THighLevel dialog;
    dialog.LoadSettings();
    const auto state = [&] {
        QString all;
        for (const QAbstractButton* box : dialog.findChildren<QAbstractButton*>(u"6"_s))
            all += box->isEnabled() ? box->isChecked() ? u'x' : u'-' : u'.';
        return all;
    };
    EXPECT_EQ(state(), u"xxx");
    auto* visible = dialog.findChild<QAbstractButton*>(u"6"_s);
    visible->click();
    EXPECT_EQ(state(), u"-..");
    EXPECT_EQ(PlantSettings.MsgShowMask, 0b0011'0000);
    visible->click();
    EXPECT_EQ(state(), u"xxx");
    visible->click();
    dialog.SaveSettings();
    EXPECT_EQ(TPlantSettings::Read(u"Demo"_s).MsgShowMask, 0b0011'0000);
}

}  // namespace
