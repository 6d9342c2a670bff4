#include "plant/master.h"

#include <unistd.h>

#include <QFileInfo>

#include "base/disk_file.h"
#include "base/format.h"
#include "base/log.h"

using namespace std::chrono_literals;

namespace {

constexpr TMsec firstFrameLimit = 180s, silenceLimit = 10s;
constexpr TMsec settingsPeriod = 60s;      // a restart takes them while they are less than three minutes old
constexpr qsizetype largeHour = 10 << 20;  // the whole hour is written anew each time

constexpr QStringView peerKindNames[] = {u"клиент", u"SLAVE-сервер", u"АРМ", u"АРМ"};

}  // namespace

TMasterServer::TMasterServer(std::shared_ptr<TProject> prj, const TServeOptions& options)
    : options(options),
      project(std::move(prj)),
      plant(*project),
      tags(std::make_unique<TTagSession>(project)),
      listener(ListenTcp({INADDR_ANY, quint16(options.BasePort)})),
      search(options.BasePort, options.Project) {
    if (options.ArchiveRoot.isEmpty()) return;
    archive.emplace(options.ArchiveRoot, tags);
    archive->GoOn(Now());
}

void TMasterServer::Run(TWaker& stop, int keys) {
    nextCycle = nextArchive = Moment();
    nextSettings = nextCycle + settingsPeriod;
    for (;;) {
        std::vector<pollfd> wait = {{stop.Fd(), POLLIN, 0},
                                    {noDescriptors ? -1 : listener.Fd(), POLLIN, 0},
                                    {search.Fd(), POLLIN, 0},
                                    {keys, POLLIN, 0}};
        for (const TPeer& peer : peers) wait.push_back(peer.Link.Poll());
        const bool due = std::ranges::any_of(peers, [](const TPeer& peer) { return peer.Link.FrameDue(); });
        WaitSockets(wait, due ? Moment() : nextCycle);

        if (wait[0].revents) break;
        auto polled = wait.begin() + 4;
        for (TPeer& peer : peers)
            if (((polled++)->revents || peer.Link.FrameDue()) && !peer.Lost) {
                Work(peer);
                CycleIfDue();  // however many ask at once
            }
        if (wait[1].revents) noDescriptors = !Accept();
        if (wait[2].revents) search.Work();
        if (wait[3].revents && !ReadKeys(keys)) keys = -1;

        CycleIfDue();
        for (TPeer& peer : peers) CheckSilence(peer);
        peers.remove_if([](const TPeer& peer) { return peer.Lost; });
    }
    if (archive) KeepArchive();
    KeepSettings();
}

// A program in the background would be stopped by reading a terminal that belongs to another.
bool TMasterServer::ReadKeys(int keys) {
    char typed[256];
    if (isatty(keys) && tcgetpgrp(keys) != getpgrp()) return false;
    const ssize_t n = read(keys, typed, sizeof typed);
    if (n > 0 && typed[n - 1] == '\n') {
        silent = !silent;
        LogMessage(silent ? u"The server is silent."_s : u"The server talks."_s);
    }
    return n > 0;
}

void TMasterServer::CycleIfDue() {
    const TMoment now = Moment();
    if (now < nextCycle) return;
    nextCycle = std::max(nextCycle + options.Cycle, now);
    noDescriptors = false;
    ServerTime = Now();
    plant.Step();
    Refresh();
    if (++cycles % options.CyclesPerPush == 0) Push();
    if (archive && Moment() >= nextArchive) KeepArchive();
    if (Moment() >= nextSettings) KeepSettings();
}

// ── Values ──────────────────────────────────────────────────────────────────────────────────────────────────────────

void TMasterServer::Refresh() {
    const TDateTime now = ServerTime;
    tags->Refresh(now, [&](int tag) {
        if (archive) archive->Note(tag, now);
    });
}

// Workstations that have seen the same get the same package; one that is still busy with the last gets more at once
// later.
void TMasterServer::Push() {
    std::optional<quint32> packed;
    for (TPeer& peer : peers) {
        if (!peer.Follows || peer.Link.Sending() || peer.Seen == tags->Newest() || silent) continue;
        if (packed != peer.Seen) {
            package.Clear();
            tags->Collect(package, peer.Seen);
            packed = peer.Seen;
        }
        peer.Seen = tags->Newest();
        Send(peer, cmChanges, package.Pack());
    }
}

