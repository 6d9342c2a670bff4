// The values that a field can take together with their names, for pick lists.
#pragma once

#include <vector>

#include <QString>

#include "engine/fb.h"

// Lists carry identifiers instead of names. Each thread has its own: a program may be compiled while a form lists
// names.
extern thread_local bool UseValueIdents;

struct TNamedValue {
    QString Name;
    quint32 Value;
    bool operator==(const TNamedValue&) const = default;
};

std::vector<TNamedValue> FillFieldValueNames(const TFB& fb, int n);
std::vector<TNamedValue> FillRefValueNames(const TDevice& dev, TFBAddr a);
