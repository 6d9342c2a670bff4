// A block that carries programs: a calculator with one, a step of a sequence with several over one list of parameters.
// The project compiler asks it what to compile and gives its references back.
#pragma once

#include "engine/fb.h"
#include "st/calc.h"

struct TStProgram {
    TCalc* Calc = nullptr;
    TSTType Kind = stFB;
    QString Fault = {};  // the prefix of this program's error messages
    bool MayBeEmpty = false;
};

class TCalcHost {
public:
    virtual ~TCalcHost() = default;

    virtual std::vector<TStProgram> Programs() = 0;
    // The type of parameter 0, the result; stFB when there is none.
    virtual TSTType ResultType() const = 0;
    // The first parameters, which the block itself fixes, from the result on; 0 for an empty one. Those that the
    // programs name follow them.
    virtual std::vector<TFBAddr> OwnParams() = 0;
    virtual void Recompiled() {}  // before the references are bound anew

    struct TBound {  // what a reference led to
        TSTType Type = stNone;
        bool Leads = false;
        bool operator==(const TBound&) const = default;
    };
    std::vector<TBound> Bound;  // when the references were last bound
};

inline bool IsSFCStep(const TFB& fb) {
    return fb.Is(kySequenceStep);
}
inline bool IsCalcFB(const TFB& fb) {
    return dynamic_cast<const TCalcHost*>(&fb) && !IsSFCStep(fb);
}
inline bool IsSTCalcFB(const TFB& fb) {  // with a list of statements, not one expression
    return IsCalcFB(fb) && dynamic_cast<const TCalcHost&>(fb).ResultType() == stFB;
}
