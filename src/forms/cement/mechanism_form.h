#pragma once

#include "blocks/cement/basins/basin_names.h"
#include "blocks/cement/basins/mechanism.h"
#include "forms/cement/state_rows.h"
#include "forms/core/fb_props.h"

// A watched mill or pump: whether it runs.
class TMechStProp final : public TFbProps {
    void Build() override {
        AddStateRow(Page(pgStatus), u"  Текущее состояние"_s, BasinResetSet, [this] {
            return bool(FB<TMechSt>().XT);
        }).Of({&FB<TMechSt>().XT});
    }
};
