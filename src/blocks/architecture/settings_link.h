// Keeps the twin of a controller ready to take over: the master sends its block of settings at intervals, the twin
// loads it. A twin serves its aggregates, and so this block, only if its architecture block says "IsMaster := FALSE;
// DevInited := TRUE;".
#pragma once

#include "ports/port.h"

class TFBSettingsLink final : public TFBType<TFBSettingsLink, TFB> {
public:
    enum TMode : quint8 { NoLink, Receiving, Sending, WaitingForIO };

    qint32 Interval = 500;
    TBool Sended;
    TMode Mode = NoLink;
    TFBPort* Port = nullptr;

    static TTypeDesc Describe();
    void Serve() override;

private:
    QByteArray OwnSettings() const;
    void Send();
    void Receive();
    void LoadWholeBlocks();

    TTickTimer intervalTimer, silence;
    QByteArray received;  // of a block that is not whole yet
    bool refused = false;
};
