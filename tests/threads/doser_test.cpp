// The thread of a doser's driver shares its port with the cycle, and goes whenever it is told to.
#include <gtest/gtest.h>

#include "support/doser_plant.h"

TEST(DoserThread, SharesItsPortWithTheCycleAndEndsInTheMiddleOfARequest) {
    for (int round = 0; round < 6; ++round) {
        TDoserPlant plant;
        ASSERT_TRUE(plant.Await([&] { return plant.Driver.FBIntegr > 0; }));
        plant.Order(dcStart);
        ASSERT_TRUE(plant.Await([&] { return plant.Driver.S1; }));
        plant.Order(dcReinitialise);
        ASSERT_TRUE(plant.Settle());
        EXPECT_EQ(plant.Instrument.Taken.count("f0k"), 1);

        // From here on the thread would wait for a day. The cycle goes on, and the port is destroyed before the driver.
        plant.Driver.Limits.Answer = std::chrono::hours(24);
        plant.Order(dcReinitialise);
        plant.Line.FarEnd->Sent.clear();
        ASSERT_TRUE(plant.Until([&] {
            const TProjectDataLock locked(plant.Project);
            return !plant.Line.FarEnd->Sent.empty();
        }));
        for (int cycle = 0; cycle < 100; ++cycle) plant.Step();
        if (round % 2) continue;
        const TProjectDataLock locked(plant.Project);  // for which the thread is waiting too
        plant.Driver.Aggregate()->SetMember(plant.Driver.Index, nullptr);
    }
}
