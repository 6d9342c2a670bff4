// Datagrams between two programs of one machine, through two mailboxes in shared memory. COMPort is their number;
// the first letter of Format names the one that is read, the second the one that is written: "RW" meets "WR".
#pragma once

#include "ports/port.h"
#include "ports/shared_area.h"

class TTesselPort final : public TFBType<TTesselPort, TFBPort> {
public:
    TTesselPort() { Format = u"RW"_s; }
    static TTypeDesc Describe() { return {{fkPort, 19}}; }
    void Open() override;
    void Close() override;
    int Write(QByteArrayView bytes) override;
    QByteArray Read(int max) override;

private:
    std::optional<TSharedArea> readArea, writeArea;
    int readSlot = 0, writeSlot = 0;
    quint32 writeCount = 0;
};
