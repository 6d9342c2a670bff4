#include "exchange/discovery.h"

#include <algorithm>
#include <cerrno>
#include <ifaddrs.h>
#include <net/if.h>
#include <sys/socket.h>
#include <unistd.h>

#include "base/bytes.h"
#include "base/format.h"
#include "base/log.h"
#include "base/text.h"

namespace {

constexpr quint8 searchCommand = 1;
constexpr int recordSize = 55, maxHost = 15, maxProject = 32;
constexpr int maxRequests = 64;  // answered at once

void PutFixed(TByteWriter& w, const QString& text, int limit) {
    const QByteArray bytes = To1251(text).left(limit);
    w.U8(quint8(bytes.size()));
    w.Bytes(bytes.leftJustified(limit, '\0'));
}

QString GetFixed(TByteReader& r, int limit) {
    const int length = r.U8();
    const QByteArrayView place = r.Take(limit);
    if (length > limit) throw ERangeError(u"Строка длиннее своего места"_s);
    return From1251(place.first(length));
}

// One datagram; empty when none waits.
QByteArray Receive(const TSocket& socket, TNetAddress& from) {
    char buffer[1024];
    sockaddr_in raw{};
    socklen_t size = sizeof raw;
    const ssize_t n = recvfrom(socket.Fd(), buffer, sizeof buffer, 0, reinterpret_cast<sockaddr*>(&raw), &size);
    if (n <= 0) return {};
    from = {ntohl(raw.sin_addr.s_addr), ntohs(raw.sin_port)};
    return QByteArray(buffer, n);
}

int SendDatagram(const TSocket& socket, TNetAddress to, QByteArrayView bytes) {
    const sockaddr_in raw = to.Raw();
    const ssize_t n =
        sendto(socket.Fd(), bytes.data(), bytes.size(), 0, reinterpret_cast<const sockaddr*>(&raw), sizeof raw);
    return n < 0 ? errno : 0;
}

quint32 IpOf(const sockaddr* address) {
    return ntohl(reinterpret_cast<const sockaddr_in*>(address)->sin_addr.s_addr);
}

// The addresses of this machine, and the broadcast address of each of its networks.
struct TOwnAddresses {
    TOwnAddresses() {
        ifaddrs* list = nullptr;
        if (getifaddrs(&list) < 0) return;
        for (const ifaddrs* at = list; at; at = at->ifa_next) {
            if (!at->ifa_addr || at->ifa_addr->sa_family != AF_INET) continue;
            Machine.push_back(IpOf(at->ifa_addr));
            if (at->ifa_flags & IFF_BROADCAST && at->ifa_broadaddr) Networks.push_back(IpOf(at->ifa_broadaddr));
        }
        freeifaddrs(list);
    }
    std::vector<quint32> Machine, Networks{LoopbackIp};
};

}  // namespace

bool TMasterRecord::SamePlant(const TMasterRecord& other) const {
    return BasePort == other.BasePort && SameText(Project, other.Project);
}

QByteArray PackSearch(const TMasterRecord& record) {
    TByteWriter w;
    w.U8(searchCommand);
    w.U8(record.Sender);  // the flag "waits for an answer": set in requests only
    w.I32(recordSize);
    w.I32(record.BasePort);
    PutFixed(w, record.Host, maxHost);
    w.U8(record.Sender);
    w.U8(record.Reserved);
    PutFixed(w, record.Project, maxProject);
    return w.Release();
}

std::optional<TMasterRecord> UnpackSearch(QByteArrayView datagram) {
    try {
        TByteReader r(datagram);
        const quint8 command = r.U8();
        r.Skip(1);
        if (command != searchCommand || r.I32() != recordSize) return {};
        TMasterRecord record;
        record.BasePort = r.I32();
        record.Host = GetFixed(r, maxHost);
        record.Sender = r.U8();
        record.Reserved = r.U8();
        record.Project = GetFixed(r, maxProject);
        return record;
    } catch (const EError&) {
        return {};
    }
}

// A machine is known in the network by the first part of its name.
QString OwnHostName() {
    char name[256] = {};
    gethostname(name, sizeof name - 1);
    return From1251(To1251(QString::fromLocal8Bit(name).section(u'.', 0, 0).toUpper()).left(maxHost));
}

TCmdClient::TCmdClient(qint32 basePort, const QString& project, const QString& host)
    : Own{basePort, host, 1, 0, From1251(To1251(project).left(maxProject))},
      Target{INADDR_BROADCAST, quint16(basePort + 1)},
      SendTo(SendDatagram) {}

bool TCmdClient::Local() const {
    constexpr quint32 loopbackNet = LoopbackIp >> 24;
    const std::vector<quint32> own = TOwnAddresses().Machine;
    return MasterIp >> 24 == loopbackNet || std::ranges::find(own, MasterIp) != own.end();
}

bool TCmdClient::FindMaster(TMsec timeout, TWaker& waker) {
    Master = {};
    MasterIp = 0;
    try {
        const TMoment until = Moment() + timeout;
        const TSocket socket = OpenUdp({});
        const QByteArray request = PackSearch(Own);
        int error = SendTo(socket, Target, request);
        // The system sends to everybody by the default route, and a plant's own network often has none. A machine
        // without a network still finds the server that runs on itself.
        if ((error == ENETUNREACH || error == EHOSTUNREACH) && Target.Ip == INADDR_BROADCAST)
            for (const quint32 ip : TOwnAddresses().Networks)
                if (SendTo(socket, {ip, Target.Port}, request) == 0) error = 0;
        if (error) throw ESocket(u"sendto"_s, error);

        while (Moment() < until) {
            pollfd wait[] = {{socket.Fd(), POLLIN, 0}, {waker.Fd(), POLLIN, 0}};
            WaitSockets(wait, until);
            if (wait[1].revents) return false;
            TNetAddress from;
            const auto answer = UnpackSearch(Receive(socket, from));
            if (!answer || !answer->SamePlant(Own)) continue;  // the right one may still come
            Master = *answer;
            MasterIp = from.Ip;
            return true;
        }
    } catch (const EError& e) {
        LogMessage(Format(u"TCmdBase.SendCmd (Command = %d): %s"_s, searchCommand, e.Message), llError);
    }
    return false;
}

TSearchAnswer::TSearchAnswer(qint32 basePort, const QString& project, const QString& host)
    : Own{basePort, host, 0, 0, From1251(To1251(project).left(maxProject))},
      socket(OpenUdp({INADDR_ANY, quint16(basePort + 1)})) {}

// A network whose cables form a ring repeats a request without end, and the plant's cycle must go on all the same.
void TSearchAnswer::Work() {
    TNetAddress from;
    QByteArray request;
    for (int n = 0; n < maxRequests && !(request = Receive(socket, from)).isEmpty(); ++n) {
        const auto asked = UnpackSearch(request);
        if (asked && asked->SamePlant(Own)) SendDatagram(socket, from, PackSearch(Own));
    }
}
