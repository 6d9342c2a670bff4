// The field "ID" of basins and silos: the block's GlobalId, which archives and reports take as its key.
#pragma once

#include "engine/fb.h"

// M is a quint16 that holds a copy, so that no write to the field can move the block in the project's index.
template <auto M>
TFieldRow GlobalIdField(const QString& caption, const QString& name = u"ID"_s) {
    TFieldRow row = F<M>(name, caption, dtStatus);
    row.At = [](TFB& fb) -> void* {
        return &(static_cast<typename TMemberOf<decltype(M)>::Class&>(fb).*M = fb.GlobalId());
    };
    return row;
}
