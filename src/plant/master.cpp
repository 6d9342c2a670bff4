#include "plant/master.h"

#include <algorithm>
#include <sys/resource.h>

#include <QFile>

#include "base/crc32.h"
#include "base/disk_file.h"
#include "base/format.h"
#include "base/log.h"
#include "engine/line_work.h"

using namespace std::chrono_literals;

namespace {

constexpr TMsec firstFrameLimit = 180s, silenceLimit = 10s;
constexpr qint32 largestRequest = 1 << 20;  // a workstation only ever writes the fields of one block
constexpr TMsec firstCycles = 500ms;        // a value takes some cycles from its sensor; a workstation would show zeros
constexpr TMsec lineWorkPeriod = 10ms;
constexpr int longCycle = 5;    // times its period: that is told
constexpr TMsec settling = 3s;  // until sensors are read and filtered; the archive wants no zeros from before
constexpr qsizetype largeHour = 10 << 20;  // the whole hour is written anew each time

constexpr QStringView peerKindNames[] = {u"клиент", u"SLAVE-сервер", u"АРМ", u"АРМ"};

}  // namespace

TMasterServer::TMasterServer(std::shared_ptr<TProject> prj, const TServeOptions& options)
    : options(options),
      served(std::move(prj), ServerTime = Now()),
      listener(ListenTcp({INADDR_ANY, quint16(options.BasePort)})),
      search(options.BasePort, options.Project),
      settings(served.Project()) {
    served.OnRenumbered = [this] { Renumbered(); };
    served.LogAnnouncements();
}

void TMasterServer::Run(TWaker& stop) {
    nextCycle = nextLineWork = Moment();
    nextArchive = nextCycle + settling;
    const TMoment opening = nextCycle + firstCycles;
    while (!served.Stopped()) {
        const bool isOpen = Moment() >= opening;  // who calls earlier waits in the socket
        std::vector<pollfd> wait = {{stop.Fd(), POLLIN, 0},
                                    {isOpen && !noDescriptors ? listener.Fd() : -1, POLLIN, 0},
                                    {isOpen ? search.Fd() : -1, POLLIN, 0}};
        for (const TPeer& peer : peers) wait.push_back(peer.Link.Poll());
        const bool due = std::ranges::any_of(peers, [](const TPeer& peer) { return peer.Link.FrameDue(); });
        WaitSockets(wait, due ? Moment() : std::min(nextCycle, nextLineWork));

        if (wait[0].revents) break;
        const TProjectDataLock locked(served.Project());  // the dosers' threads have their ports while this one waits
        auto polled = wait.begin() + 3;
        for (TPeer& peer : peers)
            if (((polled++)->revents || peer.Link.FrameDue()) && !peer.Lost) {
                if (&peer != &peers.front()) CycleIfDue();  // however many ask at once
                Work(peer);
            }
        if (wait[1].revents) noDescriptors = !Accept();
        if (wait[2].revents) search.Work();

        CycleIfDue();
        for (TPeer& peer : peers) CheckSilence(peer);
        peers.remove_if([](const TPeer& peer) { return peer.Lost; });
    }
    // The disk may take its time; the workstations learn at once that nobody runs the plant any more.
    peers.clear();
    listener.Close();
    const TProjectDataLock locked(served.Project());
    KeepSettings();
    if (archive) archive->Save(ServerTime);
}

void TMasterServer::CycleIfDue() {
    const TMoment now = Moment();
    if (now < nextCycle) {
        if (now >= nextLineWork) nextLineWork = DoLineWork() ? now + lineWorkPeriod : Never;
        return;
    }
    nextLineWork = now + lineWorkPeriod;
    nextCycle = std::max(nextCycle + options.Cycle, now);
    noDescriptors = false;
    ServerTime = Now();
    served.Step(ServerTime);
    if (const auto took = duration_cast<TMsec>(Moment() - now);
        took > longCycle * options.Cycle && now >= nextSlowTold) {
        nextSlowTold = now + 1min;
        LogMessageFmt(llWarning, u"Цикл длился %d мс вместо %d мс", took.count(), options.Cycle.count());
    }
    TellWhetherKept();
    // An alarm may be over by the next regular push.
    const bool alarm = Refresh();
    if (++cycles % options.CyclesPerPush == 0 || alarm) Push();
    if (archive) KeepArchive();
    if (settings.IsDue()) KeepSettings();
}

