// Two ports that name each other join two blocks of one program through memory: each reads what the other has written.
#pragma once

#include <climits>
#include <deque>

#include "ports/port.h"
#include "ports/ring_buffer.h"

// The other end of a null modem when a scenario or a test plays the peer. Closing the port loses nothing here.
struct TFarEnd {
    std::deque<QByteArray> Incoming;  // a read gives at most one of these, so each may stand for a datagram
    std::vector<QByteArray> Sent;     // one for each write
    int Takes = INT_MAX;              // bytes of one write
};

class TCrossPort final : public TFBType<TCrossPort, TFBPort> {
public:
    quint16 BufSize = 1024;
    TCrossPort* Partner = nullptr;
    std::optional<TFarEnd> FarEnd;  // stands in for the partner

    static TTypeDesc Describe();
    void Start() override;
    void Open() override;
    void Close() override;
    int Write(QByteArrayView bytes) override;
    QByteArray Read(int max) override;

private:
    TRingBuffer written;
};
