#include "base/shift_list.h"

#include <gtest/gtest.h>

#include "base/pattern.h"
#include "base/ticks.h"

namespace {

TShiftList Shifts(std::initializer_list<std::pair<int, int>> hours) {
    TShiftList list;
    for (const auto& [begin, end] : hours) list.Add({begin / 24.0, end / 24.0});
    return list;
}
TDateTime At(int hour, int minute = 0) {
    return JoinDateTime({2008, 3, 15, hour, minute});
}

TEST(ShiftList, FindsTheShiftOfAMoment) {
    const TShiftList day = Shifts({{8, 16}, {16, 0}, {0, 8}});
    for (int h = 0; h < 24; ++h) EXPECT_EQ(day.IndexOfTime(At(h, 30)), h < 8 ? 2 : h < 16 ? 0 : 1) << h;
    EXPECT_EQ(day.FindShift(At(16)), &day.GetShift(0));
    EXPECT_TRUE(TShiftList::InShift(day.GetShift(1), At(16)));
    EXPECT_EQ(day.IndexOfTime(At(16)), -1);
    EXPECT_EQ(day.NearestShift(At(16)), 0);
    EXPECT_EQ(day.PreviousShiftIndex(At(9)), 2);

    const TShiftList gaps = Shifts({{8, 12}, {22, 6}});
    EXPECT_EQ(gaps.FindShift(At(7)), nullptr);
    EXPECT_EQ(gaps.PreviousShiftIndex(At(7)), 1);
    EXPECT_EQ(gaps.PreviousShiftIndex(At(15)), 0);
    EXPECT_EQ(Shifts({}).PreviousShiftIndex(At(7)), -1);
    EXPECT_EQ(Shifts({}).NearestShift(At(7)), -1);
}

// The interval must hold the moment, and stepping must neither skip nor repeat one, whatever shift stands first.
TEST(ShiftList, StepsFromShiftToShift) {
    const TTickSource before = TickSource;
    TickSource = [] { return quint32(0); };
    const auto text = [](const TShiftList& l) {
        const TDateRange r = l.CurrentInterval();
        return FormatDateTime(u"dd hh-", r.From) + FormatDateTime(u"dd hh", r.To);
    };
    for (TShiftList list : {Shifts({{8, 20}, {20, 8}}), Shifts({{20, 8}, {8, 20}})}) {
        SetCachedNow(At(3));
        list.UpdateCurrent();
        EXPECT_EQ(text(list), u"14 20-15 08");
        for (const auto& expected : {u"15 08-15 20", u"15 20-16 08", u"16 08-16 20"}) {
            list.NextShift();
            EXPECT_EQ(text(list), expected);
        }
        for (const auto& expected : {u"15 20-16 08", u"15 08-15 20", u"14 20-15 08", u"14 08-14 20"}) {
            list.PrevShift();
            EXPECT_EQ(text(list), expected);
        }
        SetCachedNow(At(21));
        list.UpdateCurrent();
        EXPECT_EQ(text(list), u"15 20-16 08");
    }
    TShiftList three = Shifts({{24, 8}, {8, 16}, {16, 24}});
    three.UpdateCurrent(At(17));
    for (const auto& expected : {u"15 16-16 00", u"16 00-16 08"}) {
        EXPECT_EQ(text(three), expected);
        three.NextShift();
    }
    TickSource = before;
}

}  // namespace
