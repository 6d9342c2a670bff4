// Random blends that have a solution: doses are drawn first, and the card is laid around what they give.
#pragma once

#include <random>
#include <vector>

#include "mixing/entries.h"

struct TRandomBlend {
    std::vector<TBlendRecord> Records;  // the doses, the receiver, and room for the blend
    TTechCardRecord Card;

    int Count() const { return int(Records.size()) - 1; }

    // In a flow there are no least doses, and the doses have a given sum.
    TRandomBlend(unsigned seed, int count, float leastDose, bool flow) : Records(size_t(count + 1)) {
        std::mt19937 random(seed);
        const auto any = [&](float least, float most) { return std::uniform_real_distribution(least, most)(random); };
        std::vector<float> volumes;
        TSlurryMix mix;
        for (int i = 0; i < count; ++i) {
            TBlendRecord& r = Records[size_t(i)];
            const bool receiver = i == count - 1;
            r.SetSlurry(
                {any(1.55f, 1.75f),
                 any(34, 42),
                 {any(38, 48), any(9, 18), any(2, 4.5f), any(0.5f, 2), any(0.2f, 1), any(0.1f, 1), any(1.5f, 3.5f)}});
            r.UseMode = receiver ? umReceiver : umDosed;
            r.MinVolume = leastDose;
            r.AvailableVolume = leastDose + any(50, 400);
            r.Volume = receiver && seed % 4 ? any(200, 1500) : 0;
            volumes.push_back(receiver ? r.Volume : i == 0 || any(0, 1) < 0.3f ? any(leastDose, r.AvailableVolume) : 0);
            mix.Add(r.Slurry(), volumes.back());
        }
        const float added = float(mix.Volume() - volumes.back()), total = flow ? added : float(mix.Volume());
        for (int i = 0; i < count - 1; ++i) {
            TBlendRecord& r = Records[size_t(i)];
            const float share = volumes[size_t(i)] / total;
            r.MinX = any(0, 1) < 0.2f ? share / 2 : 0;
            r.MaxX = any(0, 1) < 0.2f ? std::min(share + 0.05f, 1.f) : 1;
            if (flow) r.AvailableVolume = added;
        }
        Records[size_t(count - 1)].AvailableVolume = float(mix.Volume()) + any(1, 500);

        const TSlurry blend = *mix.Result();
        for (const TOxide o : AllOxides) {
            Card.LB[o] = blend.Oxides[o] * any(0.9f, 0.995f);
            Card.HB[o] = blend.Oxides[o] * any(1.005f, 1.1f);
        }
        Card.DevKH = 0.02f, Card.DevP = 0.1f, Card.DevN = 0.1f;
        Card.KH = blend.KH + Card.DevKH * any(-0.9f, 0.9f);
        Card.P = blend.P + Card.DevP * any(-0.9f, 0.9f);
        Card.N = blend.N + Card.DevN * any(-0.9f, 0.9f);
    }

    // Doses of all or nothing and a narrow card: there may be no solution, and the search for one is long.
    void MakeKnapsack() {
        for (TBlendRecord& r : Records) r.AvailableVolume = r.MinVolume, r.MinX = 0, r.MaxX = 1;
        Records[size_t(Count() - 1)].AvailableVolume = 5000;
        Card.LB = Card.HB = {};
        Card.DevP = Card.DevN = Card.DevKH;
    }
};
