#include "archive/arc_data.h"

#include <cstring>
#include <limits>

#include "base/errors.h"
#include "base/text.h"

void TArcReadData::AddEvent(TDateTime time, quint16 globalId, quint8 fieldIndex, quint8 eventType,
                            QByteArrayView value) {
    TArcEvent event{time, globalId, quint16(value.size()), fieldIndex, eventType, 0};
    if (value.size() <= qsizetype(sizeof event.Value)) {
        std::memcpy(&event.Value, value.data(), size_t(value.size()));
    } else {
        if (pool.size() + value.size() > std::numeric_limits<quint32>::max())
            throw ERangeError(u"Слишком много данных в архиве"_s);
        event.Value = quint32(pool.size());
        pool.insert(pool.end(), value.begin(), value.end());
    }
    Events.push_back(event);
}

void TArcReadData::AddEvents(TArcReadData&& more) {
    if (Events.empty()) {  // mostly one hour is read, and it may have a million
        Events = std::move(more.Events);
        pool = std::move(more.pool);
        return;
    }
    for (const TArcEvent& e : more.Events) AddEvent(e.Time, e.GlobalId, e.FieldIndex, e.EventType, more.Value(e));
}

QByteArrayView TArcReadData::Value(const TArcEvent& event) const {
    if (event.Size <= sizeof event.Value) return {reinterpret_cast<const char*>(&event.Value), event.Size};
    return {pool.data() + event.Value, event.Size};
}
