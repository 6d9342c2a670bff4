// One calculation of the library "mixing", away from the cycle. The basins move on meanwhile, so it works on copies.
#pragma once

#include <atomic>
#include <thread>

#include "mixing/entries.h"

// All that a calculation reads and writes.
struct TBlendJob {
    static constexpr int ResultPool = 10;  // row 11, the calculated basin

    int BasinCount = 0;
    std::array<TPoolRecord, PoolCount> Pools = {};
    std::array<TUseMode, BlendPoolCount> UseModes = {};
    std::array<float, BlendPoolCount> Volumes = {};
    TTechCardRecord Card = {};
};

// Whether the library takes these basins.
bool OfferPools(const TMixingEntries& library, const TBlendJob& job);

class TOptCalcThread {
public:
    // Starts at once. The destructor waits for the end.
    TOptCalcThread(const TMixingEntries& library, TPoolBlendEntry* entry, const TBlendJob& job);

    bool Terminated() const { return terminated; }
    void Wait() const { terminated.wait(false); }

    // The worker's until it has terminated.
    TBlendJob Job;
    std::uint8_t Result = mixNoSolution;

private:
    void Execute(const TMixingEntries& library, TPoolBlendEntry* entry);

    std::atomic<bool> terminated = false;
    std::jthread worker;  // last: it starts when the rest is made, and is joined before the rest goes
};
