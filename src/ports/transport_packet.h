// The packet of the transport channel: [CRC-32] [length] [position, acknowledgement, flags] payload.
#pragma once

#include <QByteArray>

// Which parts a packet has; both ends must agree.
struct TTransportLayout {
    bool Crc = true, Seq = true, Len = false;
    int HeaderSize() const { return 4 * Crc + 5 * Seq + 2 * Len; }
};

enum TTransportFlag : quint8 { tpResend = 1, tpRestarting = 2, tpRestartAck = 4 };

struct TTransportPacket {
    quint16 SeqSend = 0;  // the position of the payload in the sender's stream
    quint16 SeqAck = 0;   // the sender has received everything before this
    quint8 Flags = 0;
    QByteArrayView Payload = {};
};

enum TTransportParse : quint8 { tpWhole, tpHeaderMissing, tpPayloadMissing, tpDamaged };

QByteArray BuildTransportPacket(TTransportLayout layout, const TTransportPacket& packet);
// Takes a whole packet off the front of the bytes. Without a length, the payload is all that follows the header.
TTransportParse TakeTransportPacket(TTransportLayout layout, QByteArrayView& bytes, TTransportPacket& packet);
