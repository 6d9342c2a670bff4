#include "startup/program.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <malloc.h>

#include <QApplication>
#include <QPixmapCache>
#include <QTimer>

#include "base/ask.h"
#include "base/folders.h"
#include "base/log.h"
#include "base/streams.h"
#include "blocks/register.h"
#include "engine/packages.h"
#include "reports/database/sql_worker.h"
#include "reports/qv_print.h"
#include "trends/register.h"
#include "widgets/message_box.h"
#include "widgets/printers.h"
#include "widgets/screen_locale.h"

namespace {

constexpr QStringView optionLines =
    u"  --settings ПАПКА  настройки: machine.conf и user.conf (по умолчанию ~/.config/velkor)\n"
    u"  --data ПАПКА      данные проекта: меню, кадры, рисунки, звуки\n"
    u"  --help            эта справка\n";

// A program that runs for months shall not keep the memory of windows that are long closed.
void KeepMemorySmall() {
    // Left to itself, the C library raises this bound to the largest block ever freed. The pictures of windows then
    // come from the heap, and the holes that they leave never go back to the system.
    constexpr int mappedFromBytes = 256 * 1024;
    mallopt(M_MMAP_THRESHOLD, mappedFromBytes);
    // The style caches what it draws under keys that die with the dialog, and Qt 6.4 never forgets a key, not even
    // when its picture is dropped. Our own pictures are in widgets/picture_cache.h.
    QPixmapCache::setCacheLimit(0);
}

// What went wrong is told when the windows stand: a workstation must start also while nobody is there to close a box.
void LoadPackages() {
    QString problems;
    {
        const TMessageScope told([&problems](const QString& text) { AddLine(problems, text); });
        LoadPackagesFromFolder();
    }
    if (problems.isEmpty()) return;
    LogMessage(problems, llError);
    QTimer::singleShot(0, qApp, [problems] { Ask(akError, problems); });
}

}  // namespace

TCommandLine::TCommandLine(int argc, char** argv, const QString& program, const QString& usage, int maxFiles) {
    OpenMissingStreams();
    // On Wayland no window can stand above the others or choose its place, and the alarms would lie below the frames.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") && !qEnvironmentVariableIsEmpty("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "xcb");
    for (int i = 1; i < argc; ++i) Files += QString::fromLocal8Bit(argv[i]);
    if (Files.contains(u"--help") || Files.contains(u"-h")) {
        std::fputs((usage + optionLines.toString()).toUtf8().constData(), stdout);
        ExitCode = 0;
        return;
    }
    try {
        TakeFolderOptions(Files);
        for (int i = 0; i < Files.size(); ++i)
            if (i >= maxFiles || Files[i].startsWith(u'-'))
                throw EError(Format(u"Неизвестный параметр: %s. Справка: %s --help", Files[i], program));
        // Qt would abort with a page of advice about its plug-ins.
        if (std::ranges::all_of(std::array{"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"},
                                qEnvironmentVariableIsEmpty))
            throw EError(u"Нет экрана: переменная DISPLAY не задана."_s);
    } catch (const EError& e) {
        std::fprintf(stderr, "%s\n", e.Message.toUtf8().constData());
        ExitCode = 2;
    }
}

void RegisterStandardClasses() {
    static bool isDone = false;
    if (std::exchange(isDone, true)) return;
    RegisterBlocks();
    RegisterTrends();
    RegisterReports();
}

// A thread that waits for a database or a print server would hold the exit, or wake amid it.
int EndProgram(int status) {
    if (AreSqlWorkersRunning() || ArePrintersAsked()) std::_Exit(status);
    return status;
}

void PrepareProgram() {
    QApplication::setQuitOnLastWindowClosed(false);  // the main window decides when the work is over
    std::signal(SIGPIPE, SIG_IGN);                   // the log may go to a program that ends before this one
    KeepMemorySmall();
    InstallMessageBoxes();
    RegisterStandardClasses();
    LoadPackages();
    ScreenLocale = TLocale::System();
}
