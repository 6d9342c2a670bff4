// The first day at work: the real master server on the demo plant, the real windows, real clicks. An operator gives
// his name, starts the mill, takes its oil away, answers the alarm, lets the sequence start the line, and sees the link
// come back after the server was restarted.
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QLabel>
#include <QMenu>
#include <QMouseEvent>
#include <QProcess>
#include <QTemporaryDir>

#include "base/folders.h"
#include "frames/elements/equipment/motor.h"
#include "frames/kernel/live_project.h"
#include "frames/kernel/order.h"
#include "frames/window/frame_window.h"
#include "reports/database/data_clients.h"
#include "reports/database/firebird.h"
#include "reports/database/sql_worker.h"
#include "runner/main_window.h"
#include "runner/message_viewer.h"
#include "startup/program.h"
#include "support/paths.h"

namespace {

bool WaitFor(const std::function<bool()>& done, int seconds = 40) {
    QElapsedTimer timer;
    timer.start();
    while (!done() && timer.elapsed() < seconds * 1000)
        QApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::AllEvents, 50);
    return done();
}

class TDemoServer {
public:
    explicit TDemoServer(int port) : port(port) { Start(); }
    ~TDemoServer() { Stop(); }
    void Start() {
        server.start(ProgramPath(u"plant"_s), {u"serve"_s, SourcePath(u"demo/demo.plant"_s), u"--simulate"_s,
                                               u"--port"_s, QString::number(port)});
        ASSERT_TRUE(server.waitForStarted());
        ASSERT_TRUE(WaitFor([this] { return server.canReadLine(); }));
    }
    void Stop() {
        server.kill();
        server.waitForFinished();
    }

private:
    const int port;
    QProcess server;
};

template <class T>
T* Window() {
    for (QWidget* w : QApplication::topLevelWidgets())
        if (T* found = dynamic_cast<T*>(w)) return found;
    return nullptr;
}

float Number(const char16_t* path) {
    return float(ReadTag(path).Number());
}

// A right click on the element of this block, and the line of its menu.
void Order(const QString& fb, const QString& command) {
    TForm_TechKadr* form = Window<TForm_TechKadr>();
    ASSERT_TRUE(form);
    QPoint at(-1, -1);
    const auto find = [&](auto&& self, TComponent& in) -> void {
        for (const auto& child : in.Children()) {
            if (const auto* motor = dynamic_cast<const TDataMotor*>(child.get());
                motor && motor->FbName.Name.startsWith(fb))
                at = motor->Bounds().center();
            self(self, *child);
        }
    };
    find(find, form->Frame());
    ASSERT_GE(at.x(), 0) << fb.toStdString();
    const QMenu* menu = form->BuildPopupMenu(at);
    ASSERT_TRUE(menu);
    for (QAction* line : menu->actions())
        if (line->text() == command) {
            ASSERT_TRUE(line->isEnabled()) << command.toStdString();
            line->trigger();
            return;
        }
    FAIL() << "no command " << command.toStdString();
}

}  // namespace

