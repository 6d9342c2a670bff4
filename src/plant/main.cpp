// The bench tool: builds, shows, checks and serves projects without a window.
#include <cstdio>

#include <QCoreApplication>
#include <QFileInfo>

#include "base/disk_file.h"
#include "base/folders.h"
#include "base/format.h"
#include "base/log.h"
#include "base/streams.h"
#include "blocks/register.h"
#include "engine/packages.h"
#include "plant/former_numbers.h"
#include "plant/history.h"
#include "plant/listing.h"
#include "plant/lost_edits.h"
#include "plant/plant_text.h"
#include "plant/scenario.h"
#include "plant/serve.h"
#include "plant/watch.h"

namespace {

QTextStream& Out() {
    static QTextStream out(stdout);
    return out;
}

int Types(const QStringList&) {
    PrintTypes(Out());
    PrintProcedures(Out());
    return 0;
}

int Build(const QStringList& args) {
    // "plant build *.plant" names a second text where the image belongs.
    if (args.size() != 2 || !args[1].endsWith(u".QXP", Qt::CaseInsensitive))
        throw EError(u"plant build takes one text and the name of one image, which ends in .QXP"_s);
    TProject project;
    const TProjectScope bound(&project);
    TBlockLines places;
    TFormerNumbers numbers(args[1]);
    const QString name = BuildPlant(project, ReadLines(args[0]), args[0], &places, &numbers);
    const QByteArray image = project.Save();
    {
        TProject loaded;  // an image that no server can load must not replace the one that runs
        const TProjectScope itself(&loaded);
        loaded.Load(image);
    }
    TellLostEdits(args[1], image);
    numbers.NoteGone(project);
    WriteDiskFile(args[1], image);
    WriteWholeFile(BuiltImageName(args[1]), image);
    WarnOfMistakes(project, args[0], places);
    if (const QString served = QFileInfo(args[1]).completeBaseName(); !name.isEmpty() && !SameText(name, served))
        ShowEngineMessage(Format(u"%s: workstations will find it as %s, not as %s", args[1], served, name));
    return 0;
}

int Show(const QStringList& args) {
    const bool fields = args.contains(u"--fields"_s);
    QStringList files = args;
    files.removeAll(u"--fields"_s);
    TProject project;
    const TProjectScope bound(&project);
    TBlockLines places;
    LoadPlant(project, files.value(0), &places);
    WarnOfMistakes(project, files.value(0), places);
    PrintProject(Out(), project, fields);
    return 0;
}

int Check(const QStringList& args) {
    TScenarioResult all;
    QString plant;
    for (const QString& file : args) {
        if (file.endsWith(u".plant", Qt::CaseInsensitive)) {
            plant = file;
            continue;
        }
        const TScenarioResult one = RunScenario(file, plant, [](const QString& line) { Out() << line << Qt::endl; });
        all.Passed += one.Passed;
        all.Failed += one.Failed;
    }
    if (all.Passed + all.Failed == 0) throw EError(u"nothing was checked: no scenario with a check is named"_s);
    Out() << all.Passed << " passed, " << all.Failed << " failed" << Qt::endl;
    return all.Failed ? 1 : 0;
}

struct TToolCommand {
    const char* Name;
    int LeastArgs;
    const char* Usage;
    int (*Run)(const QStringList&);
};

const TToolCommand commands[] = {
    {"types", 0,
     "plant types                          every type of block with all that it has, and what programs can call",
     Types},
    {"build", 2, "plant build SRC.plant OUT.QXP        builds plant text to a project image", Build},
    {"show", 1, "plant show FILE [--fields]           the blocks of an image or of plant text", Show},
    {"check", 1,
     "plant check [SRC.plant] FILE.scn...  runs scenarios; one that begins with --- plays on the plant before it",
     Check},
    {"serve", 1,
     "plant serve FILE [--port N] [--archive DIR] [--simulate] [--lower-level] [--external-simulation[=memory]]\n"
     "            [--profile]               runs a plant for workstations",
     Serve},
    {"history", 3, "plant history FILE DIR HOURS [DIARY] writes the hour archive up to now, as if the plant had run",
     History},
    {"watch", 0, "plant watch [--settings DIR]         follows the default project: prints values, writes lines",
     Watch},
};

}  // namespace

int main(int argc, char** argv) {
    OpenMissingStreams();
    QCoreApplication app(argc, argv);
    QStringList args = app.arguments().mid(1);
    try {
        TakeFolderOptions(args);
    } catch (const EError& e) {
        std::fprintf(stderr, "%s\n", e.Message.toUtf8().constData());
        return 2;
    }
    for (const TToolCommand& c : commands) {
        if (args.isEmpty() || args[0] != QLatin1StringView(c.Name)) continue;
        if (args.size() <= c.LeastArgs || args.contains(u"--help")) {
            std::fprintf(stderr, "%s\n", c.Usage);
            return 2;
        }
        try {
            RegisterBlocks();
            LoadPackagesFromFolder();
            return c.Run(args.mid(1));
        } catch (const EAbort&) {  // already told
        } catch (const std::exception& e) {
            std::fprintf(stderr, "%s\n", e.what());
        }
        return 1;
    }
    if (!args.isEmpty() && !args[0].startsWith(u'-'))
        std::fprintf(stderr, "no such command: %s\n", args[0].toUtf8().constData());
    for (const TToolCommand& c : commands) std::fprintf(stderr, "%s\n", c.Usage);
    return 2;
}
