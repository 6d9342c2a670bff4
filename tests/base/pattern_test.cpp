#include "base/pattern.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

const TLocale russian{u',', u';', u"dd.mm.yyyy"_s};

TEST(Pattern, Numbers) {
    const struct {
        QStringView Pattern;
        double Value;
        QStringView Text;
    } cases[] = {
        {u"0.00", 12.345, u"12.35"},
        {u"0.00", -0.001, u"0.00"},
        {u"####0.00", 0.5, u"0.50"},
        {u"0.##", 5, u"5"},
        {u"0.##", 5.126, u"5.13"},
        {u".00", 12.3, u"12.30"},
        {u"#.##", 0.05, u".05"},
        {u"00", 7, u"07"},
        {u"0", 2.5, u"3"},
        {u"0", 0.5, u"1"},
        {u"0.0", 3.25, u"3.3"},
        {u"#", 0, u""},
        {u",0.#", 1234567.89, u"1,234,567.9"},
        {u"#,##0.####", -1234.5, u"-1,234.5"},
        {u"#,##0.####", 999, u"999"},
        {u"#####0.00####", 1.23456789, u"1.234568"},
        {u"0.00000", 1e-7, u"0.00000"},
        {u"0.0 \"т/ч\"", 5, u"5.0 т/ч"},
        {u"000-00", 12345, u"123-45"},
        {u"0.0;(0.0);ноль", -2.5, u"(2.5)"},
        {u"0.0;(0.0);ноль", 0, u"ноль"},
        {u"0.0;(0.0);ноль", -0.01, u"ноль"},
        {u"0.0;;-", -2, u"-2.0"},
        {u"0.00E+00", 12345, u"1.23E+04"},
        {u"0.0e-0", 0.012, u"1.2e-2"},
        {u"", 0.1f, u"0.100000001490116"},
        {u"0.00", 1e18, u"1E18"},
        {u"0.00", 99.999, u"100.00"},
        {u"0.00", 1e15, u"1000000000000000.00"},
    };
    for (const auto& c : cases) EXPECT_EQ(FormatFloat(c.Pattern, c.Value), c.Text) << c.Value;
    EXPECT_EQ(FormatFloat(u",0.00", 1234.5, russian), u"1\u00A0234,50"_s);
    EXPECT_EQ(FormatFloat(u"0.00", NAN), u"NAN"_s);
}

TEST(Pattern, FixedAndGeneral) {
    EXPECT_EQ(FormatFixed(123456.789, 7, 2), u"123456.80"_s);
    EXPECT_EQ(FormatFixed(-0.004, 7, 2, russian), u"0,00"_s);
    EXPECT_EQ(FormatFixed(12.345, 5, 2), u"12.35"_s);
    EXPECT_EQ(FormatFixed(123456789, 7, 2), u"1.234568E8"_s);
    EXPECT_EQ(FormatFixed(0, 7, 2), u"0.00"_s);
    EXPECT_EQ(FormatGeneral(-1234.5, 15, russian), u"-1234,5"_s);
    EXPECT_EQ(FormatGeneral(0.00001), u"0.00001"_s);
    EXPECT_EQ(FormatGeneral(0.0000015), u"1.5E-6"_s);
    EXPECT_EQ(FormatGeneral(1e20), u"1E20"_s);
    EXPECT_EQ(FormatGeneral(100000), u"100000"_s);
}

TEST(Pattern, NumbersComeBack) {
    EXPECT_EQ(ParseFloat(u" -2,5e3 ", russian), -2500.0);
    EXPECT_EQ(ParseFloat(u".5"), 0.5);
    for (const QStringView bad :
         std::initializer_list<QStringView>{u"", u"nan", u"inf", u"1,5", u"0x1F", u"1 000", u"1e999", u"1-2", u"5 т"})
        EXPECT_FALSE(ParseFloat(bad)) << bad;
    EXPECT_FALSE(ParseFloat(u"1.5", russian));
}

TEST(Pattern, Moments) {
    const TDateTime t = JoinDateTime({2008, 3, 5, 14, 7, 9, 40});
    const struct {
        QStringView Pattern, Text;
    } cases[] = {
        {u"dd.mm.yyyy hh:nn:ss.zzz", u"05.03.2008 14:07:09.040"},
        {u"dd-mm-yyyy hh:mm:ss", u"05-03-2008 14:07:09"},
        {u"d MMM yyyy hh:mm mm", u"5 мар 2008 14:07 03"},
        {u"dd-mmm-yyyy h:nn:ss", u"05-мар-2008 14:07:09"},
        {u"ddd, dddd mmmm yy", u"Ср, среда Март 08"},
        {u"ddmmyyyyhhnnss", u"05032008140709"},
        {u"h:nn am/pm 'в' \"час\"", u"2:07 pm в час"},
        {u"c | ddddd | t", u"05.03.2008 14:07:09 | 05.03.2008 | 14:07"},
    };
    for (const auto& c : cases) EXPECT_EQ(FormatDateTime(c.Pattern, t), c.Text);
}

TEST(Pattern, TypedMoments) {
    const auto at = [](int y, int m, int d, int h = 0, int n = 0, int s = 0, int z = 0) {
        return JoinDateTime({y, m, d, h, n, s, z});
    };
    const int year = SplitDateTime(Now()).Year;
    const struct {
        QStringView Text;
        TDateTime From, To;
    } cases[] = {
        {u"12.05.2020", at(2020, 5, 12), at(2020, 5, 13)},
        {u"1-2-08 10", at(2008, 2, 1, 10), at(2008, 2, 1, 10, 59, 59, 999)},
        {u"3.4", at(year, 4, 3), at(year, 4, 4)},
        {u"14:05", at(1899, 12, 30, 14, 5), at(1899, 12, 30, 14, 5, 59, 999)},
        {u" 12.05.2020  9:30:15.5", at(2020, 5, 12, 9, 30, 15, 5), at(2020, 5, 12, 9, 30, 15, 5)},
        {u"12:30 am", at(1899, 12, 30, 0, 30), at(1899, 12, 30, 0, 30, 59, 999)},
    };
    for (const auto& c : cases) {
        const auto range = ParseDateRange(c.Text);
        ASSERT_TRUE(range) << c.Text;
        EXPECT_EQ(range->From, c.From) << c.Text;
        EXPECT_EQ(range->To, c.To) << c.Text;
    }
    for (const QStringView bad : std::initializer_list<QStringView>{u"", u"31.02.2020", u"24:00", u"10:60",
                                                                    u"12.05.2020 x", u"13 pm", u"5/6/2020", u"abc"})
        EXPECT_FALSE(ParseDateRange(bad)) << bad;
    EXPECT_EQ(ParseDateTime(u"5/6/2020", {u'.', u',', u"m/d/yyyy"_s}), at(2020, 5, 6));
}

}  // namespace
