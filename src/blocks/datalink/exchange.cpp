#include "blocks/datalink/exchange.h"

#include "base/crc32.h"
#include "ports/port.h"

namespace {

constexpr size_t maxLinksOfAKind = 255;

}  // namespace

TDConf::~TDConf() {
    for (TDLink* link : readers) link->owner = nullptr;
    for (TDLink* link : writers) link->owner = nullptr;
}

// ── The links ───────────────────────────────────────────────────────────────────────────────────────────────────────

template <class Link>
void TDConf::Enter(std::vector<Link*>& list, Link& link) {
    Assert(!link.Name.isEmpty() && DLinkId(link.Name) != 0, u"Неверное имя области DataLink"_s);
    if (link.owner != this) {
        Assert(!link.owner && list.size() < maxLinksOfAKind, u"Слишком много областей DataLink"_s);
        list.push_back(&link);
        link.owner = this;
    }
    link.id = DLinkId(link.Name);
    link.timer.Start();
    link.State = dlNoLink;
}

void TDConf::AddLink(TDLinkRead& link) {
    Enter(readers, link);
    link.ClearOffsets();
}

void TDConf::AddLink(TDLinkWrite& link) {
    const quint32 before = link.id;
    Enter(writers, link);
    if (before != link.id) ChainChanged(before);
    ChainChanged(link.id);
}

void TDConf::RemoveLink(TDLinkRead& link) {
    if (std::erase(readers, &link) == 0) return;
    link.owner = nullptr;
    link.State = dlNoLink;
}

void TDConf::RemoveLink(TDLinkWrite& link) {
    if (std::erase(writers, &link) == 0) return;
    link.owner = nullptr;
    link.chain.clear();
    ChainChanged(link.id);
}

void TDConf::ChainChanged(quint32 id) {
    TDLinkWrite* first = nullptr;
    for (TDLinkWrite* part : writers) {
        if (part->id != id) continue;
        part->chain.clear();
        part->fault = nullptr;
        part->DescribeAnew();
        if (!first) first = part;
        first->chain.push_back(part);
    }
}

// ── The pass ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TDConf::Restart() {
    for (TDLink* link : readers) link->timer.StartAt(SendPeriod);
    for (TDLinkWrite* link : writers) {
        link->timer.StartAt(SendPeriod);
        link->DescribeAnew();
    }
    request = AllDLinks;
    timeoutTimer.Start();
    idleTimer.Start();
    configured = wasImmediate = true;
}

void TDConf::Serve() {
    // Without a line the readers must not go on saying that all is well.
    if (!Connect()) return CheckTimeouts();
    if (!configured) Restart();
    FollowSettings();
    Receive();
    CheckTimeouts();
    SendNext();
    for (const TDLinkWrite* link : writers)
        if (link->fault) std::rethrow_exception(link->fault);
}

bool TDConf::Connect() {
    if (!Port || Port->Connected != psConnected) configured = false;
    return Port && Port->EnsureConnected();
}

void TDConf::FollowSettings() {
    Assert(PacketFormat.PacketSize >= DLinkHeaderSize, u"Пакет DataLink меньше своего заголовка"_s);
    if (std::exchange(describedFormat, PacketFormat) != PacketFormat)
        for (TDLinkWrite* link : writers) link->DescribeAnew();

    if (!SendImmediate || std::exchange(wasImmediate, *SendImmediate) || !*SendImmediate) return;
    for (TDLink* link : writers)
        if (link->timer.Elapsed() < SendPeriod) link->timer.StartAt(SendPeriod);
}

bool TDConf::MakeDue(TDLinkWrite& link) {
    const quint32 waited = link.timer.Elapsed();
    if (waited == 0 || waited >= SendPeriod) return false;
    link.timer.StartAt(SendPeriod);
    return true;
}

// ── Receiving ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TDConf::Receive() {
    for (int i = 0; i < MaxReadsInCycle; ++i) {
        const QByteArray packet = Port->Read(PacketFormat.PacketSize);
        if (packet.isEmpty()) return;
        if (const auto header = ParseDPacket(packet)) HandlePacket(*header, packet);
    }
}

void TDConf::HandlePacket(const TDPacketHeader& header, QByteArrayView packet) {
    for (TDLink* link : writers)
        if (header.Request == link->id || header.Request == AllDLinks) link->State = dlConfiguring;
    for (TDLinkRead* link : readers)
        if (header.LinkId == link->id) Deliver(*link, header.Kind, packet);
}

void TDConf::Deliver(TDLinkRead& link, TDPacketKind kind, QByteArrayView packet) {
    link.timer.Start();
    if (kind == dkDescription) {
        const QByteArrayView body = packet.sliced(DLinkHeaderSize);
        if (const auto page = ParseDPage(body)) link.State = link.CheckConfig(*page, CalcCRC32(body));
        if (link.State == dlRequesting) RequestConfig(link.id);
    } else if (kind == dkData) {
        if (CarriesValues(link.State) && link.Enabled() && !link.ReadValues(packet)) {
            link.ClearOffsets();
            link.State = dlRequesting;
        }
        if (!CarriesValues(link.State)) RequestConfig(link.id);
    }
}

void TDConf::RequestConfig(quint32 id) {
    request = request == 0 || request == id ? id : AllDLinks;
}

void TDConf::CheckTimeouts() {
    if (timeoutTimer.Elapsed() < SendPeriod) return;
    timeoutTimer.Start();
    for (TDLinkRead* link : readers) {
        if (link->timer.Elapsed() < ReaderTimeout()) continue;
        RequestConfig(link->id);
        link->ClearOffsets();  // the writer may come back with other tags
        link->State = dlNoLink;
        link->timer.Start();
    }
}

// ── Sending ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TDConf::SendNext() {
    TDLinkWrite* next = nullptr;
    qint64 longest = qint64(SendPeriod) - 1;
    for (TDLinkWrite* link : writers)
        if (const qint64 waited = link->timer.Elapsed(); link->IsFirstPart() && waited > longest) {
            next = link;
            longest = waited;
        }
    if (next)
        SendFor(*next);
    else if (idleTimer.Elapsed() >= SendPeriod)
        SendPacket(0, dkEmpty, {});
}

void TDConf::SendFor(TDLinkWrite& link) {
    link.timer.Start();
    if (CarriesValues(link.State)) {
        if (link.Enabled()) SendPacket(link.id, dkData, link.WriteValues(PacketFormat));
        return;
    }
    QByteArray page;
    try {
        page = link.SendConfig(PacketFormat);
        link.fault = nullptr;
    } catch (const ERangeError&) {
        link.fault = std::current_exception();
        return;
    }
    SendPacket(link.id, dkDescription, page);
}

void TDConf::SendPacket(quint32 id, TDPacketKind kind, QByteArrayView body) {
    idleTimer.Start();
    Port->Write(BuildDPacket({id, std::exchange(request, 0), kind}, body));
}
