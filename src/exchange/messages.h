// Messages for the operator: an alarm field changed. Runner's viewer shows them, ends them when the alarm does and
// sounds them until they are acknowledged.
#pragma once

#include <deque>

#include "base/datetime.h"
#include "engine/field_value.h"

constexpr int MessLevelCount = 7;
extern const char16_t* const MessLevelNames[MessLevelCount];  // "Не задан", "Норма", …, "Аварийный"

struct TMessInfo {
    TDateTime StartTime = 0, EndTime = 0;  // 0: it lasts
    quint8 Level = 0;
    QString AgrName, FBName, Text;
    quint16 FBNumber = 0;  // with FieldIndex the source
    quint8 FieldIndex = 0;
    TFieldValue Value;
    bool Acknowledged = false;
    QString SoundFile;
    bool Loop = false;

    bool Active() const { return EndTime == 0 && Level >= 2 && Level <= 7; }
};

struct TMessList : std::deque<TMessInfo> {
    int ActiveCount() const;
};
