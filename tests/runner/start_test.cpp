// The workstation's start when its options, settings or files are not as they should be.
#include <future>
#include <gtest/gtest.h>

#include <QApplication>
#include <QDeadlineTimer>
#include <QDialog>
#include <QDir>
#include <QLabel>
#include <QListWidget>
#include <QProcess>
#include <QScreen>
#include <QTemporaryDir>
#include <QToolButton>

#include "base/ask.h"
#include "base/disk_file.h"
#include "base/folders.h"
#include "base/log.h"
#include "frames/window/frame_window.h"
#include "reports/progress.h"
#include "reports/report.h"
#include "reports/report_query.h"
#include "runner/instance_lock.h"
#include "runner/main_window.h"
#include "runner/project_chooser.h"
#include "runner/settings_dialog.h"
#include "startup/program.h"
#include "support/paths.h"

namespace {

struct Start : testing::Test {
    QTemporaryDir folder;
    QStringList asked, logged;
    std::function<void()> whileAsking = [] {};
    TAskScope ask{[this](TAskKind, const QString& text, int buttons) {
        asked += text;
        whileAsking();
        return CarefulAnswer(buttons);
    }};
    TLogScope log{[this](const QString& text, quint8 level) {
        if (level == llError) logged += text;
    }};

    void SetUp() override {
        SetSettingsFolder(folder.path());
        SetDataFolder(folder.path());
        Write(u"machine.conf"_s,
              "[SOFTWARE\\Velkor\\QMV\\Unserved]\nDefaultPrj=1\nSearchAddress=127.0.0.1\nMenuPath=Menu.mnu\n"
              "MainKadr=Main.dk\n");
        Write(u"Main.dk"_s, "object F: TForm_TechKadr end");
    }
    void TearDown() override { CloseAllFrames(); }
    void Write(const QString& name, const QByteArray& text) { WriteWholeFile(folder.filePath(name), text); }

