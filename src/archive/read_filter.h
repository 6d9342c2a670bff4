// Which records a read of the hour archive delivers: chosen fields of chosen blocks, and chosen types of event.
#pragma once

#include <bitset>
#include <vector>

#include <QtGlobal>

class TArcReadFilter {
public:
    static constexpr quint16 UsualEventTypes = 0x3FFF;

    quint16 EventTypes = UsualEventTypes;  // bit n: events of type n

    // Until a field is added, every field is accepted.
    void Add(quint16 globalId, quint8 fieldIndex) {
        if (globalId >= ids.size()) ids.resize(globalId + 1u);
        ids[globalId][fieldIndex] = true;
    }
    void Clear() { *this = {}; }

    bool IsEmpty() const { return ids.empty(); }
    template <class F>
    void ForEach(F&& f) const {
        for (size_t id = 0; id < ids.size(); ++id)
            for (size_t field = 0; ids[id].any() && field < ids[id].size(); ++field)
                if (ids[id][field]) f(quint16(id), quint8(field));
    }
    bool Names(quint16 globalId, quint8 fieldIndex) const { return globalId < ids.size() && ids[globalId][fieldIndex]; }
    bool Accept(quint16 globalId, quint8 fieldIndex, quint8 eventType) const {
        return (ids.empty() || Names(globalId, fieldIndex)) && eventType < 16 && (EventTypes >> eventType & 1);
    }

private:
    std::vector<std::bitset<256>> ids;  // by GlobalId
};
