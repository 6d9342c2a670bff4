#include "night/works.h"

#include <csignal>
#include <sys/prctl.h>

#include <QCoreApplication>

#include "base/disk_file.h"
#include "base/folders.h"
#include "base/format.h"
#include "base/text.h"
#include "engine/catalogue.h"
#include "engine/registry.h"
#include "support/free_port.h"

namespace {

QString InSource(const QString& name) {
    return QString::fromUtf8(SOURCE_DIR) + u'/' + name;
}

QString PlantTool() {
    return QCoreApplication::applicationDirPath() + u"/plant"_s;
}

void RunTool(const QString& program, const QStringList& arguments) {
    if (QProcess::execute(program, arguments) != 0) throw EError(program + u" has failed"_s);
}

}  // namespace

TNightWorks::TNightWorks() : Data(folder.filePath(u"demo"_s)), Port(FreePlantPort()) {
    RunTool(u"cp"_s, {u"-r"_s, InSource(u"demo"_s), Data});
    WriteProjects();
    WriteFramesAndReports();
    RunTool(InSource(u"tools/demo_databases"_s), {folder.path()});
    QStringList history{u"history"_s, ProjectFile(svUsual), Path(u"archive"_s), u"2"_s};
    if (const QString diary = Data + u"/demo.diary"_s; QFile::exists(diary)) history << diary;
    RunTool(PlantTool(), history);

    WriteWholeFile(Path(u"machine.conf"_s), ReadWholeFile(Data + u"/settings/machine.conf"_s)
                                                .replace("PartnerPort=19020", "PartnerPort=" + QByteArray::number(Port))
                                                .replace("..\\build\\demo", folder.path().toUtf8()));
    SetSettingsFolder(folder.path());
    SetDataFolder(Data);
}

QString TNightWorks::ProjectFile(TServed served) const {
    return Path(served == svUsual ? u"usual.plant"_s : u"changed.plant"_s);
}

// In the changed project the demo's blocks are gone, and their numbers and all other names mean other blocks.
void TNightWorks::WriteProjects() {
    QStringList blocks;
    for (const TCatalogueEntry* type : Catalogue()) {
        const QString form = type->PropsForm.toString(), name = StripTypeName(type->Name);
        if (form.isEmpty() || Forms.contains(form) || !FindFBType(type->Key) || type->Key.Kind == fkController)
            continue;
        const bool isAggregate = type->Key.Kind == fkAggregate;
        Forms[form] = (isAggregate ? u"Night."_s : u"Night.Forms."_s) + name;
        blocks << Format(isAggregate ? u"  aggregate %s : %s\n" : u"    %s : %s\n", name, type->Name);
    }
    const auto text = [&blocks] {
        std::ranges::stable_partition(blocks, [](const QString& line) { return !line.contains(u"aggregate "); });
        return "  aggregate Forms\n" + blocks.join(QString()).toUtf8();
    };
    const QByteArray palette =
        ReadWholeFile(InSource(u"tests/served_frames/palette.plant"_s)).replace("controller K1", "controller Night");
    WriteWholeFile(ProjectFile(svUsual), ReadWholeFile(Data + u"/demo.plant"_s) + palette + text());
    std::ranges::reverse(blocks);
    WriteWholeFile(ProjectFile(svChanged), "project Demo\ncontroller Night upper\n" + text());
}

void TNightWorks::WriteFramesAndReports() const {
    WriteWholeFile(Data + u"/Kadrs/Palette.dk"_s,
                   ReadWholeFile(InSource(u"tests/served_frames/palette.dk"_s)).replace("K1.", "Night."));
    RunTool(u"cp"_s, {u"-r"_s, InSource(u"bench/night/frames"_s), Data + u"/Kadrs/Night"_s});
    RunTool(u"cp"_s, {u"-r"_s, InSource(u"bench/night/reports"_s), Data + u"/Reports/Night"_s});
}

void TNightServer::Start(TServed served) {
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });  // no server outlives a crash
    process.start(PlantTool(), {u"serve"_s, works.ProjectFile(served), u"--simulate"_s, u"--port"_s,
                                QString::number(works.Port), u"--archive"_s, works.Path(u"archive"_s)});
    if (!process.waitForReadyRead(60'000)) throw EError(u"the server does not start"_s);
    process.readAll();
}

void TNightServer::Kill() {
    process.kill();
    process.waitForFinished();
}
