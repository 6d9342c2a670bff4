// The core of both mixing libraries: what a blend of given volumes is, and which doses make it meet a card.
#pragma once

#include <vector>

#include "mixing/entries.h"

struct TBlendComponent {
    TUseMode Use = umNotUsed;
    TSlurry Slurry;
    float Volume = 0;  // of a dose, only when the blend is mixed as it is
    float LeastDose = 0;
    float Available = 0;  // the largest dose; of the receiver, the largest blend; in a flow, the sum of all doses
    float LeastShare = 0, MostShare = 1;

    bool TakesPart() const { return Use == umDosed || Use == umFull || Use == umReceiver; }
};

enum TBlendProblem {
    bpPortion,  // the least addition that corrects the receiver; every dose is 0 or at least its least
    bpFlow,     // doses of any size with a given sum
};

struct TBlendAnswer {
    TMixingCode Code = mixNoSolution;
    std::vector<float> Volumes = {};  // one a component; 0 of those that take no part
    TSlurryMix Mix = {};
    TSlurry Slurry = {};
    float Criterion = 0;  // the part of the card's deviations that the blend needs
};

TBlendAnswer MixComponents(const std::vector<TBlendComponent>& components);

// Ends after about 200 ms of its own processor time with the best that it has found. Any number of threads may call it
// at once.
TBlendAnswer OptimiseBlend(const std::vector<TBlendComponent>& components, const TTechCardRecord* card,
                           TBlendProblem problem);