// Operators see no log, but the alarms of a controller, and one is that its values cannot be saved.
void TMasterServer::TellWhetherKept() {
    const bool fails = settings.Fails() || (archive && archive->Fails());
    TDevice* const first = served.Project().Dev(1);
    if (first && (fails || unkept)) first->LowSaveError = fails;
    unkept = fails;
}

// ── Values ──────────────────────────────────────────────────────────────────────────────────────────────────────────

bool TMasterServer::Refresh() {
    const TDateTime now = ServerTime;
    if (!archive && !options.ArchiveRoot.isEmpty() && Moment() >= nextArchive)
        archive.emplace(options.ArchiveRoot, served);
    if (archive) archive->Enter(now);
    bool alarm = false;
    TTagSession& tags = served.Tags();
    const TKeptOrders& orders = served.Project().Orders;
    const TMoment moment = Moment();
    tags.Refresh(now, [&](int tag) {
        const TTagInfo& info = tags.Info(tag);
        alarm |= info.IsAlarm();
        if (HasProperty(info.DataType, dpFastWrite) || orders.Said({info.FB, info.Field}))
            settings.Changed(tag, moment);
        if (archive) archive->Note(tag, now);
    });
    return alarm;
}

// Every workstation connects again and numbers the new image.
void TMasterServer::Renumbered() {
    for (TPeer& peer : peers)
        if (peer.Numbered && !peer.Lost)
            Drop(peer, Format(u"Состав полей проекта изменился, соединение разорвано (IP: %s).", peer.Link.PeerIp),
                 llInfo);
    if (archive) archive->Renumbered(ServerTime);
}

// Workstations that have seen the same version share one package. One that has not taken the last package yet is passed
// over, and later gets all that it has missed in one.
void TMasterServer::Push() {
    std::optional<quint32> packed;
    for (TPeer& peer : peers) {
        if (!peer.Follows || peer.Link.Sending() || peer.Seen == served.Tags().Newest()) continue;
        if (packed != peer.Seen) {
            package.Clear();
            served.Tags().Collect(package, peer.Seen);
            packed = peer.Seen;
        }
        peer.Seen = served.Tags().Newest();
        Send(peer, cmChanges, package.Pack());
    }
}

void TMasterServer::KeepArchive() {
    archive->CheckSave();
    if (Moment() < nextArchive) return;
    archive->BeginSave(ServerTime);
    nextArchive = Moment() + (archive->Size() > largeHour ? 60s : 10s);
}

// What operators have set outlives a restart of this server.
void TMasterServer::KeepSettings() {
    try {
        settings.Keep(files);
    } catch (const EError& e) {
        LogMessage(e.Message, llError);
    }
}

// ── Workstations ────────────────────────────────────────────────────────────────────────────────────────────────────

// Some descriptors stay free for files. When there is no room for one more, the peer that has been silent longest goes,
// and first of all one that has never spoken: connections that nobody uses must not keep the workstations out.
bool TMasterServer::Accept() {
    constexpr size_t forFiles = 64;
    constexpr int atOnce = 32;  // the cycle does not wait for the end of a flood
    rlimit descriptors{};
    getrlimit(RLIMIT_NOFILE, &descriptors);
    const size_t most = std::max<size_t>(descriptors.rlim_cur, 2 * forFiles) - forFiles, before = peers.size();
    for (int n = 0; n < atOnce; ++n) {
        auto accepted = AcceptTcp(listener);
        if (!accepted) break;
        if (peers.size() >= most) {
            const auto silent = std::ranges::min_element(peers, {}, [](const TPeer& p) {
                return std::pair(p.Link.SilenceLimit != firstFrameLimit, p.Link.LastHeard());
            });
            if (const TMoment now = Moment(); now >= nextCrowdTold) {
                nextCrowdTold = now + 1min;
                LogMessage(Format(u"Соединений слишком много, разрываются молчащие дольше всех (первое: IP %s).",
                                  silent->Link.PeerIp),
                           llWarning);
            }
            peers.erase(silent);
        }
        TNetLink& link = peers.emplace_back(std::move(accepted->first), accepted->second.IpText()).Link;
        link.SilenceLimit = firstFrameLimit;
        link.SetLargestPayload(largestRequest);
    }
    return peers.size() > before || before >= most;
}

