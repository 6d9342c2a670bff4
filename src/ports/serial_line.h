// A serial device of the machine, raw and never waiting.
#pragma once

#include <memory>
#include <optional>

#include "base/socket.h"

struct serial_rs485;
struct termios2;

// What a control text says of the modem wires, beside the handshake by RTS and CTS, which the kernel does.
struct TLineWires {
    enum THandshake { hsDsrOut = 1, hsDsrIn = 2, hsDtr = 4, hsRtsWhileSending = 8 };
    int Raised = 0, Lowered = 0;  // TIOCM_ bits
    int Handshakes = 0;
};

// Makes the settings raw and applies a text like "Baud=9600 Parity=E Data=7 Stop=2,xon=on". False when the text holds
// a word or a value that is not known.
bool ApplyControlText(termios2& line, const QString& text, TLineWires& wires);

// Linux has no handshake by DSR and DTR, so the line does it at each read and write: without DSR it takes nothing to
// send ("odsr=on") or drops what has come ("idsr=on"), and DTR is down while much lies unread ("dtr=hs").
class TSerialLine {
public:
    TSerialLine();
    virtual ~TSerialLine();

    bool Open(const QString& deviceName, const QString& controlText);  // fails while another port holds the device
    bool SetSpeed(int baud);
    void Close();  // drops what is unsent and puts back the settings that were found
    const QString& Trouble() const { return trouble; }  // why the last Open failed, or what the driver cannot do

    // Nothing: the device is closed or gone.
    std::optional<QByteArray> Read(int max);
    std::optional<int> Write(QByteArrayView bytes);

protected:
    // Many adapters have no such wires: their peer is always ready, and a refusal is no failure.
    virtual bool IsDsrUp() const;
    virtual void SetWires(int wires, bool up);
    virtual bool AskRs485Driver(unsigned long request, serial_rs485& mode);

private:
    bool OpenDevice(const QString& deviceName, const QString& controlText);
    bool LetDriverSwitchRts();
    bool WaitsForDsr(TLineWires::THandshake direction) const { return (handshakes & direction) && !IsDsrUp(); }
    void PacePeer();

    TSocket device;
    int handshakes = 0;
    bool peerHeld = false;  // by DTR
    std::unique_ptr<termios2> found;
    std::unique_ptr<serial_rs485> foundRs485;
    QString trouble;
};
