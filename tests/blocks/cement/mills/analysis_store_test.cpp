#include "blocks/cement/mills/analysis_store.h"

#include <gtest/gtest.h>

namespace {

struct AnalysisStore : testing::Test {
    AnalysisStore() {
        store.SetTotalMass(origin.Silo, 100);
        store.SetValue(origin.Silo, origin.Kind, 2);
    }

    float MeanAfter(float mass, float value) {
        store.AddPortion(origin, mass);
        store.ApplyAnalysis(origin, value);
        return store.Value(origin.Silo, origin.Kind);
    }

    const TAnalysCalc::TOrigin origin{.Silo = 7, .Mill = 9, .Kind = akGypsum};
    TAnalysCalc store;
};

TEST_F(AnalysisStore, ACorrectedMassKeepsTheMeanBetweenItsValues) {
    store.ChangeMass(origin.Silo, 100, 50);
    EXPECT_NEAR(MeanAfter(10, 3), 2.1667, 1e-4);
    store.ChangeMass(origin.Silo, 70, 0);  // more than is accounted for
    EXPECT_FLOAT_EQ(MeanAfter(10, 4), 4);
    store.UndoAnalysis(origin);
    EXPECT_EQ(store.Value(origin.Silo, origin.Kind), 0);
}

TEST_F(AnalysisStore, TakingBackAfterACorrectionGivesNoNegativeMean) {
    const float mean = MeanAfter(10, 3);
    store.ChangeMass(origin.Silo, 110, 11);
    store.UndoAnalysis(origin);
    EXPECT_EQ(store.Value(origin.Silo, origin.Kind), mean);

    store.ApplyAnalysis(origin, 3);
    const float again = store.Value(origin.Silo, origin.Kind);
    store.ChangeMass(origin.Silo, 11, 5);  // half of that portion has left
    store.UndoAnalysis(origin);
    EXPECT_EQ(store.Value(origin.Silo, origin.Kind), again);
}

TEST_F(AnalysisStore, ATracePortionIsNone) {
    EXPECT_EQ(MeanAfter(0.005f, 50), 2);
    EXPECT_FALSE(store.HasAnalysed(origin));
}

TEST_F(AnalysisStore, AFinalAnalysisLeavesNothingToTakeBack) {
    MeanAfter(10, 3);
    store.AddPortion(origin, 5);
    store.SetValue(origin.Silo, origin.Kind, 2.5f);
    EXPECT_FALSE(store.UndoAnalysis(origin));
    EXPECT_FALSE(store.FirstWaiting(origin));
}

}  // namespace
