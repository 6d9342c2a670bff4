#include "exchange/frame.h"

#include "base/crc32.h"
#include "base/format.h"
#include "base/text.h"

namespace {

constexpr int checkedBytes = 16;
constexpr size_t minRoom = 64 << 10;

}  // namespace

std::array<char, FrameHeaderSize> FrameHeader(qint32 command, qsizetype size, TDateTime time) {
    Assert(command <= MaxCommand && size <= MaxPayload, Format(u"Command = %d, Size = %d"_s, command, size));
    TByteWriter w;
    w.I32(command);
    w.I32(qint32(size));
    w.Put<double>(time);
    w.U32(CalcCRC32(w.Data()));
    std::array<char, FrameHeaderSize> header;
    std::copy(w.Data().begin(), w.Data().end(), header.begin());
    return header;
}

// The buffer grows with the bytes that really arrive: a header that announces 200 MB costs nothing by itself.
std::span<char> TNetFrameReader::Room() {
    if (begin == end) begin = end = 0;
    const size_t have = end - begin;
    size_t room = std::max(minRoom, wanted > have ? wanted - have : 0);
    if (begin + have + room > capacity) {
        if (have + room > capacity) room = std::max(minRoom, std::min(room, have));
        if (have + room > capacity) {
            capacity = std::bit_ceil(have + room);
            auto larger = std::make_unique_for_overwrite<char[]>(capacity);
            std::copy_n(buffer.get() + begin, have, larger.get());
            buffer = std::move(larger);
        } else {
            std::memmove(buffer.get(), buffer.get() + begin, have);
        }
        begin = 0, end = have;
    }
    return {buffer.get() + end, room};
}

bool TNetFrameReader::Next(TNetFrame& frame) {
    wanted = FrameHeaderSize;
    if (end - begin < wanted) return false;
    const QByteArrayView head(buffer.get() + begin, FrameHeaderSize);
    TByteReader r(head);
    const qint32 command = r.I32(), size = r.I32();
    const TDateTime time = r.Get<double>();
    if (r.U32() != CalcCRC32(head.first(checkedBytes))) throw ENetFrame(u"Неверный формат команды."_s);
    if (command > MaxCommand) throw ENetFrame(Format(u"Неверный код команды (%d)."_s, command));
    if (size < 0 || size > LargestPayload) throw ENetFrame(Format(u"Неверный размер команды (%d)."_s, size));

    wanted += size_t(size);
    if (end - begin < wanted) return false;
    frame = {command, time, {buffer.get() + begin + FrameHeaderSize, size}};
    begin += wanted;
    wanted = FrameHeaderSize;
    return true;
}
