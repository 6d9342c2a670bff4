// The link to a controller keeps the blocks of both levels in agreement: what operators change goes down, states,
// alarms and inputs come up (ports/link_records.h). Any error ends the connection, and a new one sends everything.
#pragma once

#include "ports/port.h"

class TFBWLink final : public TFBType<TFBWLink, TFB> {
public:
    quint16 Period = 10;
    quint8 Connected = psClosed;
    TBool IsConnected;
    quint16 MaxNoSend = 150, MaxNoRecv = 500;
    TFBPort* Port = nullptr;

    static TTypeDesc Describe();
    void Start() override;
    void PresServe() override;
    void CloseLink();

private:
    // Aggregate 0 is the controller, member 0 the aggregate itself.
    struct TWalkPlace {
        int Agr = 0, Member = 0;
        auto operator<=>(const TWalkPlace&) const = default;
    };

    bool Exchange();  // false: the cycle ended at once
    void DropOrders();
    void FollowOnlineLimit();
    void BeginConnection();
    void Send();
    bool CollectChanges();
    bool Walk(TWalkPlace from, TWalkPlace until);
    void WriteFB(TFB& fb);
    bool Receive();
    bool ReceiveRecord(TByteReader& in, qsizetype start, int length);
    bool ReceiveFB(TByteReader& in, qsizetype start, int length, quint16 address);
    bool Disconnect(const QString& why);

    TByteWriter unsent;
    QByteArray unparsed;
    TTickTimer periodTimer, noSendTimer, noRecvTimer, sinceLinked;
    quint32 streamMask = 0;
    int onlineLimit = 0;
    TWalkPlace resumeAt;
    bool firstPass = false, toldOfHighMember = false;
    QString toldReason;  // why the last connection ended; empty while one works
};