    static bool Until(const std::function<bool()>& done) {
        for (const QDeadlineTimer limit(30'000); !done() && !limit.hasExpired();)
            QApplication::processEvents(QEventLoop::WaitForMoreEvents, 50);
        return done();
    }
};

TEST_F(Start, DamagedFilesAreNamedAndHoldNothingBack) {
    Write(u"Menu.mnu"_s, "object TMenuItem object TStoredItem Caption");
    Write(u"Main.dk"_s, "object F: TForm_TechKadr Caption");
    TProto_RunTime strip;
    whileAsking = [&] { EXPECT_TRUE(strip.windowTitle().endsWith(u"НЕТ СВЯЗИ С СЕРВЕРОМ")); };
    strip.StartWork();
    ASSERT_EQ(asked.size(), 2);
    EXPECT_TRUE(asked[0].contains(u"Menu.mnu") && asked[1].contains(u"Main.dk"));
    EXPECT_EQ(logged, asked);
}

TEST_F(Start, NoToAMissingMenuEndsAtOnce) {
    TProto_RunTime strip;
    QTimer::singleShot(30'000, &strip, [] { QApplication::exit(1); });
    strip.show();
    EXPECT_EQ(QApplication::exec(), 0);
    EXPECT_EQ(asked, QStringList{u"Файл меню (Menu.mnu) не найден. Продолжить?"_s});
}

TEST_F(Start, TheProgramEndsOnlyWhenARunningReportHasLetGoOfItsWindows) {
    Write(u"Menu.mnu"_s, "object TMenuItem end");
    TProto_RunTime strip;
    strip.show();
    std::promise<TReportRows> never;
    const TReportQueryScope hanging([&](const TReportQuery&) { return never.get_future(); });
    const TAskScope yes([](TAskKind, const QString&, int) { return anYes; });
    TReport report;
    report.LoadTemplate("<report><query name='q'>SELECT 1</query><body><rows data='q'><p>a</p></rows></body></report>");
    QTimer hand;
    hand.callOnTimeout([&] {
        if (TReportProgress::IsRunning()) hand.stop(), strip.close();
    });
    hand.start(1);
    bool stoodOnFrames = false;
    QTimer::singleShot(0, [&] {
        EXPECT_TRUE(Until([] { return !OpenFrames().empty(); }));
        report.Prepare();
        stoodOnFrames = !OpenFrames().empty();
    });
    EXPECT_EQ(QApplication::exec(), 0);
    EXPECT_TRUE(stoodOnFrames);
}

TEST_F(Start, EveryButtonAndTheLostLinkStayInSight) {
    Write(u"Menu.mnu"_s, "object TMenuItem object TStoredItem Caption = 'M' " +
                             QByteArray("object TStoredItem HasButton = True ImageIndex = 1 end ").repeated(63) +
                             "end end");
    TProto_RunTime strip;
    EXPECT_TRUE(strip.testAttribute(Qt::WA_Moved)) << "some window managers choose the place of a window that has none";
    strip.show();
    const QLabel* sign = strip.findChild<QLabel*>(u"lbl_NoLink"_s);
    ASSERT_TRUE(Until([&] { return sign->isVisible(); }));
    QRegion free = QRegion(strip.rect()) - sign->geometry();
    const auto buttons = strip.findChildren<QToolButton*>();
    EXPECT_EQ(buttons.size(), 64);
    for (const QToolButton* button : buttons) {
        EXPECT_TRUE(button->isVisible() && (QRegion(button->geometry()) - free).isEmpty());
        free -= button->geometry();
    }

    QCursor::setPos(strip.screen()->geometry().center());
    buttons[0]->setAttribute(Qt::WA_UnderMouse);  // as after the click that opens its menu
    buttons[0]->defaultAction()->menu()->popup({});
    buttons[0]->defaultAction()->menu()->close();
    EXPECT_FALSE(buttons[0]->underMouse()) << "it would stay framed when the menu was closed by a click elsewhere";

    TForm_TechKadr* frame = OpenFrames().at(0);
    frame->showMaximized();
    EXPECT_TRUE(Until([&] { return !frame->isMaximized() && frame->y() >= strip.geometry().bottom(); }));
    strip.showMinimized();
    EXPECT_TRUE(Until([&] { return !strip.isMinimized(); }));

    Write(u"Small.dk"_s, "object F: TForm_TechKadr Left = 100 Top = 60 Width = 200 Height = 100 end");
    TForm_TechKadr* small = LoadTechKadr(folder.filePath(u"Small.dk"_s), true);
    const QRect place = small->geometry();
    for (const int y : {30, 0}) {  // moved, or given a title bar by a slow window manager
        strip.move(0, y);
        EXPECT_TRUE(Until([&] { return frame->y() == strip.frameGeometry().bottom() + 1; })) << y;
        EXPECT_EQ(small->geometry(), place);
    }
    small->move(5000, 60);  // its screen has gone
    strip.move(0, 30);
    EXPECT_TRUE(Until([&] { return small->screen()->geometry().contains(small->geometry()); }));
    small->setGeometry(place);
    for (const bool fills : {true, false}) {
        small->showMaximized();
        EXPECT_TRUE(Until([&] { return !small->isMaximized() && (small->geometry() == place) != fills; })) << fills;
        EXPECT_EQ(small->geometry() == frame->geometry(), fills);
    }
}

// Some desktops hold a window that comes up as high as the screen at that height, over the strip.
TEST_F(Start, AFrameDrawnForALargerScreenComesUpBelowTheStrip) {
    struct TFirstSize : QObject {
        std::optional<int> Height;
        bool eventFilter(QObject* object, QEvent* e) override {
            const auto* frame = qobject_cast<TForm_TechKadr*>(object);
            if (frame && e->type() == QEvent::Show && !Height) Height = frame->height();
            return false;
        }
    } first;
    qApp->installEventFilter(&first);
    Write(u"Menu.mnu"_s, "object TMenuItem end");
    Write(u"Main.dk"_s, "object F: TForm_TechKadr ClientWidth = 5000 ClientHeight = 4000 end");
    TProto_RunTime strip;
    strip.show();
    ASSERT_TRUE(Until([&] { return first.Height.has_value(); }));
    EXPECT_LE(first.Height, strip.screen()->geometry().height() - strip.height());
}

TEST_F(Start, OkWithoutAChosenProjectChangesNothing) {
    for (const bool chooses : {false, true}) {
        QTimer::singleShot(0, [chooses] {
            auto* dialog = static_cast<QDialog*>(QApplication::activeModalWidget());
            auto* list = dialog->findChild<QListWidget*>();
            list->setCurrentRow(0, chooses ? QItemSelectionModel::Select : QItemSelectionModel::NoUpdate);
            dialog->accept();
        });
        EXPECT_EQ(ChooseProject(nullptr), chooses);
    }
}

TEST_F(Start, PagesOfTheSettingsSaveAndThenApply) {
    struct TPage final : QWidget, ITuningPage {
        using QWidget::QWidget;
        void LoadSettings() override { Heard += u'L'; }
        void SaveSettings() override { Heard += u'S'; }
        void ApplySettings() override { Heard += u'A'; }
        QString Heard;
    };
    const std::tuple<QString, QString, bool> cases[] = {
        {u"Применить"_s, u"LSA"_s, true}, {u"Закрыть"_s, u"LSA"_s, false}, {u"Отмена"_s, u"L"_s, false}};
    for (const auto& [caption, heard, stays] : cases) {
        QWidget strip;
        ShowSettingsDialog(&strip);
        auto* dialog = strip.findChild<QDialog*>();
        const auto* page = new TPage(dialog);
        ShowSettingsDialog(&strip);
        for (auto* button : dialog->findChildren<QAbstractButton*>())
            if (button->text() == caption) button->click();
        EXPECT_EQ(page->Heard, heard);
        EXPECT_EQ(dialog->isVisible(), stays);
    }
}

TEST_F(Start, OnlyALivingHolderIsASecondCopy) {
    {
        const TInstanceLock first(folder.path());
        EXPECT_TRUE(first.FirstInstance());
        EXPECT_FALSE(TInstanceLock(folder.path() + u"/."_s).FirstInstance());
        EXPECT_TRUE(TInstanceLock(folder.filePath(u"other"_s)).FirstInstance());
        EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files).size(), 2) << "the settings may be read-only";
    }
    EXPECT_TRUE(TInstanceLock(folder.path()).FirstInstance());
}

TEST(Options, AreAnsweredOnTheTerminal) {
    const struct {
        QString Line;
        int Status;
        QByteArray Answer;
    } cases[] = {
        {u"--help"_s, 0, "--settings"}, {u"--setings x"_s, 2, "--setings"}, {u"--data /no/such"_s, 2, "/no/such"}};
    for (const auto& c : cases) {
        QProcess runner;
        runner.setProcessChannelMode(QProcess::MergedChannels);
        runner.start(ProgramPath(u"runner"_s), c.Line.split(u' '));
        ASSERT_TRUE(runner.waitForFinished());
        EXPECT_EQ(runner.exitCode(), c.Status);
        EXPECT_TRUE(runner.readAll().contains(c.Answer)) << c.Answer.data();
    }
}

TEST(Options, AnXDisplayComesBeforeWayland) {
    const auto chosen = [](const char* display, const char* platform) {
        qputenv("DISPLAY", display);
        qputenv("QT_QPA_PLATFORM", platform);
        std::string name = "runner";
        char* arguments[] = {name.data(), nullptr};
        EXPECT_FALSE(TCommandLine(1, arguments, u"runner"_s, {}).ExitCode);
        return qgetenv("QT_QPA_PLATFORM");
    };
    const QByteArray display = qgetenv("DISPLAY"), platform = qgetenv("QT_QPA_PLATFORM");
    qputenv("WAYLAND_DISPLAY", "wayland-0");
    EXPECT_EQ(chosen(":0", ""), "xcb");
    EXPECT_EQ(chosen(":0", "wayland"), "wayland");
    EXPECT_EQ(chosen("", ""), "");
    qunsetenv("WAYLAND_DISPLAY");
    qputenv("DISPLAY", display);
    qputenv("QT_QPA_PLATFORM", platform);
}

}  // namespace
