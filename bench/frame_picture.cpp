// Takes a picture of a frame as an operator sees it: frame_picture [--settings DIR] FRAME.dk OUT.png [SECONDS]
// With settings it follows the master server for so many seconds first.
#include <cstdio>

#include <QApplication>
#include <QFileInfo>
#include <QTimer>

#include "base/folders.h"
#include "base/log.h"
#include "blocks/register.h"
#include "exchange/plant_settings.h"
#include "frames/kernel/float_format.h"
#include "frames/plant_source.h"
#include "frames/window/frame_files.h"
#include "frames/window/frame_window.h"
#include "reports/qv_print.h"
#include "trends/register.h"

int main(int argc, char** argv) {
    if (!qEnvironmentVariableIsSet("DISPLAY")) qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    QStringList args = app.arguments().mid(1);
    const bool follows = args.contains(u"--settings"_s);
    TakeFolderOptions(args);
    if (args.size() < 2) {
        std::fprintf(stderr, "frame_picture [--settings DIR] FRAME.dk OUT.png [SECONDS]\n");
        return 2;
    }
    RegisterBlocks();
    RegisterTrends();
    RegisterReports();
    ScreenLocale = TLocale::System();
    std::unique_ptr<TClientDataCache> cache;
    std::unique_ptr<TPlantSource> source;
    if (follows && InitTopLevelSettings()) {
        cache = std::make_unique<TClientDataCache>(TClientOptions::FromSettings());
        source = std::make_unique<TPlantSource>(*cache);
        SetDataSource(source.get());
        cache->Start();
    }
    try {
        AddToSearchPath(QFileInfo(args[0]).absolutePath());
        TForm_TechKadr* form = LoadTechKadr(args[0], true);
        QTimer::singleShot(int(1000 * args.value(2, u"0.5"_s).toDouble()), &app, [&] {
            form->RefreshTimer();
            form->grab().save(args[1]);
            CloseAllFrames();
            app.quit();
        });
        app.exec();
    } catch (const EError& e) {
        std::fprintf(stderr, "%s\n", e.Message.toUtf8().constData());
        return 1;
    }
    SetDataSource(nullptr);
    return 0;
}
