// The packets of DataLink, as bytes and as values. A packet is a header and a body: nothing, the values of one link, or
// one page of the description that tells a reader where each value stands.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "base/bytes.h"
#include "engine/field_types.h"

constexpr int DLinkHeaderSize = 15, DLinkNameLength = 8;
constexpr int MaxDLinkPages = 15, MaxDLinkTags = 255, MaxDLinkChainTags = MaxDLinkPages * MaxDLinkTags;
constexpr quint32 AllDLinks = 0xFFFFFFFF;

enum TDPacketKind : quint8 { dkEmpty, dkData, dkDescription };

struct TDPacketHeader {
    quint32 LinkId = 0;   // 0 in an empty packet
    quint32 Request = 0;  // the link whose description the sender asks for, or AllDLinks
    TDPacketKind Kind = dkEmpty;
};

quint32 DLinkId(QStringView linkName);
QByteArray BuildDPacket(const TDPacketHeader& header, QByteArrayView body);
std::optional<TDPacketHeader> ParseDPacket(QByteArrayView packet);  // none: its length, checksum or kind is wrong

// The room that a value takes among the slots of a data packet. A string's slot holds the position of its text.
int DSlotWidth(TStorage kind, bool real48);

// A short string in a place of fixed size, as link names and the lower level's tag names are stored.
void WriteDLinkName(TByteWriter& out, QStringView name);
QString ReadDLinkName(TByteReader& in);

struct TDTagEntry {
    QByteArray Name;
    TStorage Kind = fdtUnknown;
};

struct TDPage {
    QString LinkName, ProjectName;
    bool Real48 = false;
    int TagCount = 0, PageCount = 0;  // of the whole description
    int FirstTag = 1, Number = 1;
    int FirstSlot = DLinkHeaderSize;  // where the value of its first entry stands in a data packet
    std::vector<TDTagEntry> Entries = {};
};

// The bodies of the packets that describe these tags. "first" says what all pages have in common. Throws when they
// would be too many.
std::vector<QByteArray> BuildDPages(const TDPage& first, std::span<const TDTagEntry> tags, int packetSize);
std::optional<TDPage> ParseDPage(QByteArrayView body);  // none: it does not hold together
