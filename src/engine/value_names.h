// The values that a field can take together with their names, for pick lists.
#pragma once

#include <vector>

#include <QString>

#include "engine/fb.h"

extern bool UseValueIdents;  // lists carry identifiers instead of names

struct TNamedValue {
    QString Name;
    quint32 Value;
    bool operator==(const TNamedValue&) const = default;
};

std::vector<TNamedValue> FillFieldValueNames(const TFB& fb, int n);
std::vector<TNamedValue> FillRefValueNames(const TDevice& dev, TFBAddr a);
