#include "ports/tcp_port.h"

#include <netinet/tcp.h>
#include <sys/socket.h>

#include "base/format.h"

namespace {

constexpr quint32 dialLimit = 2000;  // the system's own is minutes, and its retries grow ever rarer
constexpr int gatewayPort = 10000;   // takes the commands; the serial lines follow it
constexpr quint32 gatewayPause = 5, gatewayLimit = 100;

// The system would wait a quarter of an hour for a peer that has vanished, and for ever when nothing is sent. A line
// that came back meanwhile would deliver all the old orders at once.
void EndWithVanishedPeer(const TSocket& socket) {
    const auto set = [&](int level, int option, int value) {
        setsockopt(socket.Fd(), level, option, &value, sizeof value);
    };
    set(IPPROTO_TCP, TCP_USER_TIMEOUT, 5000);  // ms for what has been sent
    set(IPPROTO_TCP, TCP_KEEPIDLE, 30);        // seconds of silence before the peer is asked
    set(IPPROTO_TCP, TCP_KEEPINTVL, 10);
    set(SOL_SOCKET, SO_KEEPALIVE, 1);
}

// Both close a socket whose peer has gone.
QByteArray ReceiveFromStream(TSocket& socket, int max, int flags = 0) {
    if (max <= 0) return {};
    QByteArray bytes(max, Qt::Uninitialized);
    const ssize_t count = recv(socket.Fd(), bytes.data(), size_t(max), flags);
    if (count == 0 || (count < 0 && errno != EAGAIN && errno != EINTR)) socket.Close();
    bytes.truncate(std::max<ssize_t>(count, 0));
    return bytes;
}

int SendToStream(TSocket& socket, QByteArrayView bytes) {
    const ssize_t count = send(socket.Fd(), bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL);
    if (count < 0 && errno != EAGAIN && errno != EINTR) socket.Close();
    return int(std::max<ssize_t>(count, 0));
}

}  // namespace

// ── Client

void TTCPClientPort::Begin(quint32 partnerIp, quint32 ownIp) {
    if (partnerIp == INADDR_ANY) return Fail();
    partner = partnerIp, own = ownIp;
    Dial(FirstPortNumber());
}

void TTCPClientPort::Dial(int portNumber) {
    if (portNumber > 0xFFFF) return Fail();
    stream = BeginConnectTcp({partner, quint16(portNumber)}, own);
    dialling.Start();
}

void TTCPClientPort::Continue() {
    if (Connected != psConnecting) return;
    if (dialling.Running()) {
        if (!ConnectFinished(stream)) {
            if (dialling.Elapsed() >= dialLimit) Fail();
            return;
        }
        EndWithVanishedPeer(stream);
        dialling.Reset();
    }
    LineIsUp();
}

void TTCPClientPort::Close() {
    stream.Close();
    TTCPPort::Close();
}

int TTCPClientPort::Write(QByteArrayView bytes) {
    if (Connected != psConnected) return 0;
    const int taken = SendToStream(stream, bytes);
    if (!stream) Close();
    return taken;
}

QByteArray TTCPClientPort::Read(int max) {
    if (Connected != psConnected) return {};
    const QByteArray bytes = ReceiveFromStream(stream, max);
    if (!stream) Close();
    return bytes;
}

// ── Gateway

int TTCP7188Port::FirstPortNumber() const {
    return gatewayPort;
}

// A bus asks for its speed only once. When ConPause has held that back, the port connects anew by itself after the
// pause.
void TTCP7188Port::PresServe() {
    if (speedOwed) Open();
    TTCPClientPort::PresServe();
}

void TTCP7188Port::Open() {
    TTCPClientPort::Open();
    speedOwed = Connected == psConnected && Speed != toldSpeed;
}

void TTCP7188Port::Close() {
    stage = gsCalling;
    speedOwed = false;
    TTCPClientPort::Close();
}

