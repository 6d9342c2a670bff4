// A serial device of the machine, raw and never waiting.
#pragma once

#include <memory>
#include <optional>

#include "base/socket.h"

struct termios2;

// Makes the settings raw and applies a text like "Baud=9600 Parity=E Data=7 Stop=2,xon=on". False when the text holds
// a word or a value that is not known.
bool ApplyControlText(termios2& line, const QString& text, int& raisedSignals, int& loweredSignals);

class TSerialLine {
public:
    TSerialLine();
    ~TSerialLine();

    bool Open(const QString& deviceName, const QString& controlText);  // fails while another port holds the device
    bool SetSpeed(int baud);
    void Close();  // drops what is unsent and puts back the settings that were found

    // Nothing: the device is closed or gone.
    std::optional<QByteArray> Read(int max);
    std::optional<int> Write(QByteArrayView bytes);

private:
    TSocket device;
    std::unique_ptr<termios2> found;
};
