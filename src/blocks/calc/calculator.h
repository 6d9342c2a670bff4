// Calculators: one program over the fields that it names, run in every cycle. The types differ in what the program
// yields.
#pragma once

#include "blocks/calc/calc_block.h"

class TFBCalc : public TCalcBlock<TFB> {
public:
    void Serve() override;
};

// A number, watched against four limits.
class TACV final : public TFBType<TACV, TFBCalc> {
public:
    float XT = 0, XBLL = 0, XBL = 0, XBH = 0, XBHH = 0;
    TBool XALL, XAL, XAH, XAHH;

    static TTypeDesc Describe();
    void Start() override;
    void Serve() override;
    void SetChildCount(int n) override { Assert(n == 0 || n == 1); }  // old projects say 1

protected:
    TSTType ProgramKind() const override { return stFloat; }
    int ResultField() const override { return FieldNo<&TACV::XT>(); }

private:
    void Watch();
};

// A condition.
class TDCV final : public TFBType<TDCV, TFBCalc> {
public:
    TBool XT;

    static TTypeDesc Describe();
    void Start() override;

protected:
    TSTType ProgramKind() const override { return stBoolean; }
    int ResultField() const override { return FieldNo<&TDCV::XT>(); }
};

// A list of statements.
class TSCV final : public TFBType<TSCV, TFBCalc> {
public:
    static TTypeDesc Describe() { return {{fkCalc, 8}, fbLink | fbInitRefsOnData}; }
    void Start() override;
};

// The relay lists of an old block of contactless control.
class TBHKU final : public TFBType<TBHKU, TFBCalc> {
public:
    static TTypeDesc Describe() { return {{fkCalc, 7}, fbLink | fbInitRefsOnData}; }
    void Start() override;

protected:
    TSTType ProgramKind() const override { return stRelayList; }
};
