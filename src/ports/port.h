// A port: the byte channel that protocols talk through, whatever it is made of. A user keeps a reference to one and
// calls EnsureConnected before each exchange; a port that cannot be opened only costs that exchange.
#pragma once

#include "engine/fb.h"

enum TPortState : quint8 { psClosed, psConnecting, psConnected, psTimeout };
extern const TValueNames PortStates;

// A peer may never stop sending, so whoever reads until nothing is left stops after so many reads in one cycle.
constexpr int MaxReadsInCycle = 64;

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
    void DiscardInput();  // what waits now, so that a late answer does not pass as the next one

    // None of these waits for the other side.
    virtual void Open() = 0;  // anew when the settings have changed
    virtual void Close() = 0;
    virtual int Write(QByteArrayView bytes) = 0;  // the number taken
    virtual QByteArray Read(int max) = 0;         // what is there
    // One step of a port that connects in steps. EnsureConnected takes it too: only a master has a pre-serve pass.
    virtual void Advance() {}

protected:
    virtual bool SettingsChanged() const;
    virtual void StoreAppliedSettings();
    bool OnlySpeedChanged();
    // Ports that run over each other in a circle would call each other without end, so such a port counts as none.
    TFBPort* UnlessCircular(TFBPort* lower) const;
    virtual bool RunsOverOtherPorts() const { return false; }

private:
    quint16 appliedCOMPort = 0;
    qint32 appliedSpeed = 0;
    QString appliedFormat;
};

// The reference by which a block names its port.
template <auto M>
TRefRow PortRef(const QString& caption = u"Порт ввода-вывода"_s, const QString& name = u"Port"_s) {
    return R<M>(rkFB, name, caption, acRequired).Target(fkPort);
}

// The base of ports that run over another port. That one keeps its own settings.
class TRefPort : public TFBType<TRefPort, TFBPort> {
public:
    TFBPort* Lower = nullptr;

    static TTypeDesc Describe();
    void InitRefs() override;
    void Done() override;
    void Serve() override;
    void Open() override;
    void Close() override;
    void Advance() override;

protected:
    bool RunsOverOtherPorts() const override { return true; }
    virtual void MirrorLower() { Connected = Lower->Connected; }
};
