// The form of a technological card: its bounds and moduli in one list.
#pragma once

#include "forms/core/fb_props.h"

class TTabListGrid;

class TTechCardProps final : public TFbProps {
    void Build() override;
    void AddValueColumn();
    void StoreTyped(int field, const QString& text);

    TTabListGrid* grid = nullptr;
};
