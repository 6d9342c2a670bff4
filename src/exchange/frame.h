// What travels between the master server and a workstation: a header of 20 bytes (command, length, the sender's plant
// time, checksum of these 16 bytes) and its payload.
#pragma once

#include <memory>
#include <span>

#include "base/bytes.h"
#include "base/datetime.h"

enum TCommand : qint32 {
    cmProject = 1,  // a workstation asks for the project image
    cmPing = 3,
    cmChanges = 4,  // the server tells what changed
    cmReady = 5,    // a workstation has all it needs and wants changes
    cmSlice = 6,    // every value
    cmWrite = 7,    // a workstation writes fields and references
};
// How a peer introduces itself, in the payload of cmProject and cmReady.
enum TPeerKind : quint8 {
    pkClient,
    pkSlave,
    pkFollows,  // a workstation that is told of changes
    pkPolls,    // a workstation that asks for every value each time
};
constexpr qint32 MaxCommand = 11;
constexpr int FrameHeaderSize = 20;
constexpr qint32 MaxPayload = 256 << 20;  // no project comes near; a larger number is damage

struct TNetFrame {
    qint32 Command = 0;
    TDateTime Time = 0;
    QByteArrayView Payload;
};

// Its message is the line for the log; the link ends with it, since nobody can tell where the next frame begins.
class ENetFrame : public EError {
    using EError::EError;
};

std::array<char, FrameHeaderSize> FrameHeader(qint32 command, qsizetype size, TDateTime time);

// Cuts a stream of bytes into frames. The bytes are received into its own buffer and a payload is read there in place.
class TNetFrameReader {
public:
    std::span<char> Room();  // where the next bytes go
    void Received(size_t n) { end += n; }
    bool Next(TNetFrame& frame);  // its payload lives until the next Room

    qint32 LargestPayload = MaxPayload;  // a longer one ends the link before it is received

private:
    std::unique_ptr<char[]> buffer;
    size_t capacity = 0, begin = 0, end = 0;
    size_t wanted = FrameHeaderSize;  // length of the frame at begin, as far as known
};
