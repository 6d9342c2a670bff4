// The transport channel makes a reliable, ordered stream of another port. Bytes stay queued until the peer has
// acknowledged their position; a peer that misses some asks for everything from there on again. A side that starts says
// so in every packet until it is heard, and the other side starts anew with it.
#pragma once

#include "ports/port.h"
#include "ports/ring_buffer.h"
#include "ports/transport_packet.h"

class TSavePort final : public TFBType<TSavePort, TRefPort> {
public:
    quint16 PktLen = 1466, BufSize = 7336, UseFill = 1, IdleTime = 75, TimeOut = 300;
    TBool CheckCRC32 = true, CheckSeq = true, UseLen;
    quint16 NTimeOuts = 0, NOverFlows = 0, NNoReadRecv = 0, NCheckSum = 0, NSendSeqErr = 0, NRecvSeqErr = 0;

    static TTypeDesc Describe();
    void Start() override;
    void PresServe() override;
    void Open() override;
    int Write(QByteArrayView bytes) override;
    QByteArray Read(int max) override;
    QString CheckConfig() override;

private:
    using TSettingValues = std::array<int, 8>;
    TSettingValues SettingValues() const;
    bool SettingsChanged() const override;
    void StoreAppliedSettings() override;
    void MirrorLower() override;
    bool Ready() const { return Lower && capacity > 0; }

    int SendPacket(QByteArrayView payload);  // the bytes of it that count as sent
    int SendFromRing(int count);
    void SendQueued();
    bool ReceivePacket();  // whether the lower port had bytes
    void TakeRestartFlags(quint8 flags);
    void TakeAcknowledgement(const TTransportPacket& packet);
    void TakeInSequence(const TTransportPacket& packet);
    void Deliver(QByteArrayView payload);
    void GoBack();
    void AskForResend() { resendRequest = forceSend = true; }

    TSettingValues appliedValues{};
    // As the fields were at the last start.
    TTransportLayout layout;
    int capacity = 0, window = 0;

    TRingBuffer txRing, rxRing;
    QByteArray assembly;  // the beginning of a packet
    int unacked = 0;      // sent bytes at the front of txRing
    quint16 sendPos = 0, recvPos = 0;
    int scanCount = 0;    // cycles since the last packet left
    int unknownAcks = 0;  // packets in a row that acknowledge less than has been acknowledged
    TTickTimer sendTimer, rxActivityTimer, dataTimer;
    bool forceSend = false, resendRequest = false, restarting = false, restartAck = false;
};
