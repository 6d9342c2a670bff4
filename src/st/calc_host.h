// A block that carries programs: a calculator with one, a step of a sequence with several over one list of parameters.
// The project compiler asks it what to compile and gives its references back.
#pragma once

#include "st/calc.h"

struct TStProgram {
    TCalc* Calc = nullptr;
    TSTType Kind = stFB;
    QString Fault = {};  // what comes before an error of this program
    bool MayBeEmpty = false;
};

class TCalcHost {
public:
    virtual ~TCalcHost() = default;

    virtual std::vector<TStProgram> Programs() = 0;
    // What parameter 0, the result, is to a program; stFB when there is none.
    virtual TSTType ResultType() { return Programs().front().Kind; }
    // The first parameters, which the block itself fixes, from the result on; 0 for an empty one. Those that the
    // programs name follow them.
    virtual std::vector<TFBAddr> OwnParams() = 0;
    virtual void Recompiled() {}  // before the references are bound anew
};
