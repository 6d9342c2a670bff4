#include "ports/ring_buffer.h"

#include <algorithm>

void TRingBuffer::SetSize(int size) {
    buffer.resize(size);
    Clear();
}

int TRingBuffer::Write(QByteArrayView bytes) {
    const int count = int(std::min<qsizetype>(bytes.size(), Room()));
    if (count == 0) return 0;
    const int first = std::min(count, Size() - writePos);
    std::copy_n(bytes.data(), first, buffer.data() + writePos);
    std::copy_n(bytes.data() + first, count - first, buffer.data());
    writePos = (writePos + count) % Size();
    return count;
}

QByteArray TRingBuffer::Read(int max) {
    const QByteArray bytes = ReadAt(0, max);
    Skip(int(bytes.size()));
    return bytes;
}

void TRingBuffer::Skip(int count) {
    count = std::min(count, Count());
    if (count > 0) readPos = (readPos + count) % Size();
}

QByteArray TRingBuffer::ReadAt(int offset, int max) const {
    const int count = std::min(max, Count() - offset);
    if (count <= 0) return {};
    const int from = (readPos + offset) % Size(), first = std::min(count, Size() - from);
    return QByteArray(buffer.data() + from, first).append(buffer.data(), count - first);
}

const char* TRingBuffer::PeekPtr(int offset, int count) const {
    if (offset >= Count() || offset + count > Count()) return nullptr;
    const int from = (readPos + offset) % Size();
    return from + count <= Size() ? buffer.data() + from : nullptr;
}
