// DataLink on one port: the readers and writers that use it, and the pass that receives for them, notices their
// silence and sends. A pass sends at most one packet, that of the writer who has waited longest.
#pragma once

#include "blocks/datalink/link.h"

class TFBPort;

class TDConf {
public:
    TFBPort* Port = nullptr;
    const TBool* SendImmediate = nullptr;  // its rising edge makes every writer due
    quint16 SendPeriod = 10, RetryCount = 5;
    TDFormat PacketFormat;

    TDConf() = default;
    TDConf(const TDConf&) = delete;
    ~TDConf();

    // A link that is here already keeps its place, and begins anew under its present name.
    void AddLink(TDLinkRead& link);
    void AddLink(TDLinkWrite& link);
    void RemoveLink(TDLinkRead& link);
    void RemoveLink(TDLinkWrite& link);
    void ChainChanged(quint32 id);  // its parts or their tags
    const std::vector<TDLinkWrite*>& Writers() const { return writers; }

    quint32 ReaderTimeout() const { return quint32(RetryCount) * SendPeriod; }
    // False while the link is due anyway, or has been sent in this very tick.
    bool MakeDue(TDLinkWrite& link);
    void Restart();
    // Throws, after the work for all other links is done, for as long as a writer's tags do not fit the packets.
    void Serve();

private:
    template <class Link>
    void Enter(std::vector<Link*>& list, Link& link);
    bool Connect();
    void FollowSettings();
    void Receive();
    void HandlePacket(const TDPacketHeader& header, QByteArrayView packet);
    void Deliver(TDLinkRead& link, TDPacketKind kind, QByteArrayView packet);
    void RequestConfig(quint32 id);
    void CheckTimeouts();
    void SendNext();
    void SendFor(TDLinkWrite& link);
    void SendPacket(quint32 id, TDPacketKind kind, QByteArrayView body);

    std::vector<TDLinkRead*> readers;
    std::vector<TDLinkWrite*> writers;
    TDFormat describedFormat;
    bool configured = false, wasImmediate = true;
    quint32 request = AllDLinks;  // goes out with the next packet
    TTickTimer timeoutTimer, idleTimer;
};
