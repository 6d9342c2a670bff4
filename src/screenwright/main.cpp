// Screenwright, the screen designer.
#include <QApplication>
#include <QTimer>

#include "base/ask.h"
#include "frames/sound_player.h"
#include "screenwright/main_window.h"
#include "startup/program.h"
#include "widgets/icon.h"

int main(int argc, char** argv) {
    const QString name = u"screenwright"_s;
    const TCommandLine line(argc, argv, name,
                            u"Генератор технологических кадров.\n"
                            u"Запуск: screenwright [--settings ПАПКА] [--data ПАПКА] [ПРОЕКТ.kpr]\n"_s,
                            1);
    if (line.ExitCode) return *line.ExitCode;

    QApplication app(argc, argv);
    app.setApplicationName(name);
    app.setWindowIcon(NamedIcon("system/frame"));
    PrepareProgram();

    TSoundPlayer sounds;
    TForm_MainGen window;
    window.OnFinished = [] { QApplication::exit(); };
    QTimer::singleShot(0, &window, [&] { Guarded([&] { window.StartWork(line.Files.value(0)); }); });
    return app.exec();
}