void TMasterServer::KeepArchive() {
    archive->Save(ServerTime);
    nextArchive = Moment() + (archive->Size() > largeHour ? 60s : 10s);
}

// What operators have set outlives a restart of this server.
void TMasterServer::KeepSettings() {
    nextSettings = Moment() + settingsPeriod;
    try {
        project->SaveSettings();
    } catch (const EError& e) {
        LogMessage(e.Message, llError);
    }
}

// ── Workstations ────────────────────────────────────────────────────────────────────────────────────────────────────

bool TMasterServer::Accept() {
    const size_t before = peers.size();
    while (auto accepted = AcceptTcp(listener))
        peers.emplace_back(std::move(accepted->first), accepted->second.IpText()).Link.SilenceLimit = firstFrameLimit;
    return peers.size() > before;
}

void TMasterServer::Drop(TPeer& peer, const QString& why, quint8 level) {
    peer.Lost = true;
    if (!why.isEmpty()) LogMessage(why, level);
}

void TMasterServer::Send(TPeer& peer, qint32 command, QByteArrayView payload) {
    if (silent || peer.Lost) return;
    try {
        peer.Link.Send(command, ServerTime, payload);
    } catch (const ESocket&) {
        Drop(peer);
    }
}

void TMasterServer::Work(TPeer& peer) {
    try {
        peer.Link.WorkOne([&](const TNetFrame& frame) { OnFrame(peer, frame); });
    } catch (const ESocket&) {
        Drop(peer);  // it left
    } catch (const EError& e) {
        Drop(peer, Format(u"%s (IP: %s)", e.Message, peer.Link.PeerIp), llError);
    }
}

void TMasterServer::CheckSilence(TPeer& peer) {
    const TMoment now = Moment();
    if (peer.Lost || (now < peer.Link.SilenceEnds() && now < peer.Link.SendingEnds())) return;
    Drop(peer, Format(u"Истек тайм-аут ожидания пинга от %sа (IP: %s).", peerKindNames[peer.Kind], peer.Link.PeerIp),
         llWarning);
}

void TMasterServer::OnFrame(TPeer& peer, const TNetFrame& frame) {
    peer.Link.SilenceLimit = silenceLimit;
    const auto takeKind = [&] { peer.Kind = quint8(frame.Payload.isEmpty() ? 0 : frame.Payload[0] & 3); };
    switch (frame.Command) {
        case cmProject:
            takeKind();
            Send(peer, cmProject, project->Save());
            break;
        case cmSlice:
            package.Clear();
            tags->Collect(package, 0);
            peer.Seen = tags->Newest();
            Send(peer, cmSlice, package.Pack());
            break;
        case cmReady:
            takeKind();
            peer.Follows = peer.Kind == pkFollows;
            Send(peer, cmReady);
            break;
        case cmPing: Send(peer, cmPing); break;
        case cmWrite: Execute(peer, frame.Payload); break;
        default: break;
    }
}

void TMasterServer::Execute(TPeer& from, QByteArrayView payload) {
    // The workstation has given this write up and told its operator so.
    if (from.Link.Ended())
        return Drop(from, Format(u"Запись не выполнена: соединение уже разорвано (IP: %s).", from.Link.PeerIp),
                    llWarning);
    package.Unpack(payload);
    // What stands behind an item that cannot be done is left: the numbering may have changed since it was sent.
    TFieldsDataBuff references;
    Guarded(u"TMasterServer.Execute", nullptr, [&] { tags->Execute(package, references); });
    Send(from, cmWrite, references.Pack());  // who asked for them learns which ones the blocks took

    if (references.Count() > 0) {
        auto numbered = std::make_unique<TTagSession>(project);
        if (numbered->SameShape(*tags)) {
            for (TPeer& peer : peers)
                if (&peer != &from && peer.Follows) Send(peer, cmChanges, references.Pack());
        } else {
            // Fields came or went with the references. Every workstation loads the project anew and numbers it again.
            tags = std::move(numbered);
            for (TPeer& peer : peers) Drop(peer);
        }
    }
    if (SystemValues.SavePrj) SaveProject();
    Refresh();
    Push();
}

void TMasterServer::SaveProject() {
    SystemValues.SavePrj = false;
    const QFileInfo file(project->FileName);
    const QString name = file.path() + u'/' + file.completeBaseName() + u".QXP"_s;
    try {
        WriteDiskFile(name, project->Save());
    } catch (const EError& e) {
        LogMessage(e.Message, llError);
    }
}
