// Makes a change of several fields all or nothing: when an exception leaves the scope, the block's fields get back the
// values that they had. A tuning that its block cannot compute with is then not stored either. A workstation undoes
// nothing: it mirrors the plant, where a program may compute any value.
#pragma once

#include <QVarLengthArray>

#include "engine/fb.h"

class TFieldUndo {
public:
    explicit TFieldUndo(TFB& fb) : TFieldUndo(fb, 1, fb.FieldCount()) {}
    TFieldUndo(TFB& fb, int first, int last);
    TFieldUndo(const TFieldUndo&) = delete;
    ~TFieldUndo();

private:
    TFB& fb;
    const int exceptions = std::uncaught_exceptions();
    QVarLengthArray<std::pair<int, TFieldValue>, 64> kept;  // by the fields' numbers
};
