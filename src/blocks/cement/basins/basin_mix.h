// What a horizontal basin has received since its chemistry was last known: its own content and one component a dose.
#pragma once

#include <algorithm>
#include <vector>

#include "mixing/slurry.h"

class TRawSilo;

struct TBasInfo {
    TRawSilo* Basin = nullptr;
    TSlurry Slurry;
    double Volume = 0;      // as booked, or what the receiver itself held
    bool Selected = false;  // drained in advance: its analysis is still to come
    bool Prepared = false;  // its drain has ended
};

struct TBasInfos {
    std::vector<TBasInfo> Items;

    TBasInfo* FindByBasin(const TRawSilo* basin) {
        const auto found = std::ranges::find(Items, basin, &TBasInfo::Basin);
        return found == Items.end() ? nullptr : &*found;
    }
    bool AwaitsAnalyses() const { return std::ranges::any_of(Items, &TBasInfo::Selected); }
    bool AllPrepared() const { return std::ranges::all_of(Items, &TBasInfo::Prepared); }

    // What a basin has given stays when the basin is gone. If that was amid its dose, nobody knows how much it was, and
    // the receiver waits for an analysis of its own.
    void ForgetAllBut(const std::vector<TRawSilo*>& remaining) {
        for (TBasInfo& item : Items) {
            if (std::ranges::find(remaining, item.Basin) != remaining.end()) continue;
            item.Basin = nullptr;
            item.Selected |= !item.Prepared;
        }
    }

    // Nothing for a mix without volume or mass.
    std::optional<TSlurry> CalcMixture() const {
        TSlurryMix mix;
        for (const TBasInfo& item : Items) mix.Add(item.Slurry, item.Volume);
        return mix.Result();
    }
};
