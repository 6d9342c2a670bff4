// A port whose other end is in the project that simulates the plant. Its traffic travels as two text fields, which the
// controller's companion copies again and again; so a frame has a number, and the next goes when it is acknowledged.
#pragma once

#include "ports/port.h"

class TImitPort final : public TFBType<TImitPort, TFBPort> {
public:
    enum TMode : quint8 {
        imFast,      // a message replaces the one before
        imReliable,  // a message waits for the one before
        imStream,
    };

    TMode Mode = imStream;
    QString Send, Recv;  // a frame: its number, the last number received, data
    quint16 PortType = 20;

    TImitPort() { Imited = true; }
    static TTypeDesc Describe();
    void Serve() override;
    void Open() override;
    void Close() override;
    int Write(QByteArrayView bytes) override;
    QByteArray Read(int max) override;

private:
    void Process();
    void SendNext();
    void PublishFrame();

    QByteArray pending, sending, received;
    quint8 sendSeq = 0, lastRecvSeq = 0;
    bool awaitAck = false, dataAvail = false, morePending = false;
};
