// Serial ports: the one of this machine, and those that stand for the lines of a controller.
#pragma once

#include "ports/port.h"
#include "ports/serial_line.h"

class TCOMPort : public TFBType<TCOMPort, TFBPort> {
public:
    QString InitStr;  // further words of the control text: "xon=on dtr=off"

    static TTypeDesc Describe();
    void Open() override;  // a new speed alone is applied in place
    void Close() override;
    int Write(QByteArrayView bytes) override;
    QByteArray Read(int max) override;
    QString ControlText() const;

protected:
    bool SettingsChanged() const override;
    void StoreAppliedSettings() override;

private:
    const QString& DeviceName();
    void TellTrouble();

    TSerialLine line;
    QString appliedInitStr, deviceName, toldTrouble;
    int namedNumber = -1;
    TTickTimer nameAge;
};

// A line of a controller. It is real here only while the controller is simulated or the block lives on this level.
class TNumberedCOMPortBase : public TCOMPort {
public:
    void Open() override;
};

template <int TypeNo, int Number, int Baud = 115200>
class TNumberedCOMPort final : public TFBType<TNumberedCOMPort<TypeNo, Number, Baud>, TNumberedCOMPortBase> {
public:
    TNumberedCOMPort() {
        this->COMPort = Number;
        this->Speed = Baud;
    }
    static TTypeDesc Describe() { return {{fkPort, TypeNo}, fbLowerOnly}; }
};

using TCom0Port = TNumberedCOMPort<12, 0, 0>;
using TCom1Port = TNumberedCOMPort<13, 1>;
using TCom2Port = TNumberedCOMPort<14, 2>;
using TCom3Port = TNumberedCOMPort<15, 3>;
using TCom4Port = TNumberedCOMPort<16, 4>;
using TRS485Port = TNumberedCOMPort<18, 2>;
