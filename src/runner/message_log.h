// The messages on the operator's alarm list, oldest first: which of the new ones join it, when one ends, and when one
// may go. TMessGrid (runner/message_grid.h) shows them.
//
// A plant in trouble sends thousands of messages, so a new one is compared with the last of its own source and not with
// the whole list.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "exchange/messages.h"

class TMessageLog {
public:
    using TMessPtr = std::shared_ptr<TMessInfo>;
    enum TVerdict {
        mvKnown,   // the source said the same before
        mvHidden,  // news, but of a level that is not shown
        mvTaken,
    };

    quint8 ShowMask = 0;  // bit k: messages of level k are shown
    int Current = -1;     // the message that the operator looks at; follows it when others come and go

    TVerdict Add(const TMessPtr& message);  // ends earlier messages of its source that say something else
    void End(int i, TDateTime time);
    bool Cleanup();  // removes acknowledged messages that need no more attention; true when there were any

    int Count() const { return int(messages.size()); }
    const TMessPtr& operator[](int i) const { return messages.at(size_t(i)); }
    int IndexOf(const TMessPtr& message) const;  // -1: it has gone
    int ActiveCount() const;
    bool HasUnacknowledged() const;          // among the active ones
    int FindUnacknowledged(int from) const;  // the first one at or after `from`, else before it, else -1

private:
    struct TSource {
        TMessInfo* Last = nullptr;
        std::vector<TMessInfo*> Active;
    };
    TSource& SourceOf(const TMessInfo& m) { return sources[quint32(m.FBNumber) << 8 | m.FieldIndex]; }
    void Enter(TMessInfo& m);

    std::vector<TMessPtr> messages;
    std::unordered_map<quint32, TSource> sources;
};