void TMasterServer::Drop(TPeer& peer, const QString& why, quint8 level) {
    peer.Lost = true;
    if (!why.isEmpty()) LogMessage(why, level);
}

void TMasterServer::Send(TPeer& peer, qint32 command, QByteArrayView payload) {
    if (peer.Lost) return;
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
        Drop(peer);  // the peer has closed the connection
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
            SendImage(peer);
            break;
        case cmSlice:
            package.Clear();
            served.Tags().Collect(package, 0);
            peer.Seen = served.Tags().Newest();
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

void TMasterServer::SendImage(TPeer& peer) {
    peer.Numbered = false;
    const QByteArray& image = served.Image();
    if (image.isEmpty()) return Drop(peer);
    peer.Numbered = true;
    peer.Seen = 0;
    Send(peer, cmProject, image);
}

void TMasterServer::Execute(TPeer& from, QByteArrayView payload) {
    // The workstation has given this write up and told its operator so.
    if (from.Link.Ended())
        return Drop(from, Format(u"Запись не выполнена: соединение уже разорвано (IP: %s).", from.Link.PeerIp),
                    llWarning);
    package.Unpack(payload);
    // The writer gets its answer even when the write ends the numbering, and the connection with it.
    const bool numbered = std::exchange(from.Numbered, false);
    const quint32 numbering = served.Numbering();
    TProject& project = served.Project();
    project.SavePrj = false;
    TFieldsDataBuff references = served.Execute(package);
    for (int i = 0; i < package.Count(); ++i)
        if (const int tag = package.Item(i).Addr.Tag; tag >= 0) settings.Entered(tag);
    from.Numbered = numbered;
    TFieldsDataBuff answer = references;  // the writer learns which references the blocks have taken
    if (project.SavePrj && (unsaved = SaveProject()) != unSaved)
        answer.AddField(served.Tags().Addr(stSavePrj), {fdtBool, unsaved}, ServerTime);
    project.SavePrj.Byte = unsaved;  // workstations find the reason there
    Send(from, cmWrite, answer.Pack());
    if (served.Numbering() != numbering) Drop(from);
    if (references.Count() > 0)
        for (TPeer& peer : peers)
            if (&peer != &from && peer.Numbered) Send(peer, cmChanges, references.Pack());
    Refresh();
    Push();
}

// Whoever has asked for it waits for the verdict. So does the cycle, but not for a disk that hangs.
TUnsaved TMasterServer::SaveProject() {
    constexpr TMsec saveLimit = 1s;
    TProject& project = served.Project();
    const auto refuse = [](TUnsaved why) {
        LogMessage(UnsavedText(why), llError);
        return why;
    };
    if (!project.KeepsSettings()) return refuse(unFromText);
    if (project.IsTrial) return refuse(unServedTwice);
    try {
        const QByteArray image = project.Save();
        settings.BeforeSave(image, files);
        // An engineer may have built the plant anew meanwhile.
        const auto isOurs = [name = project.FileName, marks = project.Kept.Files] {
            return !QFile::exists(name) || std::ranges::count(marks, CalcCRC32(ReadWholeFile(name))) > 0;
        };
        std::future<bool> saved = files.Write(project.FileName, image, isOurs);
        if (saved.wait_for(saveLimit) != std::future_status::ready) return unFailed;
        if (saved.get()) return unSaved;
        project.Kept.Files.pop_back();
        return isOurs() ? unFailed : refuse(unFileChanged);
    } catch (const EError& e) {
        LogMessage(e.Message, llError);
        return unFailed;
    }
}
