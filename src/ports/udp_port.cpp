#include "ports/udp_port.h"

#include <ifaddrs.h>
#include <map>
#include <set>
#include <sys/socket.h>

#include "base/log.h"
#include "engine/project.h"

namespace {

const QString automaticAddress = u"<Автомат>"_s;

// Tells the private networks apart; of two with as many addresses the lower key wins.
std::optional<int> PrivateNetworkKey(quint32 ip) {
    const int first = int(ip >> 24), second = ip >> 16 & 255;
    if (first == 10) return -1;
    if (first == 172 && second >= 16 && second <= 31) return -second;
    if (first == 192 && second == 168) return int(ip >> 8 & 255);
    return {};
}

quint32 ClassfulBroadcast(quint32 ip) {
    const quint32 first = ip >> 24;
    return ip | (first < 127 ? 0xFFFFFF : first < 192 ? 0xFFFF : 0xFF);
}

std::vector<quint32> LocalIps() {
    std::vector<quint32> ips;
    ifaddrs* list = nullptr;
    if (getifaddrs(&list) < 0) return ips;
    for (const ifaddrs* at = list; at; at = at->ifa_next)
        if (at->ifa_addr && at->ifa_addr->sa_family == AF_INET)
            ips.push_back(ntohl(reinterpret_cast<const sockaddr_in*>(at->ifa_addr)->sin_addr.s_addr));
    freeifaddrs(list);
    return ips;
}

// The address from which the system would send to the partner.
TNetAddress OwnAddressTowards(TNetAddress partner, quint32 ownIp) {
    const TSocket probe = OpenUdp({ownIp});
    const sockaddr_in raw = partner.Raw();
    if (connect(probe.Fd(), reinterpret_cast<const sockaddr*>(&raw), sizeof raw) < 0)
        throw ESocket(u"connect"_s, errno);
    return {LocalAddress(probe).Ip, partner.Port};
}

std::optional<QByteArray> ReceiveForeignDatagram(const TSocket& socket, quint32 ownIp, int max) {
    QByteArray bytes(max, Qt::Uninitialized);
    for (int i = 0; socket && i < MaxReadsInCycle; ++i) {
        sockaddr_in from{};
        socklen_t size = sizeof from;
        const ssize_t count =
            recvfrom(socket.Fd(), bytes.data(), size_t(max), 0, reinterpret_cast<sockaddr*>(&from), &size);
        if (count < 0) break;
        if (ntohl(from.sin_addr.s_addr) == ownIp) continue;
        bytes.truncate(count);
        return bytes;
    }
    return {};
}

}  // namespace

QString FindAutoAddress(const std::vector<quint32>& localIps, bool useLargest) {
    std::map<int, std::set<quint32>> networks;
    for (const quint32 ip : localIps)
        if (const auto key = PrivateNetworkKey(ip)) networks[*key].insert(ip);
    if (networks.empty()) return {};
    const auto& ips = std::ranges::max_element(networks, {}, [](const auto& n) { return n.second.size(); })->second;
    const quint32 ip = useLargest ? *ips.rbegin() : *ips.begin();
    return TNetAddress{ClassfulBroadcast(ip)}.IpText() + u' ' + TNetAddress{ip}.IpText();
}

TUDPPort::TUDPPort() {
    IPAddr = automaticAddress;
}

QString TUDPPort::AddressPair() {
    const bool told = std::exchange(onlyLoopback, false);
    if (!IPAddr.isEmpty() && IPAddr != automaticAddress) return IPAddr;
    const bool useLargest =
        (Project() && Project()->IsUnderscoreFile()) || (Device() && Device()->Name().startsWith(u'_'));
    if (const QString found = FindAutoAddress(LocalIps(), useLargest); !found.isEmpty()) return found;
    if (!told) ShowEngineMessage(u"Автоматический адрес не найден, настройте IP-сеть для внешней имитации вручную"_s);
    onlyLoopback = true;
    sinceLook.Start();
    return u"127.0.0.1"_s;
}

// After a power cut the machine may be up before its network is.
bool TUDPPort::NetworkHasCome() {
    if (!onlyLoopback || sinceLook.Elapsed() < ConPause) return false;
    sinceLook.Start();
    return !FindAutoAddress(LocalIps(), false).isEmpty();
}

void TUDPPort::Begin(quint32 partnerIp, quint32 ownIp) {
    partner = {partnerIp, COMPort};
    try {
        own = OwnAddressTowards(partner, ownIp);
        direct = OpenUdp(own, true);
        Connected = psConnected;
        if ((partnerIp & 255) == 255) broadcasts = OpenUdp(partner, true);
    } catch (const ESocket&) {
        // The broadcast address of another network cannot be bound, but may still be written to.
        if (!direct) Close();
    }
}

// ConPause is for attempts that have failed. A transport channel closes its port after a silence, and two ends that
// then paused would listen in turn and never hear each other.
void TUDPPort::Close() {
    if (direct) MayOpenAtOnce();
    direct.Close();
    broadcasts.Close();
    TTCPPort::Close();
}

int TUDPPort::Write(QByteArrayView bytes) {
    if (NetworkHasCome()) Close();
    if (!direct) return 0;
    const sockaddr_in to = partner.Raw();
    const ssize_t count =
        sendto(direct.Fd(), bytes.data(), size_t(bytes.size()), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
    return int(std::max<ssize_t>(count, 0));
}

QByteArray TUDPPort::Read(int max) {
    if (max <= 0) return {};
    for (const TSocket* socket : {&direct, &broadcasts})
        if (const auto bytes = ReceiveForeignDatagram(*socket, own.Ip, max)) return *bytes;
    return {};
}
