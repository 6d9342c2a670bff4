// Datagrams over UDP: each write is one for the partner, each read gives one from anybody but this port's own address.
#pragma once

#include "ports/ip_port.h"

// "broadcast own" in the private network where this machine has most addresses; empty without one. Two programs that
// differ in useLargest take its two ends and so find each other.
QString FindAutoAddress(const std::vector<quint32>& localIps, bool useLargest);

class TUDPPort final : public TFBType<TUDPPort, TTCPPort> {
public:
    TUDPPort();
    static TTypeDesc Describe() { return {{fkPort, 10}}; }
    void Close() override;
    int Write(QByteArrayView bytes) override;
    QByteArray Read(int max) override;

private:
    QString AddressPair() override;
    void Begin(quint32 partnerIp, quint32 ownIp) override;
    bool NetworkHasCome();

    TSocket direct, broadcasts;  // a socket that is bound to its own address hears no broadcast
    TNetAddress partner, own;
    bool onlyLoopback = false;  // there was no network to choose an address in
    TTickTimer sinceLook;
};
