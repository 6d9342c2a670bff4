#include "ports/transport_packet.h"

#include "base/bytes.h"
#include "base/crc32.h"

QByteArray BuildTransportPacket(TTransportLayout layout, const TTransportPacket& packet) {
    TByteWriter out;
    out.Reserve(layout.HeaderSize() + packet.Payload.size());
    if (layout.Crc) out.U32(0);
    if (layout.Len) out.U16(quint16(packet.Payload.size()));
    if (layout.Seq) {
        out.U16(packet.SeqSend);
        out.U16(packet.SeqAck);
        out.U8(packet.Flags);
    }
    out.Bytes(packet.Payload);
    if (layout.Crc) out.PutAt<quint32>(0, CalcCRC32(QByteArrayView(out.Data()).sliced(sizeof(quint32))));
    return out.Release();
}

TTransportParse TakeTransportPacket(TTransportLayout layout, QByteArrayView& bytes, TTransportPacket& packet) {
    if (bytes.size() < layout.HeaderSize()) return tpHeaderMissing;
    TByteReader in(bytes);
    const quint32 crc = layout.Crc ? in.U32() : 0;
    const qsizetype length = layout.Len ? in.U16() : bytes.size() - layout.HeaderSize();
    if (layout.Seq) packet = {in.U16(), in.U16(), in.U8()};
    if (length > in.Left()) return tpPayloadMissing;
    packet.Payload = in.Take(length);
    if (layout.Crc && crc != CalcCRC32(bytes.first(in.Pos()).sliced(sizeof crc))) return tpDamaged;
    bytes = in.Rest();
    return tpWhole;
}
