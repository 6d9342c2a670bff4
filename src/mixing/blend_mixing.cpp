// The entries of libblend_mixing.so: blend records in, blend records out.
#include "mixing/blend.h"

namespace {

std::vector<TBlendComponent> ComponentsOf(const TBlendRecord* records, int count) {
    std::vector<TBlendComponent> components;
    for (int i = 0; i < count; ++i) {
        const TBlendRecord& r = records[i];
        components.push_back({r.UseMode, r.Slurry(), r.Volume, r.MinVolume, r.AvailableVolume, r.MinX, r.MaxX});
    }
    return components;
}

// Without a problem the volumes are mixed as they are.
std::uint8_t Calculate(TBlendRecord* records, int count, const TTechCardRecord* card,
                       std::optional<TBlendProblem> problem) {
    if (!records || count < 0) return mixNoSolution;
    const std::vector<TBlendComponent> components = ComponentsOf(records, count);
    const TBlendAnswer answer = problem ? OptimiseBlend(components, card, *problem) : MixComponents(components);
    if (answer.Code != mixDone) return answer.Code;

    for (int i = 0; i < count; ++i)
        if (records[i].UseMode == umDosed) records[i].Volume = answer.Volumes[size_t(i)];
    TBlendRecord& blend = records[count] = {};
    blend.Volume = float(answer.Mix.Volume());
    blend.WetMass = float(answer.Mix.WetMass());
    blend.DryMass = float(answer.Mix.DryMass());
    blend.SetSlurry(answer.Slurry);
    blend.MinCriterion = answer.Criterion;
    return mixDone;
}

}  // namespace

#pragma GCC visibility push(default)
extern "C" {

TBlendEntry MixBlend, OptBlendCorrection, OptFlowCorrection, OptFurneceCorrection;

std::uint8_t MixBlend(TBlendRecord* records, std::int32_t count, const TTechCardRecord* card) {
    return Calculate(records, count, card, std::nullopt);
}
std::uint8_t OptBlendCorrection(TBlendRecord* records, std::int32_t count, const TTechCardRecord* card) {
    return Calculate(records, count, card, bpPortion);
}
std::uint8_t OptFlowCorrection(TBlendRecord* records, std::int32_t count, const TTechCardRecord* card) {
    return Calculate(records, count, card, bpFlow);
}
// Batching is a flow whose receiver is empty.
std::uint8_t OptFurneceCorrection(TBlendRecord* records, std::int32_t count, const TTechCardRecord* card) {
    return Calculate(records, count, card, bpFlow);
}
}
#pragma GCC visibility pop
