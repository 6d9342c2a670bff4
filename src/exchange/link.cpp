#include "exchange/link.h"

#include <cerrno>
#include <sys/socket.h>
#include <sys/uio.h>

#include "base/text.h"

TNetLink::TNetLink(TSocket socket, const QString& peerIp) : PeerIp(peerIp), socket(std::move(socket)) {}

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

void TNetLink::Work(const std::function<void(const TNetFrame&)>& onFrame) {
    while (Sending()) {
        iovec rest[] = {{unsent.data() + sent, size_t(unsent.size() - sent)}};
        const qsizetype n = Write(rest);
        if (n == 0) break;
        sent += n;
    }
    const std::span<char> room = reader.Room();
    const ssize_t n = recv(socket.Fd(), room.data(), room.size(), 0);
    if (n < 0 && (errno == EAGAIN || errno == EINTR)) return;
    if (n <= 0) throw ESocket(u"recv"_s, n == 0 ? ECONNRESET : errno);
    reader.Received(size_t(n));
    TNetFrame frame;
    bool whole = false;
    for (; reader.Next(frame); whole = true) onFrame(frame);
    lastReceive = Moment();  // a frame may take long to handle: the peer was not silent meanwhile
    if (whole) lastFrame = lastReceive;
}
