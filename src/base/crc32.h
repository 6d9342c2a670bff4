// The one checksum of frames, archives and settings: CRC-32 that starts at FFFFFFFF and is not inverted at the end.
#pragma once

#include <QByteArrayView>

quint32 CalcCRC32(QByteArrayView bytes);
quint32 CRC32Step(quint8 byte, quint32 crc);
