#include <gtest/gtest.h>

#include "base/ticks.h"

namespace {

// A clock that stands until a test moves it.
quint32 machine = 0;
struct Ticks : testing::Test {
    Ticks() {
        TickSource = [] { return machine; };
    }
    ~Ticks() override {
        SetTimeScale(0);
        TickSource = SystemTick;
    }
};

TEST_F(Ticks, TimerRunsOverTheWrapAndStands) {
    TTickTimer t;
    machine = 0x7FFFFFF0;
    t.Start();
    machine = 0x10;
    EXPECT_EQ(t.Elapsed(), 0x20u);
    t.Adjust(0x10);
    EXPECT_EQ(t.Elapsed(), 0x10u);
    t.Stop();
    machine = 1000;
    EXPECT_EQ(t.Elapsed(), 0x10u);
    t.StartAt(500);
    EXPECT_EQ(t.Elapsed(), 500u);
    t.Reset();
    t.Adjust(30);
    EXPECT_FALSE(t.Running());
    EXPECT_EQ(t.Elapsed(), 30u);
}

TEST_F(Ticks, ScaledClockGoesOnFromWhereItStands) {
    machine = 100;
    SetTimeScale(2);
    EXPECT_EQ(TickSource(), 100u);
    machine = 110;
    EXPECT_EQ(TickSource(), 120u);
    SetTimeScale(4);
    machine = 120;
    EXPECT_EQ(TickSource(), 160u);
    SetTimeScale(-1);
    EXPECT_EQ(TickSource(), 120u);
}

TEST_F(Ticks, DateAndSecondsFollowTheTicks) {
    machine = TickMask - 49;
    SetCachedNow(39522.5);
    TSecondPulse seconds;
    seconds.Reset();
    seconds.NextCycle();
    EXPECT_TRUE(seconds.Flag);
    machine = (machine + 99) & TickMask;
    seconds.NextCycle();
    EXPECT_FALSE(seconds.Flag);
    machine += 2;
    seconds.NextCycle();
    EXPECT_TRUE(seconds.Flag);
    machine += 98;
    seconds.NextCycle();
    EXPECT_FALSE(seconds.Flag);
    machine += 100 * 3600 * 24;
    EXPECT_EQ(CachedNowText(), u"16.03.2008 12:00:01");
    for (int i = 0; i < 4; ++i) {
        machine = (machine + 100u * 3600 * 24 * 90) & TickMask;
        CachedNow();
    }
    EXPECT_EQ(CachedNowText(), u"11.03.2009 12:00:01") << "the ticks have begun anew meanwhile";
}

TEST(Time, SplitsByTheMillisecond) {
    const TDateTime hourEnd = 39522 + 8 / 24.0;  // a little less than 8:00 in binary
    EXPECT_EQ(SplitDateTime(hourEnd).Hour, 8);
    const TCivilTime before = SplitDateTime(-1.25);
    EXPECT_EQ(before.Day, 29);
    EXPECT_EQ(before.Hour, 6);
    EXPECT_EQ(JoinDateTime({1899, 12, 29, 6}), -1.25);
    EXPECT_EQ(DayOfWeek(39522.5), 6);
    for (double wild : {1e300, -1e300, double(INFINITY), double(NAN), 1e9})
        EXPECT_TRUE(IsCivilDate(SplitDateTime(wild).Year, SplitDateTime(wild).Month, SplitDateTime(wild).Day)) << wild;
}

TEST(Time, StampsOfSettingsFiles) {
    EXPECT_EQ(DayNumber1980(1980, 1, 1), 1);
    EXPECT_EQ(DayNumber1980(1984, 1, 1), 1462);
    EXPECT_EQ(DayNumber1980(1981, 1, 1), DayNumber1980(1980, 12, 31));
    EXPECT_EQ(UtcSecondsStamp(1748779200), 0x556D9AC0u);  // 01.06.2025 12:00:00
}

}  // namespace
