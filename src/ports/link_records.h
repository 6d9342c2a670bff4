// The records between this level and a controller. Each begins with its length and an address. A service record then
// has the checksum of the project's layout; that of a block has a byte that tells which kinds of data follow.
#pragma once

#include "engine/fb.h"

enum TLinkCode : quint16 { lcOpened = 0xFB, lcKeepAlive = 0xFD, lcKeepAlive2 = 0xFE, lcFirstPassDone = 0xFF };
constexpr int LinkServiceSize = 8, LinkHeaderSize = 5;
constexpr int LinkMemberBits = 10, MaxLinkMember = (1 << LinkMemberBits) - 1;  // the aggregate stands above them

constexpr quint16 LinkDataMarks =
    fbSetPointsChanged | fbCommandsChanged | fbChannelsChanged | fbTrustChanged | fbRefsChanged | fbDirectivesChanged;
constexpr quint16 LinkMarks = LinkDataMarks | fbInternalChanged;

void WriteServiceRecord(TByteWriter& out, TLinkCode code, qint32 checksum);

// Marks all that a controller must be told of this block on a new connection.
void MarkForFirstPass(TFB& fb);

// Writes what the block's marks call for and clears them. Extra data stays marked when it would make the record
// longer than longestWithExtra.
void WriteBlockRecord(TByteWriter& out, TFB& fb, quint32 streamMask, int longestWithExtra);

// Reads from the content byte on. The block is written only if the data ends exactly at "end"; false otherwise.
bool ReadBlockRecord(TByteReader& in, qsizetype end, TFB& fb, quint32 streamMask);
