#include "exchange/link.h"

#include <cerrno>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <sys/uio.h>

#include "base/text.h"

// Left to itself the system queues megabytes for a slow line, and the values in them grow old unnoticed.
TNetLink::TNetLink(TSocket connected, const QString& peerIp) : PeerIp(peerIp), socket(std::move(connected)) {
    const int queued = 128 << 10;
    setsockopt(socket.Fd(), IPPROTO_TCP, TCP_NOTSENT_LOWAT, &queued, sizeof queued);
}

qsizetype TNetLink::Write(std::span<iovec> parts) {
    msghdr message{};
    message.msg_iov = parts.data();
    message.msg_iovlen = parts.size();
    const ssize_t n = sendmsg(socket.Fd(), &message, MSG_NOSIGNAL);
    if (n < 0 && errno != EAGAIN && errno != EINTR) throw ESocket(u"send"_s, errno);
    if (n > 0) lastProgress = Moment();
    return std::max<ssize_t>(n, 0);
}

void TNetLink::Send(qint32 command, TDateTime time, QByteArrayView payload) {
    auto header = FrameHeader(command, payload.size(), time);
    qsizetype taken = 0;
    if (!Sending()) {
        lastProgress = Moment();
        iovec parts[] = {{header.data(), header.size()}, {const_cast<char*>(payload.data()), size_t(payload.size())}};
        taken = Write(parts);
        unsent.resize(0);
        sent = 0;
    }
    if (unsent.size() - sent > MaxPayload) throw ESocket(u"send"_s, ENOBUFS);
    if (taken < FrameHeaderSize) unsent.append(header.data() + taken, FrameHeaderSize - taken);
    const qsizetype rest = std::max<qsizetype>(taken - FrameHeaderSize, 0);
    unsent.append(payload.sliced(rest));
}

void TNetLink::SendRest() {
    while (Sending()) {
        iovec rest[] = {{unsent.data() + sent, size_t(unsent.size() - sent)}};
        const qsizetype n = Write(rest);
        if (n == 0) break;
        sent += n;
    }
}

bool TNetLink::Receive() {
    const std::span<char> room = reader.Room();
    const ssize_t n = recv(socket.Fd(), room.data(), room.size(), 0);
    if (n < 0 && (errno == EAGAIN || errno == EINTR)) return false;
    if (n <= 0) throw ESocket(u"recv"_s, n == 0 ? ECONNRESET : errno);
    reader.Received(size_t(n));
    lastReceive = Moment();
    return true;
}

// The time is taken after a frame: it may take long to handle, and the peer was not silent meanwhile.
void TNetLink::Work(const TFrameHandler& onFrame) {
    SendRest();
    if (!Receive()) return;
    for (TNetFrame frame; reader.Next(frame); lastFrame = lastReceive = Moment()) onFrame(frame);
}

void TNetLink::WorkOne(const TFrameHandler& onFrame) {
    const auto next = [this] {
        TNetFrame frame;
        waiting = reader.Next(frame) ? std::optional(frame) : std::nullopt;
    };
    SendRest();
    if (!waiting && Receive()) next();
    if (!FrameDue()) return;
    onFrame(*waiting);
    lastFrame = lastReceive = Moment();
    next();
}

bool TNetLink::Ended() const {
    pollfd state{socket.Fd(), POLLRDHUP, 0};
    return poll(&state, 1, 0) > 0;
}

void TNetLink::Reset() {
    const linger atOnce{1, 0};
    setsockopt(socket.Fd(), SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
    socket.Close();
}
