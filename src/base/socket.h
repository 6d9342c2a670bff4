// The few socket operations that the exchange and the ports need. None of them waits by itself: whoever owns sockets
// waits for all of them at once, until the moment when something is due.
#pragma once

#include <chrono>
#include <future>
#include <netinet/in.h>
#include <optional>
#include <poll.h>
#include <span>

#include <QString>

#include "base/errors.h"

using TMoment = std::chrono::steady_clock::time_point;
using TMsec = std::chrono::milliseconds;
inline TMoment Moment() {
    return std::chrono::steady_clock::now();
}
inline constexpr TMoment Never = TMoment::max();

// Code is the error number of the system, so that a caller can tell an unreachable network from a broken socket.
class ESocket : public EError {
public:
    explicit ESocket(const QString& action, int code);
    const int Code;
};

class TSocket {
public:
    TSocket() = default;
    explicit TSocket(int fd) : fd(fd) {}
    TSocket(TSocket&& other) noexcept : fd(std::exchange(other.fd, -1)) {}
    TSocket& operator=(TSocket&& other) noexcept {
        std::swap(fd, other.fd);
        return *this;
    }
    ~TSocket() { Close(); }

    int Fd() const { return fd; }
    explicit operator bool() const { return fd >= 0; }
    void Close();

private:
    int fd = -1;
};

// Address and port of a machine in the plant's network.
struct TNetAddress {
    quint32 Ip = INADDR_ANY;
    quint16 Port = 0;

    static std::optional<TNetAddress> Parse(const QString& ip, int port);
    sockaddr_in Raw() const;
    QString IpText() const;
};
constexpr quint32 LoopbackIp = INADDR_LOOPBACK;

TSocket ListenTcp(TNetAddress at);
std::optional<std::pair<TSocket, TNetAddress>> AcceptTcp(const TSocket& listener);  // none when nobody waits
TSocket OpenUdp(TNetAddress at, bool shared = false);  // may broadcast; shared: others may bind the same address
TNetAddress LocalAddress(const TSocket& socket);
quint16 LocalPort(const TSocket& socket);

// A connection in two steps, neither of which waits. Both throw ESocket when the machine refuses.
TSocket BeginConnectTcp(TNetAddress to, quint32 ownIp = INADDR_ANY);
bool ConnectFinished(const TSocket& socket);

// Ends a wait from another thread.
class TWaker {
public:
    TWaker();
    void Wake();
    void Clear();
    int Fd() const { return event.Fd(); }

private:
    TSocket event;
};

// Waits until one of the sockets is ready or the moment has come.
void WaitSockets(std::span<pollfd> sockets, TMoment until);

// Throws ESocket when the connection is refused or times out; returns an empty socket when the waker ended the wait.
TSocket ConnectTcp(TNetAddress to, TMoment until, TWaker& waker);

// The address behind a host name. A name service that is away may take half a minute to say so.
std::future<std::optional<quint32>> ResolveHostLater(const QString& host);  // may be dropped without waiting
