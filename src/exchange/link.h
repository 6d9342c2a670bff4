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

    // Sends what is left over and hands out every frame that has arrived whole. Throws ENetFrame on damage and ESocket
    // when the connection is gone; the link is of no further use then.
    using TFrameHandler = std::function<void(const TNetFrame&)>;
    void Work(const TFrameHandler& onFrame);
    // The same for the end that answers: one frame at most, and none while something is unsent. Nothing more is read
    // meanwhile, so a peer that asks faster than it listens is held back by its own connection.
    void WorkOne(const TFrameHandler& onFrame);
    bool FrameDue() const { return waiting && !Sending(); }  // WorkOne has a frame without waiting for the socket

    pollfd Poll() const { return {socket.Fd(), short((waiting ? 0 : POLLIN) | (Sending() ? POLLOUT : 0)), 0}; }
    bool Sending() const { return sent < unsent.size(); }
    bool Ended() const;  // the peer has closed or reset the connection, though its frames may still be read
    void Reset();        // ends the connection at once; the system drops the bytes that it has not delivered

    // The moments at which the peer is given up: it has sent nothing or no whole frame; it has taken none of our bytes.
    TMoment SilenceEnds() const {
        if (waiting) return Never;
        return std::min(lastReceive + SilenceLimit, lastFrame + std::max(SilenceLimit, FrameLimit));
    }
    TMoment LastHeard() const { return lastReceive; }
    TMoment SendingEnds() const { return Sending() ? lastProgress + SendLimit : Never; }

    const QString PeerIp;
    TMsec SilenceLimit{10'000}, SendLimit{3'000};
    void SetLargestPayload(qint32 size) { reader.LargestPayload = size; }  // that the peer may send
    static constexpr TMsec FrameLimit{30'000};  // a wrong length would swallow everything that follows

private:
    qsizetype Write(std::span<iovec> parts);
    void SendRest();
    bool Receive();  // false when nothing has come

    TSocket socket;
    TNetFrameReader reader;
    std::optional<TNetFrame> waiting;  // read, but not handed out yet
    QByteArray unsent;
    qsizetype sent = 0;
    TMoment lastReceive = Moment(), lastProgress = lastReceive, lastFrame = lastReceive;
};
