#include "plant/serve.h"

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <optional>
#include <thread>
#include <unistd.h>

#include <QFileInfo>

#include "base/file_lock.h"
#include "base/format.h"
#include "base/log.h"
#include "engine/external_simulation.h"
#include "engine/profile.h"
#include "plant/listing.h"
#include "plant/log_writer.h"
#include "plant/master.h"
#include "plant/plant_text.h"

namespace {

TWaker* stopping = nullptr;

// "--name VALUE" out of the arguments; empty when it is not there.
QString TakeOption(QStringList& args, const QString& name) {
    const qsizetype at = args.indexOf(name);
    if (at < 0) return {};
    args.removeAt(at);
    if (at >= args.size()) throw EError(Format(u"%s needs a value", name));
    return args.takeAt(at);
}

int PortNumber(const QString& text) {
    bool ok = false;
    const int port = text.toInt(&ok);
    // The search is answered on the port above.
    if (!ok || port < 1 || port > 65534) throw EError(u"not a port: "_s + text);
    return port;
}

// After the first signal the last files are written. On a disk that hangs this would never end, so a later signal ends
// the program at once, though not the one that a script sends together with the terminal's.
void OnEndSignal(int) {
    static TMoment first;
    if (first == TMoment()) first = Moment();
    if (Moment() - first > TMsec(3000)) _exit(1);
    stopping->Wake();
}

void AwaitPort(TMsec patience, auto open) {
    for (const TMoment until = Moment() + patience;; std::this_thread::sleep_for(TMsec(50))) {
        try {
            open();
            return;
        } catch (const ESocket& e) {
            if (e.Code != EADDRINUSE) throw;
            if (Moment() >= until)
                throw EError(e.Message + u". Is another plant served here? End it, or give this one a --port."_s);
        }
    }
}

// A server that ends lets its port go at once, and that of the search when its last files are written. So whoever has
// waited for both takes over its plant, however slow the disk is, and only a server on another port is a trial.
void AwaitFormerServer(int basePort) {
    AwaitPort(TMsec(3000), [&] { ListenTcp({INADDR_ANY, quint16(basePort)}); });
    AwaitPort(TMsec(60'000), [&] { OpenUdp({INADDR_ANY, quint16(basePort + 1)}); });
}

}  // namespace

int Serve(const QStringList& arguments) {
    QStringList args = arguments;
    TServeOptions options;
    if (const QString port = TakeOption(args, u"--port"_s); !port.isEmpty()) options.BasePort = PortNumber(port);
    options.ArchiveRoot = TakeOption(args, u"--archive"_s);
    const bool simulate = args.removeAll(u"--simulate"_s) > 0;
    const bool lowerLevel = args.removeAll(u"--lower-level"_s) > 0;
    SimulationOverSharedMemory = args.removeAll(u"--external-simulation=memory"_s) > 0;
    ExternalSimulation = args.removeAll(u"--external-simulation"_s) > 0 || SimulationOverSharedMemory;
    ProfilingOn = args.removeAll(u"--profile"_s) > 0;
    for (const QString& arg : args)
        if (arg.startsWith(u"--")) throw EError(u"no such option: "_s + arg);
    if (args.size() != 1) throw EError(u"one plant at a time"_s);

    const TLogWriter log;  // the project's blocks speak until they have gone
    auto project = std::make_shared<TProject>();
    const TProjectScope bound(project.get());
    AwaitFormerServer(options.BasePort);
    const QFileInfo file(args[0]);
    const QString lockName = file.path() + u'/' + file.completeBaseName() + u".lock"_s;
    std::optional<TFileLock> lock(std::in_place, lockName, TMsec(3000));
    // On the plant's usual port nobody tries out a new build.
    if (!lock->Taken() && options.BasePort == DefaultBasePort) {
        LogMessage(
            Format(u"%s уже ведёт другой сервер. Этот ждёт минуту, пока тот завершится.", file.completeBaseName()),
            llWarning);
        lock.emplace(lockName, TMsec(57'000));
    }
    if (project->IsTrial = !lock->Taken(); project->IsTrial) {
        if (options.BasePort == DefaultBasePort)
            throw EError(Format(u"%s уже ведёт другой сервер, на другом порту. Завершите его и запустите этот снова.",
                                file.completeBaseName()));
        options.ArchiveRoot.clear();
        LogMessage(
            Format(u"%s уже ведёт другой сервер. Этот не связывается с устройствами и ничего не хранит: ни уставок, "
                   u"ни архива, ни проекта.",
                   file.completeBaseName()),
            llWarning);
    }
    TBlockLines places;
    options.Project = LoadPlantToServe(*project, args[0], simulate, lowerLevel, &places);
    WarnOfMistakes(*project, args[0], places);

    TWaker stop;
    stopping = &stop;
    for (int signal : {SIGINT, SIGTERM}) std::signal(signal, OnEndSignal);
    if (std::signal(SIGHUP, OnEndSignal) == SIG_IGN) std::signal(SIGHUP, SIG_IGN);  // nohup: it outlives its terminal
    std::signal(SIGPIPE, SIG_IGN);  // the log may go to a program that ends before the plant does
    TMasterServer server(project, options);
    std::printf("%s is served on port %d\n", options.Project.toUtf8().constData(), options.BasePort);
    std::fflush(stdout);
    server.Run(stop);
    if (ProfilingOn) {
        const TProjectDataLock locked(*project);
        QTextStream out(stdout);
        PrintProfile(out, *project);
    }
    return 0;
}
