// Basin complexes calculate while their basins move on, and share one library.
#include <gtest/gtest.h>

#include "blocks/operator/inputs.h"
#include "support/basin_plant.h"

TEST(BasinComplexes, TakeTurnsAtTheLibraryAndMayGoMeanwhile) {
    const TSteppedClock clock;
    TBasinPlant plants[2];
    plants[1].Row(1).MinSinkVolume = 150;
    for (TBasinPlant& plant : plants) plant.Run(40);
    for (size_t round = 1; round <= 10; ++round) {
        TBasinPlant replaced;
        replaced.Run(40);
        for (TBasinPlant* plant : {&plants[0], &plants[1], &replaced}) {
            plant->AskForDoses();
            plant->Run(1);
        }
        for (TBasinPlant& plant : plants) {
            plant.Run(11);
            plant.Complex().AwaitCalculation();
            plant.Run(1);
            ASSERT_EQ(plant.Messages, std::vector<int>(round, xmCalculated));
        }
        EXPECT_NEAR(BuiltInMember<TFBInpFP>(plants[0].Complex(), cxFirstDose)->EdVal, 140.165, 0.02);
        EXPECT_EQ(BuiltInMember<TFBInpFP>(plants[1].Complex(), cxFirstDose)->EdVal, 150);
    }
}