TEST(FirstDay, StartAlarmAnswerAndALinkThatHeals) {
    RegisterStandardClasses();
    const int port = 30000 + int(QCoreApplication::applicationPid() % 20000);
    QTemporaryDir settings;
    QFile demo(SourcePath(u"demo/settings/machine.conf"_s)), own(settings.filePath(u"machine.conf"_s));
    ASSERT_TRUE(demo.open(QFile::ReadOnly) && own.open(QFile::WriteOnly));
    own.write(demo.readAll()
                  .replace("PartnerPort=19020", "PartnerPort=" + QByteArray::number(port))
                  .replace("..\\build\\demo", settings.path().toUtf8()));
    own.close();
    ASSERT_EQ(QProcess::execute(SourcePath(u"tools/demo_databases"_s), {settings.path()}), 0);
    PrepareFirebirdEnvironment();
    const TScoped patience(SqlTimeLimit, std::chrono::minutes(1));
    SetSettingsFolder(settings.path());
    SetDataFolder(SourcePath(u"demo"_s));

    TDemoServer server(port);
    TProto_RunTime strip;
    strip.show();
    int questions = 0;
    QString captionAtQuestion;
    QTimer answering;
    QObject::connect(&answering, &QTimer::timeout, [&] {
        const QWidget* dialog = QApplication::activeModalWidget();
        if (!dialog) return;
        if (captionAtQuestion.isEmpty()) captionAtQuestion = strip.windowTitle();
        if (strip.windowTitle() == captionAtQuestion) return;  // the clock must go on under the question
        ++questions;
        dialog->findChild<QAbstractButton*>(u"btnOK"_s)->click();
    });
    answering.start(50);
    const QLabel* employee = strip.findChild<QLabel*>(u"lbl_Employee"_s);
    ASSERT_TRUE(WaitFor([&] { return employee->text() == u"Иванов А. П."; }));
    {
        const TProjectDataLock locked(*LiveProject());  // his shift ends, and the next is hours away
        *LiveProject()->Shifts = {};
        LiveProject()->Shifts->Add({Now() + 0.3, Now() + 0.4});
    }
    ASSERT_TRUE(WaitFor(
        [] { return IsConnected() && Number(u"K1.Mill.NotReady.XT") == 0 && Number(u"K1.Mill.Lube.SSF") == 1; }));
    EXPECT_TRUE(WaitFor([&] { return strip.windowTitle().endsWith(u"оператор"); }));

    Order(u"K1.Mill.Main"_s, u"Включить"_s);
    ASSERT_TRUE(WaitFor([] { return Number(u"K1.Mill.Main.SSF") == 1; }));
    EXPECT_TRUE(WaitFor([] { return Number(u"K1.Mill.Power.XI") > 1000; }));

    Order(u"K1.Mill.Lube"_s, u"Ручное"_s);
    ASSERT_TRUE(WaitFor([] { return Number(u"K1.Mill.Lube.Mode") == 6; }));
    Order(u"K1.Mill.Lube"_s, u"Выключить"_s);
    TMessViewer* viewer = nullptr;
    const auto alarm = [&] {
        viewer = Window<TMessViewer>();
        for (int i = 0; viewer && i < viewer->Grid->ItemCount(); ++i)
            if (viewer->Grid->MessList[i]->Text.startsWith(u"Нет смазки")) return i;
        return -1;
    };
    ASSERT_TRUE(WaitFor([&] { return alarm() >= 0; }));
    EXPECT_TRUE(WaitFor([] { return Number(u"K1.Mill.Main.SSF") == 0; })) << "the mill may not run without oil";
    viewer->Grid->GotoMessage(alarm());
    viewer->AcknowledgeCurrent();
    ASSERT_GE(alarm(), 0) << "it stays until there is oil again";
    Order(u"K1.Mill.Lube"_s, u"Включить"_s);
    EXPECT_TRUE(WaitFor([&] { return alarm() < 0; })) << "over and acknowledged: gone";

    ASSERT_TRUE(
        TPlantOrder(*Window<TForm_TechKadr>()->Frame().Find(u"StartLine")).Set(u"K1.Line.Orders.Run"_s, 1).Send());
    EXPECT_TRUE(WaitFor([] { return Number(u"K1.Line.Work.Active") == 1 && Number(u"K1.Feed.Rate.XI") > 100; }, 120));
    EXPECT_EQ(viewer->Grid->ItemCount(), 0) << "a start that goes well tells of nothing";
    EXPECT_EQ(questions, 1) << "nobody is asked when his shift ends";

    server.Stop();
    EXPECT_TRUE(WaitFor([&] { return strip.windowTitle().endsWith(u"НЕТ СВЯЗИ С СЕРВЕРОМ"); }));
    server.Start();
    EXPECT_TRUE(WaitFor([&] { return IsConnected() && strip.windowTitle().endsWith(u"оператор"); }));
    EXPECT_TRUE(employee->isVisible() && employee->text() == u"Иванов А. П.");
    EXPECT_EQ(questions, std::ssize(SystemDataClient.Select({u"SELECT * FROM EMPLOYEE_ARCH"_s}).Rows))
        << "once for a shift";
    CloseAllFrames();
}
