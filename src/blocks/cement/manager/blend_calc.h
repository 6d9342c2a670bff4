// The door to the library "blend_mixing" for the basin manager and for programs: components in, doses and their blend
// out, and on request a text file that tells both. It is used by the thread of the cycle only.
#pragma once

#include <optional>
#include <vector>

#include "mixing/entries.h"

class TFB;

enum TCalcType : std::uint8_t { calcNone, calcMix, calcPortion, calcFlow, calcBatching };

// What a calculation may answer beside the library's own codes (TMixingCode).
enum TBlendCode : std::uint8_t {
    blendNoLibrary = 100,
    blendUnknownType = 101,
    blendException = 105,
    blendNoFreeVariant = 110,
    blendBadComponent = 130,
};

struct TSiloInfo {
    TFB* Silo = nullptr;  // nil: no block stands for it. Holds only until references are bound anew.
    TBlendRecord Data = {};
};

struct TCalcParam {
    TCalcType CalcType = calcNone;
    std::vector<TSiloInfo> Args = {};
    std::optional<TTechCardRecord> TechCard = {};
    TBlendRecord Result = {};
};

class TBlendCalc {
public:
    static constexpr int MaxArgs = 25;

    bool IsAvailable();  // loads the library if need be
    void Unload() { library.reset(); }
    // After a failure the result is zero and the arguments are as they were. Too many arguments throw.
    std::uint8_t Calc(TCalcParam& param, bool log);

private:
    std::uint8_t CallLibrary(TCalcParam& param) const;

    std::optional<TBlendMixingEntries> library;
};

TBlendCalc& BlendCalc();
