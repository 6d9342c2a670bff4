// A byte stream over TCP: a client, a client behind a serial gateway, and a server for any number of peers.
#pragma once

#include "ports/ip_port.h"

class TTCPClientPort : public TFBType<TTCPClientPort, TTCPPort> {
public:
    static TTypeDesc Describe() { return {{fkPort, 4}}; }
    void Close() override;
    int Write(QByteArrayView bytes) override;
    QByteArray Read(int max) override;

protected:
    void Begin(quint32 partnerIp, quint32 ownIp) override;
    void Continue() override;
    virtual int FirstPortNumber() const { return COMPort; }
    virtual void LineIsUp() { Connected = psConnected; }  // called in each step from then on, until the port is open
    void Dial(int portNumber);

    TSocket stream;

private:
    quint32 partner = 0, own = 0;
    TTickTimer dialling;
};

// Sets speed and format of the gateway's serial line COMPort, then talks through it.
class TTCP7188Port final : public TFBType<TTCP7188Port, TTCPClientPort> {
public:
    static TTypeDesc Describe() { return {{fkPort, 2}, fbUpperOnly}; }
    void PresServe() override;
    void Open() override;
    void Close() override;

private:
    enum TStage : quint8 { gsCalling, gsSpeedSent, gsFormatSent, gsData };

    int FirstPortNumber() const override;
    void LineIsUp() override;
    void Ask(TStage next, const QString& command);
    bool Agreed();

    TStage stage = gsCalling;
    QByteArray answer;
    TTickTimer asked;
    qint32 toldSpeed = 0;
    bool speedOwed = false;  // a user has asked for another speed, and ConPause has held it back
};

// Listens on IPAddr. Every peer gets what is written; the port is connected while it has one.
class TTCPServerPort final : public TFBType<TTCPServerPort, TTCPPort> {
public:
    static TTypeDesc Describe() { return {{fkPort, 11}}; }
    void Open() override;
    void Close() override;
    int Write(QByteArrayView bytes) override;
    QByteArray Read(int max) override;

private:
    void Begin(quint32 listenIp, quint32) override;
    void Continue() override;
    void AcceptPeers();
    void ForgetClosedPeers();

    TSocket listener;
    struct TPeer {
        TSocket Socket;
        TTickTimer Heard;
    };
    std::vector<TPeer> peers;
};
