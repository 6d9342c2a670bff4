// Plays a device by the first line of a file. In "{>01 02>03 04}{>10 11}" each block is one request: the byte after
// ">" is expected, the next one answers it, and the first byte of a request chooses the block.
#pragma once

#include "ports/port.h"

class TPortSimulator final : public TFBType<TPortSimulator, TFB> {
public:
    QString FileName, ReceivedString;
    TFBPort* Port = nullptr;

    static TTypeDesc Describe();
    void Serve() override;

private:
    void LoadScript();
    void Answer(const QByteArray& byte);

    QByteArray script;
    QByteArray steps;  // what is left of the block of the running request
};
