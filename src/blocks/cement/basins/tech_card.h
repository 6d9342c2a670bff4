// A technological card: the ranges of the oxides and the target moduli that a slurry has to meet. Cards are the rows of
// a table from which the operator chooses one.
#pragma once

#include "engine/fb.h"
#include "mixing/entries.h"

constexpr TFBKey kyTechCard{fkCement, 5};

struct TBCTechCard final : TFBType<TBCTechCard, TFB> {
    float CaLB = 0, SiLb = 0, AlLB = 0, MgLB = 0, KLB = 0, SLB = 0, FeLB = 0;
    float CaHB = 0, SiHB = 0, AlHB = 0, MgHB = 0, KHB = 0, SHB = 0, FeHB = 0;
    float prKH = 0, prP = 0, prN = 0;
    float DevKH = 0, DevP = 0, DevNN = 0;

    static TTypeDesc Describe();
    std::span<const TTableColumn> GetTableRef() const override;
    TTechCardRecord Record() const;
};
