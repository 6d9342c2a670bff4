#include "base/crc32.h"

#include <array>
#include <zlib.h>

namespace {

constexpr std::array<quint32, 256> table = [] {
    std::array<quint32, 256> t{};
    for (quint32 i = 0; i < 256; ++i) {
        quint32 c = i;
        for (int bit = 0; bit < 8; ++bit) c = c & 1 ? 0xEDB88320 ^ (c >> 1) : c >> 1;
        t[i] = c;
    }
    return t;
}();

}  // namespace

quint32 CRC32Step(quint8 byte, quint32 crc) {
    return table[(crc ^ byte) & 0xFF] ^ (crc >> 8);
}

// The library inverts at both ends.
quint32 CalcCRC32(QByteArrayView bytes) {
    return ~quint32(crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), size_t(bytes.size())));
}
