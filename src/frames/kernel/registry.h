// The classes that frame files may name, and the palette from which the designer places them.
#pragma once

#include <span>

#include "frames/kernel/properties.h"

using TClasses = std::vector<const TClassInfo*>;
TClasses ElementClasses();  // all of elements/, listed in elements/classes.cpp

const TClassInfo* FindClass(QStringView name);  // null when nothing of that name is made yet
void RegisterClass(const TClassInfo& info);     // of another room or of a plug-in
void UnregisterClass(const TClassInfo& info);

// Every class that an engineer can place, in the order of the palette; a page holds the rows that name it. Rows stand
// here before their class is made: FindClass tells.
struct TPaletteRow {
    const char* ClassName;
    const char16_t* Page;
    const char16_t* Caption;
    bool IsSelectable = true;  // the data source is listed, but is no element to select
};
std::span<const TPaletteRow> Palette();
const TPaletteRow* FindPaletteRow(QStringView className);
