#pragma once

#include "blocks/calc/calc_block.h"
#include "blocks/drives/control_unit.h"

// A control unit without wires of its own: a program computes its key, readiness, fault and end positions from any
// fields of the plant, and does what its directive asks for.
class TCalcUlu final : public TFBType<TCalcUlu, TCalcBlock<TUlu>> {
public:
    TBool LS, RS, AL;
    TBool TempBool;
    qint16 TempInt = 0;
    qint32 TempLong = 0;

    static TTypeDesc Describe();
    void InitRefs() override;
    void Serve() override;
    void ServeStartMode() override;

protected:
    void ServeUnit() override;
};
