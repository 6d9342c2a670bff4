// Switches its users between a main and a spare line: a rising UsePort1 or UsePort2 chooses that port.
#pragma once

#include "ports/port.h"

class TPortCommutator final : public TFBType<TPortCommutator, TFBPort> {
public:
    TBool IsPort2, UsePort1, UsePort2;
    TFBPort *Port1 = nullptr, *Port2 = nullptr;

    static TTypeDesc Describe();
    void InitRefs() override;
    void Start() override;
    void Done() override;
    void PresServe() override;
    void Open() override;
    void Close() override;
    void Advance() override;
    int Write(QByteArrayView bytes) override { return Active() ? Active()->Write(bytes) : 0; }
    QByteArray Read(int max) override { return Active() ? Active()->Read(max) : QByteArray(); }

private:
    bool RunsOverOtherPorts() const override { return true; }
    TFBPort* Active() const { return IsPort2 ? Port2 : Port1; }
    void SwitchTo(bool port2);
    void MirrorActive() { Connected = Active() ? Active()->Connected : quint8(psTimeout); }

    bool lastUse1 = false, lastUse2 = false;
};
