#include "base/socket.h"

#include <arpa/inet.h>
#include <cerrno>
#include <cstring>
#include <future>
#include <netdb.h>
#include <netinet/tcp.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

#include "base/format.h"
#include "base/text.h"

namespace {

[[noreturn]] void Fail(const char16_t* action, int code = errno) {
    throw ESocket(QString::fromUtf16(action), code);
}

int Checked(int result, const char16_t* action) {
    if (result < 0) Fail(action);
    return result;
}

void Enable(const TSocket& socket, int level, int option) {
    const int on = 1;
    Checked(setsockopt(socket.Fd(), level, option, &on, sizeof on), u"setsockopt");
}

void Bind(const TSocket& socket, TNetAddress at) {
    const sockaddr_in raw = at.Raw();
    if (bind(socket.Fd(), reinterpret_cast<const sockaddr*>(&raw), sizeof raw) < 0)
        throw ESocket(Format(u"bind to port %d", at.Port), errno);
}

}  // namespace

ESocket::ESocket(const QString& action, int code)
    : EError(Format(u"%s: %s", action, QString::fromLocal8Bit(std::strerror(code)))), Code(code) {}

void TSocket::Close() {
    if (fd >= 0) ::close(std::exchange(fd, -1));
}

std::optional<TNetAddress> TNetAddress::Parse(const QString& ip, int port) {
    in_addr raw;
    if (inet_pton(AF_INET, ip.toLatin1().constData(), &raw) != 1) return {};
    return TNetAddress{ntohl(raw.s_addr), quint16(port)};
}

sockaddr_in TNetAddress::Raw() const {
    sockaddr_in raw{};
    raw.sin_family = AF_INET;
    raw.sin_addr.s_addr = htonl(Ip);
    raw.sin_port = htons(Port);
    return raw;
}

QString TNetAddress::IpText() const {
    return Format(u"%d.%d.%d.%d", Ip >> 24, Ip >> 16 & 255, Ip >> 8 & 255, Ip & 255);
}

TSocket ListenTcp(TNetAddress at) {
    TSocket socket(Checked(::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0), u"socket"));
    Enable(socket, SOL_SOCKET, SO_REUSEADDR);  // a restarted server takes its port back at once
    Bind(socket, at);
    Checked(listen(socket.Fd(), SOMAXCONN), u"listen");
    return socket;
}

std::optional<std::pair<TSocket, TNetAddress>> AcceptTcp(const TSocket& listener) {
    sockaddr_in from{};
    socklen_t size = sizeof from;
    TSocket socket(accept4(listener.Fd(), reinterpret_cast<sockaddr*>(&from), &size, SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (!socket) return {};
    Enable(socket, IPPROTO_TCP, TCP_NODELAY);
    return {{std::move(socket), TNetAddress{ntohl(from.sin_addr.s_addr), ntohs(from.sin_port)}}};
}

TSocket OpenUdp(TNetAddress at, bool shared) {
    TSocket socket(Checked(::socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0), u"socket"));
    Enable(socket, SOL_SOCKET, SO_BROADCAST);
    if (shared) Enable(socket, SOL_SOCKET, SO_REUSEADDR);
    Bind(socket, at);
    return socket;
}

TNetAddress LocalAddress(const TSocket& socket) {
    sockaddr_in at{};
    socklen_t size = sizeof at;
    Checked(getsockname(socket.Fd(), reinterpret_cast<sockaddr*>(&at), &size), u"getsockname");
    return {ntohl(at.sin_addr.s_addr), ntohs(at.sin_port)};
}

quint16 LocalPort(const TSocket& socket) {
    return LocalAddress(socket).Port;
}

TWaker::TWaker() : event(Checked(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC), u"eventfd")) {}
void TWaker::Wake() {
    eventfd_write(event.Fd(), 1);
}
void TWaker::Clear() {
    eventfd_t count;
    eventfd_read(event.Fd(), &count);
}

void WaitSockets(std::span<pollfd> sockets, TMoment until) {
    using namespace std::chrono;
    for (pollfd& p : sockets) p.revents = 0;
    for (;;) {
        const auto wait = std::max(nanoseconds(0), duration_cast<nanoseconds>(until - Moment()));
        const timespec left{time_t(wait.count() / 1'000'000'000), long(wait.count() % 1'000'000'000)};
        if (ppoll(sockets.data(), sockets.size(), until == Never ? nullptr : &left, nullptr) >= 0) return;
        if (errno != EINTR) Fail(u"poll");
    }
}

TSocket BeginConnectTcp(TNetAddress to, quint32 ownIp) {
    TSocket socket(Checked(::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0), u"socket"));
    Enable(socket, IPPROTO_TCP, TCP_NODELAY);
    if (ownIp != INADDR_ANY) Bind(socket, {ownIp});
    const sockaddr_in raw = to.Raw();
    if (connect(socket.Fd(), reinterpret_cast<const sockaddr*>(&raw), sizeof raw) < 0 && errno != EINPROGRESS)
        Fail(u"connect");
    return socket;
}

bool ConnectFinished(const TSocket& socket) {
    pollfd ready{socket.Fd(), POLLOUT, 0};
    if (poll(&ready, 1, 0) <= 0) return false;
    int error = 0;
    socklen_t size = sizeof error;
    Checked(getsockopt(socket.Fd(), SOL_SOCKET, SO_ERROR, &error, &size), u"getsockopt");
    if (error) Fail(u"connect", error);
    return true;
}

TSocket ConnectTcp(TNetAddress to, TMoment until, TWaker& waker) {
    TSocket socket = BeginConnectTcp(to);
    pollfd wait[] = {{socket.Fd(), POLLOUT, 0}, {waker.Fd(), POLLIN, 0}};
    WaitSockets(wait, until);
    if (wait[1].revents) return {};
    if (!ConnectFinished(socket)) Fail(u"connect", ETIMEDOUT);
    return socket;
}

std::future<std::optional<quint32>> ResolveHostLater(const QString& host) {
    std::promise<std::optional<quint32>> promise;
    auto answer = promise.get_future();
    std::thread([name = host.toLocal8Bit(), promise = std::move(promise)]() mutable {
        addrinfo hints{}, *found = nullptr;
        hints.ai_family = AF_INET;
        std::optional<quint32> ip;
        if (getaddrinfo(name.constData(), nullptr, &hints, &found) == 0) {
            sockaddr_in raw;
            std::memcpy(&raw, found->ai_addr, sizeof raw);
            ip = ntohl(raw.sin_addr.s_addr);
            freeaddrinfo(found);
        }
        promise.set_value(ip);
    }).detach();
    return answer;
}
