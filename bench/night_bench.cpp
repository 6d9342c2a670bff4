// A night in fast motion: "night_bench runner|screenwright [ROUNDS [TEXT]]" walks the windows of that program, which
// night/PROGRAM.txt lists, against a real server. With TEXT, only those whose way holds it. night/run does all.
#include <thread>

#include <QApplication>

#include "base/errors.h"
#include "base/text.h"
#include "frames/sound_player.h"
#include "frames/window/frame_window.h"
#include "night/walk.h"
#include "reports/database/firebird.h"
#include "startup/program.h"

int main(int argc, char** argv) try {
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    PrepareFirebirdEnvironment();
    QApplication app(argc, argv);
    const QStringList arguments = app.arguments();
    const QString name = arguments.value(1);
    const TNightOptions options{.Table = QString::fromUtf8(SOURCE_DIR "/bench/night/") + name + u".txt"_s,
                                .Rounds = arguments.value(2, u"100"_s).toInt(),
                                .Only = arguments.value(3)};
    if ((name != u"runner" && name != u"screenwright") || options.Rounds < 1)
        throw EError(u"Usage: night_bench runner|screenwright [ROUNDS [TEXT]]"_s);
    app.setApplicationName(name);
    PrepareProgram();

    const TNightWorks works;
    TSoundPlayer sounds;
    const TNightProgram program = name == u"runner" ? StartRunner(works) : StartDesigner(works);
    bool passed = false;
    std::thread hands([&] {
        passed = WalkTheNight(program, works, options);
        QMetaObject::invokeMethod(&app, [] { QApplication::exit(); });
    });
    app.exec();
    hands.join();
    CloseAllFrames();
    return passed ? 0 : 1;
} catch (const EError& e) {
    std::fprintf(stderr, "%s\n", qUtf8Printable(e.Message));
    return 2;
}
