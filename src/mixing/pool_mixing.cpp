// The entries of libmixing.so: the caller lends its basins and a card, fills two arrays, and gets the blend in one of
// the basins. All of that exists once, so callers take turns.
#include <algorithm>

#include "mixing/blend.h"

namespace {

TPoolRecord* const* lentPools = nullptr;
const TTechCardRecord* lentCard = nullptr;
TUseMode poolUseModes[BlendPoolCount];
float poolVolumes[BlendPoolCount];

// An optimisation takes the volumes from the basins: the caller fills the array only for a plain blend.
TBlendComponent ComponentOf(int i, bool optimal) {
    const TPoolRecord* pool = lentPools[i];
    if (!pool) return {};
    const TUseMode use = poolUseModes[i];
    if (!optimal) return {use, pool->Slurry(), poolVolumes[i]};
    if (use == umReceiver) return {use, pool->Slurry(), pool->SinkableVolume, 0, pool->Capacity};
    const float free = std::max(pool->SinkableVolume - pool->ReservedVolume, 0.f);
    return {use, pool->Slurry(), free, pool->MinSinkVolume, free};
}

std::uint8_t Calculate(int resultPool, bool optimal) {
    TPoolRecord* result = lentPools && resultPool >= 0 && resultPool < PoolCount ? lentPools[resultPool] : nullptr;
    if (!result) return mixNoSolution;
    std::vector<TBlendComponent> components;
    for (int i = 0; i < BlendPoolCount; ++i) components.push_back(ComponentOf(i, optimal));
    const TBlendAnswer answer = optimal ? OptimiseBlend(components, lentCard, bpPortion) : MixComponents(components);
    if (answer.Code != mixDone) return answer.Code;

    std::ranges::copy(answer.Volumes, poolVolumes);
    result->SinkableVolume = float(answer.Mix.Volume());
    result->SetSlurry(answer.Slurry);
    result->OptCrit = answer.Criterion;
    result->HasResult = 1;
    return mixDone;
}

}  // namespace

#pragma GCC visibility push(default)
extern "C" {

TPoolBlendEntry MixBlend, MixOptBlend;

std::uint8_t PutPoolsPtr(TPoolRecord* const* pools) {
    lentPools = pools;
    return pools != nullptr;
}
TUseMode* GetBlendCompUseMode() {
    return poolUseModes;
}
float* GetBlendV() {
    return poolVolumes;
}
void PutTCardPtr(const TTechCardRecord* card) {
    lentCard = card;
}
std::uint8_t MixBlend(std::int32_t resultPool) {
    return Calculate(resultPool, false);
}
std::uint8_t MixOptBlend(std::int32_t resultPool) {
    return Calculate(resultPool, true);
}
}
#pragma GCC visibility pop
