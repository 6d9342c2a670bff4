// A grade of cement: the bands of its indicators and its density. Grades are the rows of a table that menus offer.
#pragma once

#include "engine/fb.h"

class TCementMark final : public TFBType<TCementMark, TFB> {
public:
    float R8L = 0, R8H = 0, R2L = 0, R2H = 0;  // residues on the sieves
    float SL = 0, SH = 0;                      // specific surface
    float SO3L = 0, SO3H = 0, SlagH = 0, SlagL = 0;
    float Dens = 0;  // t/m³, whatever its column says

    static TTypeDesc Describe();
    std::span<const TTableColumn> GetTableRef() const override;
};
