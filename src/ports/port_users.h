// Blocks that try a line: an echo for its far end, the test that talks to such an echo, and a watch for any traffic.
#pragma once

#include <deque>

#include "ports/port.h"

class TFBEcho final : public TFBType<TFBEcho, TFB> {
public:
    quint16 BufSize = 4096, NoErrCount = 0;
    TBool OnePacketOnScan;
    TFBPort* Port = nullptr;

    static TTypeDesc Describe();
    void Serve() override;

private:
    int packetSize = 0;  // BufSize at the first cycle
};

// Sends packets of a random length, each filled with one random byte, and counts those that come back whole.
class TFBEchoTest final : public TFBType<TFBEchoTest, TFB> {
public:
    quint32 Count = 0, Count30sec = 0, Loops = 0, Loops30sec = 0, Errors = 0, Errors30sec = 0, ErrorsAll = 0;
    quint16 UsePkt = 1, BufSize = 80;
    TFBPort* Port = nullptr;

    static TTypeDesc Describe();
    void Start() override;
    void Serve() override;

private:
    struct TEchoPacket {
        int Remaining;
        char Fill;
    };

    void Exchange();
    void SendPackets();
    void ReceivePackets();
    bool Judge(char byte);
    void LoseSync();
    void Report();

    std::deque<TEchoPacket> outstanding;
    int packetSize = 1;
    bool inSync = false;
    TTickTimer window, progress;
};

// Reads the port and drops the data, so the port must have no other reader.
class TFBPortMonitor final : public TFBType<TFBPortMonitor, TFB> {
public:
    qint32 Interval = 500;
    quint16 MinIOCount = 1;
    TBool IOPresent = true;
    TFBPort* Port = nullptr;
    TIn<TBool> Cond;

    static TTypeDesc Describe();
    void Start() override { Ok = false; }
    void Serve() override;

private:
    void BeginInterval(bool present);

    TTickTimer activity;
    qint64 byteCount = 0;
};
