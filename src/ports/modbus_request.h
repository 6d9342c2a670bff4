// One ModBus request on command: it is made of a vector, and the answer goes into another. The block adds the CRC
// itself, so its port is a raw one and never a ModBus port.
#pragma once

#include "engine/param_vector.h"
#include "ports/port.h"

class TNolBus final : public TFBType<TNolBus, TFBObj> {
public:
    enum TBusCommand { bcSend = 1, bcConnect };
    enum TBusMessage : quint8 {
        bmNone,
        bmCrcError,
        bmTimeout,
        bmNotConnected,
        bmCannotConnect,
        bmSent,
        bmBusy,
        bmReceived
    };

    QString Got;
    qint32 Waiting_time = 0;
    TBusMessage Message = bmNone;
    quint8 N = 0;
    TBool Forming;
    TFBPort* Port = nullptr;
    TFBVectorBase *SendVec = nullptr, *GotVec = nullptr;
    TIn<quint8> Address, ElementCount;

    static TTypeDesc Describe();
    void ExecCommand(int) override;
    void Serve() override;
    QString CheckConfig() override;
    QString ValueName(int n, const TFieldValue& value) const override;

private:
    void Send();
    QByteArray Request() const;
    void Receive();
    bool IsLateAnswer() const;  // to a request that was given up
    void TakeAnswer();

    bool waiting = false;
    QByteArray asked;  // the address of the slave, and the function
    QByteArray answer;
    TTickTimer waitTimer, silence;
};
