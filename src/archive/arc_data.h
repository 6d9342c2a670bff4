// What a read of the hour archive gives: the project as it was at the start, and every event of the asked time.
#pragma once

#include <memory>
#include <vector>

#include <QByteArray>

#include "exchange/package.h"

class TFB;

// One value of one field, as the master server noted it.
struct TArcEvent {
    TDateTime Time = 0;  // of the time mark before it
    quint16 GlobalId = 0;
    quint16 Size = 0;  // bytes of the value
    quint8 FieldIndex = 0;
    quint8 EventType = 0;  // 0..15, as FieldAccessCategory tells it
    quint32 Value = 0;     // up to four bytes; a longer value begins here in the pool
};

// A time through which the server wrote without a break. Of what lies between two stretches the archive knows nothing.
// Where its clock was put back a new one begins, which lies over those before.
struct TArcStretch {
    static constexpr TDateTime Slack = 1.0 / (24 * 60);  // how far behind the clock a running server's files may be

    TDateTime From = 0, To = 0;
    size_t FirstEvent = 0;
    // In the same hour as the stretch before, what was known there holds until an event says otherwise.
    bool SameHour = false;
    // Else the values at its beginning, of those fields that the read's filter names; also those that changed last at a
    // time behind the end of the read, before the clock was put back.
    std::vector<TFieldItem> Slice = {};
    // And those of them that the server did not archive then: the slice has their values at its moment, no more.
    std::vector<std::pair<quint16, quint8>> Unarchived = {};
};

// Archives hold hundreds of thousands of events, nearly all with a value of a few bytes, so none has memory of its own.
class TArcReadData {
public:
    QByteArray InitSection;         // of the first hour that was read
    TFieldsDataBuff Slice;          // all values at its beginning, in the numbers of the events
    std::vector<TArcEvent> Events;  // in the order of the files; an hour that the clock repeated comes twice
    std::vector<TArcStretch> Stretches;
    std::vector<std::shared_ptr<TFB>> Former;  // that only earlier projects had; their numbers follow the project's

    void AddEvent(TDateTime time, quint16 globalId, quint8 fieldIndex, quint8 eventType, QByteArrayView value);
    void AddEvents(TArcReadData&& more);
    QByteArrayView Value(const TArcEvent& event) const;
    void Done() { *this = {}; }

private:
    std::vector<char> pool;
};
