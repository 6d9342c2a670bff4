// One end of a connection between the master server and a workstation; both ends are this class. It never waits: its
// owner polls the socket with all else that it waits for, then lets the link read and write what is possible.
#pragma once

#include <functional>

#include "base/socket.h"
#include "exchange/frame.h"

class TNetLink {
public:
    TNetLink(TSocket socket, const QString& peerIp);

    // The payload goes out at once as far as the peer takes it; the rest is kept for Work.
    void Send(qint32 command, TDateTime time, QByteArrayView payload = {});

    // Hands out every frame that has arrived whole and sends what is left over. Throws ENetFrame on damage and ESocket
    // when the connection is gone; the link is of no further use then.
    void Work(const std::function<void(const TNetFrame&)>& onFrame);

    pollfd Poll() const { return {socket.Fd(), short(Sending() ? POLLIN | POLLOUT : POLLIN), 0}; }
    bool Sending() const { return sent < unsent.size(); }

    // When the peer has to be given up unless something happens before: it was silent, never ends what it says, or
    // takes nothing.
    TMoment SilenceEnds() const {
        return std::min(lastReceive + SilenceLimit, lastFrame + std::max(SilenceLimit, FrameLimit));
    }
    TMoment SendingEnds() const { return Sending() ? lastProgress + SendLimit : Never; }

    const QString PeerIp;
    TMsec SilenceLimit{10'000}, SendLimit{3'000};
    static constexpr TMsec FrameLimit{30'000};  // a wrong length would swallow everything that follows

private:
    qsizetype Write(std::span<iovec> parts);

    TSocket socket;
    TNetFrameReader reader;
    QByteArray unsent;
    qsizetype sent = 0;
    TMoment lastReceive = Moment(), lastProgress = lastReceive, lastFrame = lastReceive;
};