void TTCP7188Port::LineIsUp() {
    switch (stage) {
        case gsCalling: toldSpeed = Speed; return Ask(gsSpeedSent, ::Format(u"06%d%d\r", COMPort, Speed));
        case gsSpeedSent:
            if (Agreed()) Ask(gsFormatSent, ::Format(u"07%d%s\r", COMPort, Format));
            return;
        case gsFormatSent:
            if (!Agreed()) return;
            stage = gsData;
            stream.Close();
            return Dial(gatewayPort + COMPort);
        case gsData: Connected = psConnected;
    }
}

void TTCP7188Port::Ask(TStage next, const QString& command) {
    stage = next;
    answer.clear();
    asked.Start();
    const QByteArray bytes = To1251(command);
    if (SendToStream(stream, bytes) != bytes.size()) Fail();
}

// The pause lets the whole answer come, so that its end does not pass as the next one. A refusal fails the port.
bool TTCP7188Port::Agreed() {
    constexpr int longestAnswer = 1024;
    if (asked.Elapsed() < gatewayPause) return false;
    answer += ReceiveFromStream(stream, longestAnswer);
    if (answer.startsWith("OK")) return true;
    if (answer.size() >= 2 || !stream || asked.Elapsed() >= gatewayLimit) Fail();
    return false;
}

// ── Server

// A server without peers shows "connecting" for as long as it likes, and must still take new settings.
void TTCPServerPort::Open() {
    if (listener && Connected == psConnecting && SettingsChanged()) Close();
    TTCPPort::Open();
}

void TTCPServerPort::Begin(quint32 listenIp, quint32) {
    listener = ListenTcp({listenIp, COMPort});
}

void TTCPServerPort::Continue() {
    for (TPeer& peer : peers) ReceiveFromStream(peer.Socket, 1, MSG_PEEK);
    AcceptPeers();
    ForgetClosedPeers();
}

// A device that comes again and again without closing would take every descriptor of the program, or lock itself out.
// So when there is no room for one more, the peer that has been silent longest goes.
void TTCPServerPort::AcceptPeers() {
    constexpr size_t mostPeers = 64;
    ForgetClosedPeers();
    for (int i = 0; listener && i < MaxReadsInCycle; ++i) {
        auto accepted = AcceptTcp(listener);
        if (!accepted) return;
        if (peers.size() >= mostPeers)
            peers.erase(std::ranges::max_element(peers, {}, [](const TPeer& peer) { return peer.Heard.Elapsed(); }));
        EndWithVanishedPeer(accepted->first);
        peers.push_back({std::move(accepted->first), {}});
        peers.back().Heard.Start();
    }
}

void TTCPServerPort::ForgetClosedPeers() {
    std::erase_if(peers, [](const TPeer& peer) { return !peer.Socket; });
    if (listener) Connected = peers.empty() ? psConnecting : psConnected;
}

void TTCPServerPort::Close() {
    peers.clear();
    listener.Close();
    TTCPPort::Close();
}

// A peer that takes nothing, or less than another, would have a hole in its stream and is dropped.
int TTCPServerPort::Write(QByteArrayView bytes) {
    if (bytes.isEmpty()) return 0;
    AcceptPeers();
    std::vector<int> taken;
    for (TPeer& peer : peers) taken.push_back(SendToStream(peer.Socket, bytes));
    const int most = taken.empty() ? 0 : std::ranges::max(taken);
    for (size_t i = 0; i < peers.size(); ++i)
        if (taken[i] == 0 || taken[i] < most) peers[i].Socket.Close();
    ForgetClosedPeers();
    return most;
}

QByteArray TTCPServerPort::Read(int max) {
    AcceptPeers();
    QByteArray bytes;
    for (size_t i = 0; i < peers.size() && bytes.isEmpty(); ++i) {
        bytes = ReceiveFromStream(peers[i].Socket, max);
        if (!bytes.isEmpty()) peers[i].Heard.Start();
    }
    ForgetClosedPeers();
    return bytes;
}
