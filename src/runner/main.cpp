// The operator workstation.
#include <cstdio>

#include <QApplication>
#include <QDir>
#include <QLockFile>

#include "base/ask.h"
#include "base/folders.h"
#include "base/log.h"
#include "blocks/register.h"
#include "engine/packages.h"
#include "frames/kernel/float_format.h"
#include "frames/sound_player.h"
#include "runner/main_window.h"
#include "widgets/message_box.h"

int main(int argc, char** argv) {
    QApplication app(argc, argv);
    app.setApplicationName(u"runner"_s);
    app.setQuitOnLastWindowClosed(false);  // the strip decides when the work is over
    QStringList args = app.arguments();
    try {
        TakeFolderOptions(args);
    } catch (const EError& e) {
        std::fprintf(stderr, "%s\n", e.Message.toUtf8().constData());
        return 2;
    }
    InstallMessageBoxes();

    // One workstation for each settings folder, so that several plants can be watched side by side.
    QDir().mkpath(SettingsFolder());
    QLockFile instance(QDir(SettingsFolder()).filePath(u"runner.lock"_s));
    instance.setStaleLockTime(0);
    if (!instance.tryLock()) {
        const QString text = u"Попытка запуска второй копии АРМ оперератра."_s;
        LogMessage(text, llFatal);
        Ask(akError, text);
        return 1;
    }

    RegisterBlocks();
    LoadPackagesFromFolder();
    ScreenLocale = TLocale::System();
    TSoundPlayer sounds;
    TProto_RunTime window;
    window.show();
    return app.exec();
}
