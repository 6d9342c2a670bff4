// A calculator with fields of its own, which the project defines: a field with a reference is a local name for a field
// of another block.
#pragma once

#include "blocks/calc/calc_block.h"
#include "engine/data_container.h"

class TFBDataCalc : public TFBType<TFBDataCalc, TCalcBlock<TFBData>> {
public:
    static TTypeDesc Describe() { return {{fkVector, 23}, fbLink | fbInitRefsOnData}; }
    bool LinksFields() const override { return true; }
    const TRefInfo* RefInfo(int n) const override;
    void Serve() override;

protected:
    void FieldCountChanging(int n) override;
};
