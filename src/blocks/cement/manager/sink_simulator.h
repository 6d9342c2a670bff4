// Stands in for the level meters of basins, so that a project runs without the works: what the open vertical basins
// drain is shared among the open horizontal ones. It changes no basin; one follows when its meter is an output here.
#pragma once

#include <array>

#include "engine/fb.h"

class THorSilo;
class TVertSilo;

class TShlamSinkSimulator final : public TFBType<TShlamSinkSimulator, TFB> {
public:
    static constexpr size_t Channels = 10;  // of either kind

    std::array<float, Channels> SSLMVB = {}, SSLMHB = {};  // the readings that it gives
    float SSCurDeltaVol = 0;                               // m³ in the last second
    TBool SSSwitched;                                      // while it is off, it passes the real readings on
    quint8 SSNOpenedHB = 0;

    std::array<TVertSilo*, Channels> V = {};
    std::array<THorSilo*, Channels> H = {};
    std::array<TIn<float>, Channels> LMV, LMH;  // the real readings

    static TTypeDesc Describe();
    void Serve() override;

private:
    bool Fills(size_t channel) const;
    void PassRealReadings();
    void FlowForASecond();
};
