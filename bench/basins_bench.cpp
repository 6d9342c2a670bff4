// A blend of 25 components should be optimised in under 50 ms (99 of 100) and never take over 250 ms, since the basin
// manager and programs calculate inside the cycle. One cycle of a complex of eleven basins should take under 50 µs.
#include <benchmark/benchmark.h>
#include <ctime>

#include "blocks/cement/mixing_libraries.h"
#include "support/basin_plant.h"
#include "support/random_blend.h"

namespace {

// The argument is the least dose in m³; 0 is a flow. A knapsack spends the whole budget, so only its worst time has a
// limit. The counters are processor time.
void Blend(benchmark::State& state, bool knapsack) {
    const TBlendMixingEntries library = LoadBlendMixing().value();
    const bool flow = state.range(0) == 0;
    TBlendEntry* optimise = flow ? library.OptFlowCorrection : library.OptBlendCorrection;
    std::vector<double> times;
    int unsolved = 0;
    for (auto _ : state) {
        TRandomBlend blend(unsigned(times.size()), 25, float(state.range(0)), flow);
        if (knapsack) blend.MakeKnapsack();
        const std::clock_t start = std::clock();
        unsolved += optimise(blend.Records.data(), blend.Count(), &blend.Card) != mixDone;
        times.push_back(1000.0 * double(std::clock() - start) / CLOCKS_PER_SEC);
    }
    std::ranges::sort(times);
    state.counters["p99_ms"] = times[times.size() * 99 / 100];
    state.counters["worst_ms"] = times.back();
    state.counters["unsolved"] = unsolved;
}
BENCHMARK_CAPTURE(Blend, Feasible, false)->Arg(0)->Arg(12)->Arg(100)->Iterations(500)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Blend, Knapsack, true)->Arg(100)->Iterations(20)->Unit(benchmark::kMillisecond);

// In the middle of a dosing, and as if each cycle began a second: the one in which the levels are worked out.
void ComplexCycle(benchmark::State& state) {
    const TSteppedClock clock;
    TBasinPlant plant;
    plant.Run(40);
    plant.Row(1).UseMode = umFull;
    plant.Row(6).UseMode = umReceiver;
    TBasComplex& complex = plant.Complex();
    complex.Raise(vmStartDosing);
    plant.Run(60);
    plant.Project.Seconds.Flag = true;
    for (auto _ : state) {
        TSteppedClock::Tick += 100;
        complex.Serve();
    }
    if (plant.Row(1).Step != phAwaitDose) state.SkipWithError("no basin drains");
}
BENCHMARK(ComplexCycle)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
