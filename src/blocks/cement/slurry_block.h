// The base of the blocks that hold slurry. It has the members of the analysis but no rows: each type declares them in
// its own order and words, so from outside a type they are numbered by FieldNo<&TSlurryFB::Ca, TRawSilo>().
#pragma once

#include "engine/fb.h"
#include "mixing/slurry.h"

class TSlurryFB : public TFBObj {
public:
    float Dens = 0, Wet = 0;
    float Ca = 0, Si = 0, Al = 0, Mg = 0, K = 0, S = 0, Fe = 0;
    float KH = 0, P = 0, N = 0;

    float& Oxide(TOxide oxide) { return *std::array{&Ca, &Si, &Al, &Mg, &K, &S, &Fe}[oxide]; }
    TSlurry Slurry() const { return {Dens, Wet, {Ca, Si, Al, Mg, K, S, Fe}, KH, P, N}; }

    // These store directly, not through SetFieldValue.
    void SetSlurry(const TSlurry& slurry) {
        Dens = slurry.Dens, Wet = slurry.Wet;
        for (const TOxide oxide : AllOxides) Oxide(oxide) = slurry.Oxides[oxide];
        KH = slurry.KH, P = slurry.P, N = slurry.N;
    }
    void CalcModuli() {
        TSlurry slurry = Slurry();
        slurry.CalcModuli();
        SetSlurry(slurry);
    }
};
