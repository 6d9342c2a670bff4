// The IPX port of old projects. Linux has no IPX, so the block loads and keeps its settings but never opens.
#pragma once

#include "ports/port.h"

struct TIPXAddress {
    quint32 Network = 0;
    quint64 Node = 0;  // 48 bits
    quint16 Socket = 0;
    bool operator==(const TIPXAddress&) const = default;
};
struct TIPXAddressPair {
    TIPXAddress Own, Partner;
    bool operator==(const TIPXAddressPair&) const = default;
};

// "[network:]node[/socket]" in hexadecimal digits, and "[own,]partner". Both throw for any other text.
TIPXAddress ParseIPXAddr(QString text, quint16 defaultSocket);
TIPXAddressPair ParseIPXAddrPair(const QString& text, bool swap, quint16 defaultSocket);

class TIPXPort final : public TFBType<TIPXPort, TFBPort> {
public:
    QString IPXAddr = u"0:5/8001,0:6/8001"_s;
    TBool InvLowAddr = true, ServerMode = true;

    TIPXPort() { COMPort = 0x8001; }
    static TTypeDesc Describe();
    void Open() override;
    void Close() override { Connected = psClosed; }
    int Write(QByteArrayView) override { return 0; }
    QByteArray Read(int) override { return {}; }
};
