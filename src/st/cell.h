// One value of the plant as a program refers to it: whose it is, which field, how it is held and where. Compiled code
// never sees the pointer: it names the cell by its number and every access is checked against the kind.
#pragma once

#include "engine/field_types.h"

struct TCell {
    TFB* FB = nullptr;
    quint8 Field = 0;  // 0: the whole block
    TStorage Kind = fdtUnknown;
    void* Value = nullptr;  // by Kind: TBool, quint8 ... float, QString, TFB*; none for a whole block

    explicit operator bool() const { return FB || Value; }
};
