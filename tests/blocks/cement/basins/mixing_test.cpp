// The library "blend_mixing", opened as the blocks open it. The other one is tried through the basin complex.
#include <gtest/gtest.h>

#include "blocks/cement/mixing_libraries.h"
#include "support/random_blend.h"

namespace {

struct TLimeCorrection {
    TBlendMixingEntries Library = LoadBlendMixing().value();
    TBlendRecord Records[3] = {{.UseMode = umDosed, .MinVolume = 12, .AvailableVolume = 300, .MaxX = 1},
                               {.UseMode = umReceiver, .Volume = 1200, .AvailableVolume = 2000, .MaxX = 1}};
    TBlendRecord &Dose = Records[0], &Receiver = Records[1], &Blend = Records[2];
    TTechCardRecord Card{.KH = 0.98f, .DevKH = 0.02f};

    TLimeCorrection() {
        Dose.SetSlurry({1.68f, 36, {46, 10.5f, 2.4f, 0, 0, 0, 1.9f}});
        Receiver.SetSlurry({1.62f, 39, {42.5f, 13.9f, 3.1f, 0, 0, 0, 2.4f}});
    }
    int Optimise() { return Library.OptBlendCorrection(Records, 2, &Card); }
    QByteArray Bytes() const { return {reinterpret_cast<const char*>(Records), sizeof Records}; }
};

TEST(Mixing, FindsTheLeastDoseThatComesClosest) {
    const struct {
        float Least, Dose, KH, Criterion;
    } cases[] = {{12, 140.165f, 0.98f, 0}, {150, 150, 0.9826f, 0.131f}};
    for (const auto& c : cases) {
        TLimeCorrection blend;
        blend.Dose.MinVolume = c.Least;
        ASSERT_EQ(blend.Optimise(), mixDone);
        EXPECT_NEAR(+blend.Dose.Volume, c.Dose, 0.01);
        EXPECT_NEAR(+blend.Blend.Volume, 1200 + c.Dose, 0.01);
        EXPECT_NEAR(+blend.Blend.Kh, c.KH, 1e-4);
        EXPECT_NEAR(+blend.Blend.MinCriterion, c.Criterion, 1e-3);
    }
}

TEST(Mixing, FillsAnEmptyReceiverAndJudgesABlendWithoutDoses) {
    TLimeCorrection empty;
    empty.Receiver.Volume = 0;
    empty.Card = {.KH = 1.4f, .DevKH = 0.05f};
    ASSERT_EQ(empty.Optimise(), mixDone);
    EXPECT_EQ(+empty.Dose.Volume, 300);

    TLimeCorrection full;
    full.Dose.UseMode = umFull, full.Dose.Volume = 150;
    ASSERT_EQ(full.Optimise(), mixDone);
    EXPECT_NEAR(+full.Blend.MinCriterion, 0.131, 1e-3);
}

TEST(Mixing, WeighsOxidesByDryMass) {
    TLimeCorrection blend;
    blend.Dose.Volume = 300;  // 322.56 t dry, beside the receiver's 1185.84 t
    ASSERT_EQ(blend.Library.MixBlend(blend.Records, 2, nullptr), mixDone);
    EXPECT_FLOAT_EQ(blend.Blend.DryMass, 1508.4f);
    EXPECT_FLOAT_EQ(blend.Blend.Density, 1.632f);
    EXPECT_FLOAT_EQ(blend.Blend.Humidity, (2448 - 1508.4f) / 2448 * 100);
    EXPECT_FLOAT_EQ(blend.Blend.Oxides[oxCa], (46 * 322.56f + 42.5f * 1185.84f) / 1508.4f);
    EXPECT_EQ(blend.Library.MixBlend(blend.Records, 0, nullptr), mixNoVolume);
}

TEST(Mixing, AFailureSaysWhyAndChangesNothing) {
    using T = TLimeCorrection;
    const struct {
        const char* Why;
        void (*Spoil)(T&);
        TMixingCode Code;
    } cases[] = {
        {"the least dose is too much", [](T& b) { b.Dose.MinVolume = 250; }, mixNoSolution},
        {"an impossible card", [](T& b) { b.Card.LB[oxCa] = 47, b.Card.HB[oxCa] = 50; }, mixNoSolution},
        {"no room", [](T& b) { b.Receiver.AvailableVolume = 1250; }, mixNoSolution},
        {"the share is too small", [](T& b) { b.Dose.MaxX = 0.03f; }, mixNoSolution},
        {"an infinite oxide", [](T& b) { b.Dose.Oxides[oxSi] = INFINITY; }, mixNoSolution},
        {"a card that is no number", [](T& b) { b.Card.KH = NAN; }, mixNoSolution},
        {"a negative deviation", [](T& b) { b.Card.DevN = -1; }, mixNegativeDeviation},
        {"nothing to mix", [](T& b) { b.Receiver.Volume = b.Dose.AvailableVolume = 0; }, mixNoVolume},
    };
    for (const auto& c : cases) {
        T blend;
        c.Spoil(blend);
        const QByteArray before = blend.Bytes();
        EXPECT_EQ(blend.Optimise(), c.Code) << c.Why;
        EXPECT_EQ(blend.Bytes(), before) << c.Why;
    }
    T blend;
    EXPECT_EQ(blend.Library.OptBlendCorrection(blend.Records, 2, nullptr), mixNoSolution);
    blend.Dose.AvailableVolume = -800;
    EXPECT_EQ(blend.Library.OptFlowCorrection(blend.Records, 2, &blend.Card), mixNoVolume);
}

// The law is written out here, so that the library is not checked by its own arithmetic.
void ExpectWithinLimits(const TRandomBlend& blend, bool flow) {
    const auto within = [](double least, double value, double most) {
        const double slack = 1e-4 * std::max(value, 0.1);
        EXPECT_TRUE(value >= least - slack && value <= most + slack) << least << " " << value << " " << most;
    };
    const std::span components(blend.Records.data(), size_t(blend.Count()));
    const TBlendRecord& receiver = components.back();
    double volume = 0, dry = 0, c[AllOxides.size()] = {};
    for (const TBlendRecord& r : components) {
        const double mass = r.Volume * r.Density * (1 - r.Humidity / 100.0);
        volume += r.Volume, dry += mass;
        for (const TOxide o : AllOxides) c[o] += r.Oxides[o] * mass;
    }
    const double total = flow ? volume - receiver.Volume : volume;
    for (const TBlendRecord& r : components.first(components.size() - 1)) {
        if (flow) within(r.AvailableVolume, total, r.AvailableVolume);
        if (!flow && r.Volume != 0) within(r.MinVolume, r.Volume, r.AvailableVolume);
        within(r.MinX, r.Volume / total, r.MaxX);
    }
    if (!flow) within(1, total, receiver.AvailableVolume);

    const TTechCardRecord& card = blend.Card;
    const double t = blend.Records.back().MinCriterion;
    within(0, t, 0.901);  // the drawn doses need no more
    for (const TOxide o : AllOxides) within(card.LB[o], c[o] / dry, card.HB[o]);
    within(card.KH - t * card.DevKH, (c[oxCa] - 1.65 * c[oxAl] - 0.35 * c[oxFe]) / (2.8 * c[oxSi]),
           card.KH + t * card.DevKH);
    within(card.P - t * card.DevP, c[oxAl] / c[oxFe], card.P + t * card.DevP);
    within(card.N - t * card.DevN, c[oxSi] / (c[oxAl] + c[oxFe]), card.N + t * card.DevN);
}

TEST(Mixing, RandomFeasibleBlendsMeetEveryLimit) {
    const TBlendMixingEntries library = LoadBlendMixing().value();
    for (unsigned seed = 0; seed < 120; ++seed) {
        SCOPED_TRACE(seed);
        const bool flow = seed % 3 == 0;
        TRandomBlend blend(seed, 2 + int(seed % 24), 12, flow);
        TBlendEntry* optimise = !flow      ? library.OptBlendCorrection
                                : seed % 4 ? library.OptFlowCorrection
                                           : library.OptFurneceCorrection;
        ASSERT_EQ(optimise(blend.Records.data(), blend.Count(), &blend.Card), mixDone);
        ExpectWithinLimits(blend, flow);
    }
}

}  // namespace
