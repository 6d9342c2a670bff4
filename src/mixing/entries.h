// What the two mixing libraries export and the records that they are given. A plant may bring libraries of its own, so
// the records are fixed to the byte. Blocks fill them as copies: no field of a block lies in one.
#pragma once

#include <cstddef>
#include <cstdint>

#include "mixing/slurry.h"

// How a component takes part in a blend.
enum TUseMode : std::uint8_t {
    umNotUsed,
    umDosed,     // gives a dose
    umFull,      // is drained completely
    umReceiver,  // takes the doses; what it holds is part of the blend
};

// What a calculation answers. A failure changes no record.
enum TMixingCode : std::uint8_t {
    mixDone,
    mixNoVolume,
    mixUnexplained,  // ours never answer it
    mixNegativeDeviation,
    mixNoSolution,
};

// A technological card. An oxide is limited when its upper bound lies above its lower one, a modulus when its deviation
// is not 0.
struct TTechCardRecord {
    TOxides LB = {}, HB = {};
    float KH = 0, P = 0, N = 0;
    float DevKH = 0, DevP = 0, DevN = 0;
};
static_assert(sizeof(TTechCardRecord) == 80);

// ── "blend_mixing", of the basin manager and the programs

#pragma pack(push, 1)
struct TBlendRecord {
    TUseMode UseMode = umNotUsed;
    float Volume = 0;           // m³ that go into the blend
    float MinVolume = 0;        // the least dose
    float AvailableVolume = 0;  // the largest dose; of the receiver, the largest blend; in a flow, the sum of the doses
    float RESERV = 0;
    float Density = 0, Humidity = 0, WetMass = 0, DryMass = 0;
    float Oxides[AllOxides.size()] = {};
    float Kh = 0, P = 0, N = 0;
    float MinCriterion = 0;    // the part of the card's deviations that the blend needs, 0..1
    float MinX = 0, MaxX = 0;  // the share of a dose in the blend

    TSlurry Slurry() const {
        TSlurry slurry{Density, Humidity, {}, Kh, P, N};
        for (const TOxide oxide : AllOxides) slurry.Oxides[oxide] = Oxides[oxide];
        return slurry;
    }
    void SetSlurry(const TSlurry& slurry) {
        Density = slurry.Dens, Humidity = slurry.Wet;
        for (const TOxide oxide : AllOxides) Oxides[oxide] = slurry.Oxides[oxide];
        Kh = slurry.KH, P = slurry.P, N = slurry.N;
    }
};
#pragma pack(pop)
static_assert(sizeof(TBlendRecord) == 85 && offsetof(TBlendRecord, Oxides) == 33);

// The records 0..count-1 are the components and get their doses; the record behind them gets the blend. The card may
// be nil.
using TBlendEntry = std::uint8_t(TBlendRecord* records, std::int32_t count, const TTechCardRecord* card);

struct TBlendMixingEntries {
    TBlendEntry* MixBlend = nullptr;              // the blend of the volumes as they are
    TBlendEntry* OptBlendCorrection = nullptr;    // a portion for a receiver
    TBlendEntry* OptFlowCorrection = nullptr;     // a flow
    TBlendEntry* OptFurneceCorrection = nullptr;  // batching
};

// ── "mixing", of the basin complex. It keeps its pointers and arrays once for the whole process.

// A raw slurry basin.
struct TPoolRecord {
    float SinkableVolume = 0, MinSinkVolume = 0, Capacity = 0, ReservedVolume = 0;
    float Dens = 0, Wet = 0;
    float Reserved[2] = {};
    TOxides Oxides = {};
    float KH = 0, P = 0, N = 0;
    float OptCrit = 0, CarbonateValue = 0, T = 0;
    float VDose = 0, VDoseReal = 0, VStop = 0;
    float DVcur = 0, Inflow = 0, Outflow = 0;
    std::int32_t DLcnt = 0;
    float LCalc = 0;
    std::uint8_t HasResult = 0;
    std::uint8_t ALeak = 0, AVHH = 0, AVCHH = 0, AVCHCPLX = 0, ALSLA = 0, HmState = 0, CanAcceptSludge = 0;

    TSlurry Slurry() const { return {Dens, Wet, Oxides, KH, P, N}; }
    void SetSlurry(const TSlurry& slurry) {
        Dens = slurry.Dens, Wet = slurry.Wet, Oxides = slurry.Oxides;
        KH = slurry.KH, P = slurry.P, N = slurry.N;
        CarbonateValue = float(0.786 * Oxides[oxCa] + 1.1 * Oxides[oxMg]);
    }
};
static_assert(sizeof(TPoolRecord) == 124 && offsetof(TPoolRecord, Oxides) == 32 &&
              offsetof(TPoolRecord, HasResult) == 116);

constexpr int PoolCount = 13;      // pointers that PutPoolsPtr is given; nil where there is no basin
constexpr int BlendPoolCount = 9;  // the first so many may be components: the length of both arrays

using TPoolBlendEntry = std::uint8_t(std::int32_t resultPool);

struct TMixingEntries {
    std::uint8_t (*PutPoolsPtr)(TPoolRecord* const* pools) = nullptr;  // 0: refused
    TUseMode* (*GetBlendCompUseMode)() = nullptr;
    float* (*GetBlendV)() = nullptr;
    void (*PutTCardPtr)(const TTechCardRecord* card) = nullptr;
    TPoolBlendEntry* MixBlend = nullptr;     // the blend of the volumes in the array
    TPoolBlendEntry* MixOptBlend = nullptr;  // finds the volumes and leaves them there
};
