// The operator workstation.
#include <algorithm>
#include <cstdio>

#include <QApplication>

#include "base/ask.h"
#include "base/folders.h"
#include "base/log.h"
#include "blocks/register.h"
#include "engine/packages.h"
#include "frames/kernel/float_format.h"
#include "frames/sound_player.h"
#include "runner/instance_lock.h"
#include "runner/main_window.h"
#include "trends/register.h"
#include "widgets/message_box.h"

namespace {

constexpr const char* usage =
    "АРМ оператора.\n"
    "Запуск: runner [--settings ПАПКА] [--data ПАПКА]\n"
    "  --settings ПАПКА  настройки: machine.conf и user.conf (по умолчанию ~/.config/velkor)\n"
    "  --data ПАПКА      данные проекта: меню, кадры, рисунки, звуки\n"
    "  --help            эта справка\n";

void TakeOptions(QStringList args) {
    TakeFolderOptions(args);
    if (!args.isEmpty()) throw EError(Format(u"Неизвестный параметр: %s. Справка: runner --help", args[0]));
    // Qt would abort with a page of advice about its plug-ins.
    if (std::ranges::all_of(std::array{"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"}, qEnvironmentVariableIsEmpty))
        throw EError(u"Нет экрана: переменная DISPLAY не задана."_s);
}

}  // namespace

int main(int argc, char** argv) {
    // The options are answered on the terminal, before a display is needed.
    QStringList args;
    for (int i = 1; i < argc; ++i) args += QString::fromLocal8Bit(argv[i]);
    if (args.contains(u"--help") || args.contains(u"-h")) {
        std::fputs(usage, stdout);
        return 0;
    }
    try {
        TakeOptions(args);
    } catch (const EError& e) {
        std::fprintf(stderr, "%s\n", e.Message.toUtf8().constData());
        return 2;
    }

    QApplication app(argc, argv);
    app.setApplicationName(u"runner"_s);
    app.setQuitOnLastWindowClosed(false);  // the strip decides when the work is over
    InstallMessageBoxes();

    const TInstanceLock instance(SettingsFolder());
    if (!instance.FirstInstance()) {
        const QString text = u"Попытка запуска второй копии АРМ оперератра."_s;
        LogMessage(text, llFatal);
        Ask(akError, text);
        return 1;
    }

    RegisterBlocks();
    RegisterTrends();
    LoadPackagesFromFolder();
    ScreenLocale = TLocale::System();
    TSoundPlayer sounds;
    TProto_RunTime window;
    window.show();
    return app.exec();
}
