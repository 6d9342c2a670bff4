#include "blocks/datalink/packet.h"

#include "base/crc32.h"
#include "base/format.h"

namespace {

constexpr int pageHeadSize = 33, real48Size = 6;

QByteArray PageBody(const TDPage& page) {
    TByteWriter out;
    out.U32(DLinkId(page.LinkName));
    WriteDLinkName(out, page.LinkName);
    WriteDLinkName(out, page.ProjectName);
    out.U8(page.Real48);
    out.U16(quint16(page.TagCount));
    out.U8(quint8(page.PageCount));
    out.U16(quint16(page.FirstTag));
    out.U16(quint16(page.Entries.size()));
    out.U8(quint8(page.Number));
    out.U16(quint16(page.FirstSlot));
    for (const TDTagEntry& entry : page.Entries) {
        out.U8(quint8(entry.Name.size()));
        out.Bytes(entry.Name);
        out.U8(entry.Kind);
    }
    return out.Release();
}

TDPage ReadPage(TByteReader in) {
    TDPage page;
    in.Skip(sizeof(quint32));  // the link's id once more
    page.LinkName = ReadDLinkName(in);
    page.ProjectName = ReadDLinkName(in);
    page.Real48 = in.U8();
    page.TagCount = in.U16();
    page.PageCount = in.U8();
    page.FirstTag = in.U16();
    const int entries = in.U16();
    page.Number = in.U8();
    page.FirstSlot = in.U16();
    Assert(page.Number >= 1 && page.Number <= page.PageCount && page.PageCount <= MaxDLinkPages);
    Assert(page.FirstSlot >= DLinkHeaderSize);
    for (int i = 0; i < entries; ++i) {
        page.Entries.push_back({in.ShortBytes().toByteArray(), TStorage(in.U8())});
        Assert(page.Entries.back().Kind <= fdtStr);
    }
    return page;
}

}  // namespace

quint32 DLinkId(QStringView linkName) {
    return CalcCRC32(To1251(linkName.left(DLinkNameLength)));
}

QByteArray BuildDPacket(const TDPacketHeader& header, QByteArrayView body) {
    Assert((header.LinkId == 0) == (header.Kind == dkEmpty));
    TByteWriter out;
    out.Reserve(DLinkHeaderSize + body.size());
    out.U32(0);
    out.U16(quint16(body.size()));
    out.U32(header.LinkId);
    out.U32(header.Request);
    out.U8(header.Kind);
    out.Bytes(body);
    out.PutAt<quint32>(0, CalcCRC32(QByteArrayView(out.Data()).sliced(sizeof(quint32))));
    return out.Release();
}

std::optional<TDPacketHeader> ParseDPacket(QByteArrayView packet) {
    if (packet.size() < DLinkHeaderSize) return {};
    TByteReader in(packet);
    const quint32 crc = in.U32();
    const int length = in.U16();
    const TDPacketHeader header{in.U32(), in.U32(), TDPacketKind(in.U8())};
    if (length != in.Left() || header.Kind > dkDescription || crc != CalcCRC32(packet.sliced(sizeof crc))) return {};
    return header;
}

int DSlotWidth(TStorage kind, bool real48) {
    if (kind == fdtStr) return sizeof(quint16);
    return kind == fdtFloat && real48 ? real48Size : StorageSize[kind];
}

void WriteDLinkName(TByteWriter& out, QStringView name) {
    const QByteArray bytes = To1251(name).left(DLinkNameLength);
    out.U8(quint8(bytes.size()));
    out.Bytes(bytes.leftJustified(DLinkNameLength, '\0'));
}

QString ReadDLinkName(TByteReader& in) {
    const int length = in.U8();
    return From1251(in.Take(DLinkNameLength)).left(length);
}

std::vector<QByteArray> BuildDPages(const TDPage& first, std::span<const TDTagEntry> tags, int packetSize) {
    const int pageRoom = packetSize - DLinkHeaderSize - pageHeadSize;
    std::vector<TDPage> pages{first};
    qsizetype room = pageRoom;
    int slot = DLinkHeaderSize;
    for (size_t i = 0; i < tags.size(); ++i) {
        const qsizetype size = tags[i].Name.size() + 2;  // with its length and its kind
        if (size > room) {
            TDPage& next = pages.emplace_back(first);
            next.FirstTag = int(i) + 1;
            next.Number = int(pages.size());
            next.FirstSlot = slot;
            room = pageRoom;
        }
        room -= size;
        if (room < 0) break;
        pages.back().Entries.push_back(tags[i]);
        slot += DSlotWidth(tags[i].Kind, first.Real48);
    }
    if (room < 0 || pages.size() > MaxDLinkPages || tags.size() > MaxDLinkChainTags)
        throw ERangeError(Format(u"Описание области DataLink %s не помещается в %d пакетов по %d байт", first.LinkName,
                                 MaxDLinkPages, packetSize));

    std::vector<QByteArray> bodies;
    for (TDPage& page : pages) {
        page.TagCount = int(tags.size());
        page.PageCount = int(pages.size());
        bodies.push_back(PageBody(page));
    }
    return bodies;
}

std::optional<TDPage> ParseDPage(QByteArrayView body) {
    try {
        return ReadPage(TByteReader(body));
    } catch (const EError&) {
        return {};
    }
}
