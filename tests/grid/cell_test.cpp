#include <cmath>

#include "grid/model/collate.h"
#include "grid/model/search.h"
#include "support.h"

TEST(Cell, ReadsAsItWasTyped) {
    TItemOrder order;
    TColumnData& column = order.AddColumn(cdtEnum, u"C"_s, u"C"_s);
    column.EnumValues = {u"Вкл"_s, u"Выкл"_s, u"Да"_s, u"Дальний"_s};
    const struct {
        TCellDataType Type;
        QString Typed, Shown;  // an error text begins with "!"
    } cases[] = {
        {cdtInt, u"42"_s, u"42"_s},
        {cdtInt, u"4294967295"_s, u"4294967295"_s},
        {cdtInt, u"-1"_s, u"!Неверное целое положительное число \"-1\""_s},
        {cdtInt, u"1x"_s, u"!Неверное целое число \"1x\""_s},
        {cdtSignedInt, u"-17"_s, u"-17"_s},
        {cdtSignedInt, u"4294967295"_s, u"!Неверное целое число \"4294967295\""_s},
        {cdtHex, u"1F"_s, u"$001F"_s},
        {cdtHex, u"$FFFFFFFF"_s, u"$FFFFFFFF"_s},
        {cdtHex, u"-1"_s, u"!Неверное целое число \"$-1\""_s},
        {cdtIntPair, u"3.12"_s, u"3.12"_s},
        {cdtIntPair, u"3.5"_s, u"3.05"_s},
        {cdtIntPair, u"3"_s, u"3"_s},
        {cdtIntPair, u"3.-1"_s, u"!Неверное целое положительное число \"-1\""_s},
        {cdtIntPair, u"70000"_s, u"!Неверное целое число \"70000\""_s},
        {cdtDouble, u"3,25"_s, u"3,25"_s},
        {cdtDateTime, u"04.03.2024 5:06"_s, u"04.03.2024 05:06:00"_s},
        {cdtDate, u"04.03.2024"_s, u"04.03.2024"_s},
        {cdtEnum, u"вк"_s, u"Вкл"_s},
        {cdtEnum, u"выкл "_s, u"Выкл"_s},
        {cdtEnum, u"да"_s, u"Да"_s},
        {cdtEnum, u"в"_s, u"!Неоднозначное значение перечислимого типа: в"_s},
        {cdtEnum, u"1"_s, u"!Неверное значение перечислимого типа: 1"_s},
        {cdtLongString, u""_s, u""_s},
    };
    for (const auto& c : cases) {
        column.DataType = c.Type;
        QString shown;
        try {
            const TCellData cell = column.TextToData(c.Typed, russian);
            shown = column.GetCellText(cell, russian);
            EXPECT_EQ(column.KeyTextToCellData(column.CellDataToKeyText(cell)), cell) << c.Typed;
        } catch (const EError& e) {
            shown = u'!' + e.Message;
        }
        EXPECT_EQ(shown, c.Shown) << c.Typed;
    }
    column.Options |= coEditAllowNumbers;
    column.DataType = cdtEnum;
    EXPECT_EQ(column.TextToData(u"1"_s, russian), TCellData(1, cdtEnum));
    EXPECT_EQ(column.GetCellText({7, cdtEnum}, russian), u"7");
}

TEST(Cell, MomentsNearTheEpochAndKeys) {
    EXPECT_EQ(CellToText({0.5, cdtDateTime}, {}, russian), u"12:00:00");
    EXPECT_EQ(CellToText({-1.5, cdtDateTime}, {}, russian), u"29.12.1899 12:00:00");
    EXPECT_EQ(CellToText({0.0, cdtDate}, {}, russian), u"");
    const TCellData time = TextToCell(u"10:30"_s, cdtDateTime, russian);
    EXPECT_EQ(std::floor(time.Float()), std::floor(Now()));
    EXPECT_EQ(CellToKey({1.5, cdtDouble}), u"000000003FF80000");
    EXPECT_EQ(CellToKey(TIntPair{1, 5}), u"65541");
    EXPECT_EQ(CellToKey(TIntPair{1, TIntPair::NoMinor}), u"131071");
    EXPECT_EQ(CellToKey(TIntPair{0x8000, 0}), u"-2147483648");
}

TEST(Cell, HandlersMayUseTheStandardConversion) {
    TItems list({});
    TColumnData& level = list.Column(1);
    level.OnDataToString = [&](const TCellData& c, const TLocale& l) { return level.DataToText(c, l) + u'!'; };
    level.OnStringToData = [&](const QString& s, TCellDataType t, const TLocale& l) {
        return level.TextToDataOfType(s.chopped(1), t, l);
    };
    EXPECT_EQ(level.GetCellText(level.TextToData(u"ав!"_s, russian), russian), u"Авария!");
}

