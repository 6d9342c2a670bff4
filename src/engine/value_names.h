// The values that a field can take together with their names, for pick lists.
#pragma once

#include <vector>

#include <QString>

#include "engine/fb.h"

struct TNamedValue {
    QString Name;
    quint32 Value;
    bool operator==(const TNamedValue&) const = default;
};

// With idents by the names that programs write.
std::vector<TNamedValue> FillFieldValueNames(const TFB& fb, int n, bool idents = false);
std::vector<TNamedValue> FillRefValueNames(const TDevice& dev, TFBAddr a, bool idents = false);
