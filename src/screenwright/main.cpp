// Screenwright, the screen designer.
#include <QApplication>
#include <QFileInfo>
#include <QTimer>

#include "base/ask.h"
#include "exchange/plant_settings.h"
#include "frames/sound_player.h"
#include "reports/editor/template_editor.h"
#include "screenwright/main_window.h"
#include "startup/program.h"
#include "widgets/icon.h"

namespace {

// The designer of reports alone: no frames, and no link to the plant.
int EditReport(const QString& fileName) {
    QApplication::setQuitOnLastWindowClosed(true);
    PlantSettings = TPlantSettings::Read(GetDefaultProjectName());
    TfrQvDesignerForm editor;
    editor.show();
    QTimer::singleShot(0, &editor, [&] { GuardedReport([&] { editor.BeginFile(fileName); }); });
    return QApplication::exec();
}

int EditFrames(const QString& project) {
    TSoundPlayer sounds;
    TForm_MainGen window;
    window.OnFinished = [] { QApplication::exit(); };
    QTimer::singleShot(0, &window, [&] { Guarded([&] { window.StartWork(project); }); });
    return QApplication::exec();
}

}  // namespace

int main(int argc, char** argv) {
    const QString name = u"screenwright"_s;
    const TCommandLine line(argc, argv, name,
                            u"Генератор технологических кадров.\n"
                            u"Запуск: screenwright [--settings ПАПКА] [--data ПАПКА] [ПРОЕКТ.kpr | ОТЧЕТ.frf]\n"_s,
                            1);
    if (line.ExitCode) return *line.ExitCode;

    QApplication app(argc, argv);
    app.setApplicationName(name);
    app.setWindowIcon(NamedIcon("system/frame"));
    PrepareProgram();
    const QString file = line.Files.value(0);
    return EndProgram(SameText(QFileInfo(file).suffix(), u"frf") ? EditReport(file) : EditFrames(file));
}
