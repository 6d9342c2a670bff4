// A queue of bytes with a fixed size. One byte always stays free, so sizes 0 and 1 take nothing.
#pragma once

#include <QByteArray>

class TRingBuffer {
public:
    void SetSize(int size);  // empties it
    void Clear() { readPos = writePos = 0; }
    int Size() const { return int(buffer.size()); }
    int Count() const { return writePos - readPos + (writePos < readPos ? Size() : 0); }
    int Room() const { return std::max(Size() - 1 - Count(), 0); }

    int Write(QByteArrayView bytes);  // the number stored
    QByteArray Read(int max);
    void Skip(int count);
    // Both leave the bytes in the ring. PeekPtr gives nil unless all of them lie in one piece.
    QByteArray ReadAt(int offset, int max) const;
    const char* PeekPtr(int offset, int count) const;

private:
    QByteArray buffer;
    int readPos = 0, writePos = 0;
};
