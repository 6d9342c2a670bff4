// The clock of the plant is set while it is served. What counts for a shift and for an hour is the time that has really
// gone by.
#include <gtest/gtest.h>

#include "base/pattern.h"
#include "blocks/register.h"
#include "engine/registry.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"

namespace {

const char plant[] = R"(
controller K1
 aggregate A
  Shifts : PShift
   @shift 20:00 8:00
   @shift 8:00 20:00)";

TDateTime At(int day, int hour, int minute = 0) {
    return JoinDateTime({2008, 3, day, hour, minute});
}

struct TChange {
    TDateTime Clock;
    int Minutes;  // until the next one
};

// When shifts have ended, by the clock, and how many minutes lay between the ends of the accounting interval.
QString Lived(std::initializer_list<TChange> changes) {
    const TSteppedClock clock;
    TProject project;
    project.SimulateOnSU = true;
    BuildPlant(project, QString::fromUtf8(plant).split(u'\n'), u"clock"_s);
    std::optional<TPlantCycle> cycle;
    QStringList ends, intervals;
    int minutes = 0;
    for (const TChange& change : changes) {
        SetCachedNow(change.Clock);
        if (!cycle) cycle.emplace(project);
        for (int i = 0; i < change.Minutes; ++i, ++minutes) {
            cycle->Step();
            if (project.ShiftEnd) ends << FormatDateTime(u"dd.hh:nn", CachedNow());
            if (project.TEPIntervalEnded) intervals << QString::number(std::exchange(minutes, 0));
            TSteppedClock::Tick += 6000;
        }
    }
    return ends.join(u' ') + u" | "_s + intervals.mid(0, 4).join(u' ');
}

}  // namespace

TEST(Clock, AShiftEndsOnceAndAnHourLastsAnHourWhenTheClockIsSet) {
    if (AllFBTypes().empty()) RegisterBlocks();
    const TDateTime year = 366;
    EXPECT_EQ(Lived({{At(16, 7, 58), 4}, {At(16, 7, 59), 800}}), u"16.08:00 16.20:00 | 2 63 60 60") << "3 minutes back";
    EXPECT_EQ(Lived({{At(16, 7), 62}, {At(15, 22, 2), 1400}}), u"16.08:00 16.20:00 | 60 60 60 60") << "10 hours back";
    EXPECT_EQ(Lived({{At(16, 7), 62}, {At(15, 8, 2), 800}}), u"16.08:00 15.20:00 | 60 60 60 60") << "a day back";
    EXPECT_EQ(Lived({{At(16, 7), 62}, {At(9, 7, 59), 800}}), u"16.08:00 09.20:00 | 60 63 60 60") << "another date";
    EXPECT_EQ(Lived({{At(15, 9), 60}, {At(15, 21), 5}, {At(15, 10, 5), 700}}), u"15.20:00 | 60 60 60 60")
        << "11 hours ahead, and back";
    EXPECT_EQ(Lived({{At(15, 0, 5) - 8 * year, 15}, {At(15, 10, 15), 700}}), u"15.20:00 | 15 45 60 60")
        << "the battery was empty";
    EXPECT_EQ(Lived({{At(15, 19), 58}, {At(15, 20, 3), 800}}), u"15.20:03 16.08:00 | 58 57 60 60") << "it was slow";
    EXPECT_EQ(Lived({{At(15, 1), 120}, {At(15, 2), 200}}), u" | 60 60 60 60") << "the hour that comes twice";
}
