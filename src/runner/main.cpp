// The operator workstation.

#include <QApplication>

#include "base/ask.h"
#include "base/folders.h"
#include "base/log.h"
#include "frames/sound_player.h"
#include "grid/pages/action_module.h"
#include "reports/database/firebird.h"
#include "runner/instance_lock.h"
#include "runner/main_window.h"
#include "startup/program.h"
#include "widgets/icon.h"

namespace {

int RunWorkstation() {
    ApplyCaptionFont();
    TActionModule::Get().GridFontHolder.SetStorage(UserSettings(u"Software\\Velkor\\QX\\GridFont"));
    TSoundPlayer sounds;
    TProto_RunTime window;
    window.show();
    return QApplication::exec();
}

}  // namespace

int main(int argc, char** argv) {
    const QString name = u"runner"_s;
    const TCommandLine line(argc, argv, name, u"АРМ оператора.\nЗапуск: runner [--settings ПАПКА] [--data ПАПКА]\n"_s);
    if (line.ExitCode) return *line.ExitCode;

    PrepareFirebirdEnvironment();
    QApplication app(argc, argv);
    app.setApplicationName(name);
    app.setWindowIcon(NamedIcon("system/mill"));
    PrepareProgram();

    const TInstanceLock instance(SettingsFolder());
    if (!instance.FirstInstance()) {
        const QString text = u"Попытка запуска второй копии АРМ оператора."_s;
        LogMessage(text, llFatal);
        Ask(akError, text);
        return 1;
    }

    return EndProgram(RunWorkstation());
}
