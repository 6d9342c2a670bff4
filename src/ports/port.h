// A port: the byte channel that protocols talk through, whatever it is made of. A user keeps a reference to one and
// calls EnsureConnected before each exchange; a port that cannot be opened only costs that exchange.
#pragma once

#include "engine/fb.h"

enum TPortState : quint8 { psClosed, psConnecting, psConnected, psTimeout };
extern const TValueNames PortStates;

class TFBPort : public TFBType<TFBPort, TFB> {
public:
    quint8 Connected = psClosed;
    quint16 COMPort = 2;  // or whatever number the channel has
    qint32 Speed = 115200;
    QString Format = u"8N1"_s;
    TBool Imited;

    static TTypeDesc Describe();
    void Start() override { Ok = true; }
    void Done() override;
    bool EnsureConnected();

    // None of these waits for the other side.
    virtual void Open() = 0;  // anew when the settings have changed
    virtual void Close() = 0;
    virtual int Write(QByteArrayView bytes) = 0;  // the number taken
    virtual QByteArray Read(int max) = 0;         // what is there

protected:
    virtual bool SettingsChanged() const;
    virtual void StoreAppliedSettings();

private:
    quint16 appliedCOMPort = 0;
    qint32 appliedSpeed = 0;
    QString appliedFormat;
};