TEST(Search, FindsAMomentAsItIsShown) {
    TItems list(std::vector<TItem>(50));
    TDateTime t = JoinDateTime({2024, 3, 4, 6, 0, 0, 0});
    for (TItem& item : list.Data) item.Value = t += 1237 / 86'400'000.0;  // sums, as a clock makes them
    TColumnData& time = list.Column(2);
    time.DataType = cdtDateTime;
    time.DateFormat = u"dd.mm.yyyy hh:nn:ss.zzz"_s;
    for (int item = 1; item < 50; ++item)
        EXPECT_EQ(SearchColumn(time, time.GetDisplayText(item, russian), false, true, 0, russian), item);
}

TEST(Collate, WordsOrderLikeTheComparison) {
    const QString sorted[] = {u""_s,
                              u" x"_s,
                              u"-1"_s,
                              u"1"_s,
                              u"10"_s,
                              u"2"_s,
                              u"abcdefg"_s,
                              u"Abcdefgh"_s,
                              u"abcdefghi"_s,
                              u"b"_s,
                              u"Еж"_s,
                              u"Ёж"_s,
                              u"жук"_s,
                              u"Мотор 12345678"_s,
                              u"мотор 12345679"_s,
                              u"Ящик"_s,
                              u"\u03B1"_s,
                              u"中"_s};
    const auto words = [](const QString& s) {
        std::vector<quint64> w;
        AppendTextKey(s, w);
        return w;
    };
    for (size_t i = 0; i < std::size(sorted); ++i)
        for (size_t k = 0; k < std::size(sorted); ++k) {
            const int order = CompareTexts(sorted[i], sorted[k]);
            EXPECT_EQ(order < 0, i < k) << sorted[i] << " / " << sorted[k];
            EXPECT_EQ(order == 0, i == k) << sorted[i] << " / " << sorted[k];
            EXPECT_EQ(words(sorted[i]) < words(sorted[k]), i < k) << sorted[i] << " / " << sorted[k];
        }
    EXPECT_EQ(CompareTexts(u"НАСОС", u"насос"), 0);
}

TEST(Search, FindsWhatTheTextMeans) {
    TItems list({{u"Мельница"_s, 0, 1.5, {3, 1}}, {u"Насос 1"_s, 2, -2, {4, 0}}, {u"насос 2"_s, 1, 7, {3}}});
    TColumnData& time = list.AddColumn(cdtDateTime, u"Time"_s, u"Время"_s);
    time.OnGetCellData = [](int i) {
        return TCellData(JoinDateTime({2024, 3, 4 + i / 2, 14, 4 + i, 59, 999}));  // 14:04, 14:05, next day 14:06
    };
    const struct {
        int Column;
        QString Text;
        int From, Found;
        QString Said;
    } cases[] = {
        {0, u"насос"_s, 0, 1, {}},
        {0, u"насос"_s, 1, 2, {}},
        {0, u"мель"_s, 0, -1, u"Искомая строка найдена только в текущей ячейке"_s},
        {0, u"осос"_s, 0, -1, u"Искомая строка не найдена"_s},
        {1, u"ав"_s, 0, 1, {}},
        {2, u"-2"_s, 0, 1, {}},
        {2, u"x"_s, 0, -1, u"Неверная строка для поиска \"x\": Неверное число \"x\""_s},
        {3, u"3"_s, 0, 2, {}},
        {3, u"3"_s, 2, 0, {}},
        {3, u""_s, 0, -1, u"Не удалось определить значение для поиска"_s},
        {4, u"14:05"_s, 0, 1, {}},
        {4, u"14:06"_s, 0, -1, u"Искомая строка не найдена"_s},  // another day
        {4, u"05.03.2024"_s, 0, 2, {}},
        {4, u"29.12.1899"_s, 0, -1,
         u"Неверная строка для поиска \"29.12.1899\": '29.12.1899' is not a valid date and time"_s},
    };
    for (const auto& c : cases) {
        TScript script;
        EXPECT_EQ(SearchColumn(list.Column(c.Column), c.Text, false, true, c.From, russian), c.Found) << c.Text;
        EXPECT_EQ(script.Said.join(u'|'), c.Said) << c.Text;
    }
    EXPECT_FALSE(list.Column(3).HasSearchText());
    EXPECT_EQ(list.Column(0).SearchStatus().History, (QStringList{u"осос"_s, u"мель"_s, u"насос"_s}));
    TScript script;
    EXPECT_EQ(SearchColumn(list.Column(0), u"Насос"_s, true, true, 0, russian), 1);
    EXPECT_EQ(FindNext(list.Column(0), 1, russian), -1);
}
