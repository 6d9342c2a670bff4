#include <QTemporaryDir>

#include "grid/files/mark_file.h"
#include "grid/files/order_settings.h"
#include "support.h"

namespace {

std::vector<TItem> Letters(const QString& names) {
    std::vector<TItem> items;
    for (QChar c : names) items.push_back({QString(c), int(items.size()) % 3, double(items.size()), {}});
    return items;
}

}  // namespace

TEST(Order, SortsByTwoColumnsAndTurnsWithoutComparing) {
    TItems list(Letters(u"dbeac"_s));  // levels 0 1 2 0 1
    int asked = 0;
    const auto get = list.Column(1).OnGetCellData;
    list.Column(1).OnGetCellData = [&](int i) { return ++asked, get(i); };
    list.SortByColumn(list.Column(0), true);
    EXPECT_EQ(list.Shown(), u"a b c d e");
    list.SortByColumn(list.Column(1), true);
    EXPECT_EQ(list.Shown(), u"a d b c e");
    EXPECT_EQ(asked, 5);
    list.SortByColumn(list.Column(1), false);
    EXPECT_EQ(list.Shown(), u"e c b d a");
    EXPECT_EQ(asked, 5);

    // What was cleared comes back with its second column.
    list.ClearSort(true);
    EXPECT_EQ(list.Shown(), u"d b e a c");
    list.SortByColumn(list.Column(1), true);
    EXPECT_EQ(list.PrevSortColumn(), &list.Column(0));
    EXPECT_EQ(list.Shown(), u"a d b c e");
}

TEST(Order, ValuesOfAllKinds) {
    TItems list({{u"Я"_s, 0, 10, {10}},
                 {u""_s, 0, -1, {2, 10}},
                 {u"ё"_s, 0, 0.5, {2}},
                 {u"Е"_s, 0, -20, {2, 1}},
                 {u"ж"_s, 0, 0, {2, 1}}});
    list.SortByColumn(list.Column(3), true);
    EXPECT_EQ(list.Shown(3), u"2 2.01 2.01 2.10 10");
    EXPECT_EQ(list.Shown(0), u"ё Е ж  Я");  // equal versions keep their order
    list.SortByColumn(list.Column(2), true);
    EXPECT_EQ(list.Shown(2), u"-20 -1 0 0.5 10");
    list.SortByColumn(list.Column(0), false);
    EXPECT_EQ(list.Shown(0), u"Я ж ё Е ");

    // A column whose values bring their own types: numbers together, whatever their sign; other kinds apart.
    TColumnData& mixed = list.AddColumn(cdtOwner, u"M"_s, u"M"_s);
    const TCellData values[] = {{5, cdtHex}, {u"x"_s, cdtString}, {-3, cdtSignedInt}, {}, {4000000000u, cdtInt}};
    mixed.OnGetCellData = [&](int i) { return values[i]; };
    mixed.OnDataToString = [](const TCellData& c, const TLocale& l) { return CellToText(c, {}, l); };
    list.SortByColumn(mixed, true);
    EXPECT_EQ(list.VisibleItems(), (std::vector<int>{3, 1, 2, 0, 4}));
}

TEST(Order, SortsManyAsTheComparisonDoes) {
    std::vector<TItem> items;
    quint32 seed = 1;
    const auto next = [&](quint32 n) { return (seed = seed * 1664525 + 1013904223) / 65536 % n; };
    const QString parts[] = {u"Мотор "_s, u"мотор подачи "_s, u"Клапан "_s, u"α"_s, u""_s, u"Ё"_s};
    for (int i = 0; i < 3000; ++i)
        items.push_back({parts[next(6)] + parts[next(6)] + QString::number(next(50)), 0, 0, {}});
    TItems list(items);
    for (bool up : {true, false}) {
        list.ClearSort(true);
        list.SortByColumn(list.Column(0), up);
        const auto& shown = list.VisibleItems();
        for (size_t i = 1; i < shown.size(); ++i) {
            const int order = list.Column(0).CompareItems(shown[i - 1], shown[i]);
            ASSERT_TRUE(order < 0 || (order == 0 && shown[i - 1] < shown[i])) << i;
        }
    }
}

TEST(Order, PeopleKeepTheirPlace) {
    TItems list(Letters(u"db"_s));
    list.SortByColumn(list.Column(0), true);
    for (QString s : {u"c"_s, u"a"_s}) list.Data.push_back({s, 0, 0, {}});
    list.AddItems(2);
    EXPECT_EQ(list.Shown(), u"b d c a");  // new items stay at the end ...
    list.Refresh();
    EXPECT_EQ(list.Shown(), u"a b c d");  // ... until the next sort
    list.Column(0).SetEditText(0, u"aa"_s, russian);
    EXPECT_EQ(list.Shown(), u"a b c aa");  // an edited row stays too
    EXPECT_EQ(list.SortColumn(), nullptr);
}

TEST(Order, ItemsOfSeveralRows) {
    TItems list(Letters(u"cab"_s));
    list.OnItemRows = [](int item) { return item == 1 ? 3 : 1; };
    list.SortByColumn(list.Column(0), true);
    EXPECT_EQ(list.RowCount(), 5);
    EXPECT_EQ(list.ItemOfRow(2), 1);
    EXPECT_EQ(list.SubRowOfRow(2), 2);
    EXPECT_EQ(list.RowOfItem(2), 3);
    EXPECT_EQ(list.RowOfItem(1, 1), 1);
    list.Data.push_back({u"d"_s, 0, 0, {}});
    list.AddItems(1);
    EXPECT_EQ(list.RowOfItem(3), 5);
    EXPECT_EQ(list.ItemOfRow(6), -1);
}

TEST(Order, FiltersNarrowAndComeOffSorted) {
    TItems list(Letters(u"dbeacf"_s));  // values 0..5, levels 0 1 2 0 1 2
    list.SortByColumn(list.Column(0), true);
    auto& level = static_cast<TGridEnumFilter&>(*list.Column(1).GetFilter());
    auto& value = static_cast<TGridRangeFilter&>(*list.Column(2).GetFilter());
    level.Apply({1, 2}, false, false);
    EXPECT_EQ(list.Shown(), u"b c e f");
    EXPECT_EQ(level.GetText({}), u"Предупреждение, Авария");
    value.Apply(u"4-1"_s, false, false);
    EXPECT_EQ(list.Shown(), u"b c e");
    EXPECT_EQ(value.GetText({}), u"1-4");
    EXPECT_EQ(list.NearestRowOfItem(3), 0);  // "a", hidden, would stand on top
    list.Data.push_back({u"aa"_s, 1, 2, {}});
    list.Data.push_back({u"ab"_s, 0, 2, {}});
    list.AddItems(2);
    EXPECT_EQ(list.Shown(), u"b c e aa");
    level.SetActive(false);
    EXPECT_EQ(list.Shown(), u"a aa ab b c e");

    list.AddMark(0, 0), list.AddMark(2, 0), list.AddMark(2, 1);
    EXPECT_TRUE(list.ShowMarked(true));
    EXPECT_EQ(list.Shown(), u"e");
    list.ClearAllFilters();
    EXPECT_EQ(list.Shown(), u"a aa ab b c d e f");
    EXPECT_FALSE(list.IsFiltered());
}

TEST(Filter, Conditions) {
    TItemOrder order;
    const struct {
        TCellDataType Type;
        QString Ranges;
        bool Invert;
        QString Passes, Fails;
    } cases[] = {
        {cdtDouble, u"-3--1,,7.5"_s, false, u"-2.5 -3 7.5"_s, u"0 2.5"_s},
        {cdtInt, u"1-5"_s, true, u"0 6"_s, u"1 5"_s},
        {cdtIntPair, u"9.0-9.17"_s, false, u"9.5 9.17"_s, u"9.18 9 10"_s},
        {cdtIntPair, u"9"_s, false, u"9 9.5 9.99"_s, u"8 10.1"_s},
        {cdtHex, u"8-0A,F0"_s, false, u"9 F0"_s, u"B 10"_s},
    };
    for (const auto& c : cases) {
        TColumnData& column = order.AddColumn(c.Type, u"C"_s, u"C"_s);
        auto& filter = static_cast<TGridRangeFilter&>(*column.GetFilter());
        filter.Apply(c.Ranges, false, c.Invert);
        for (const QString& v : c.Passes.split(u' ')) EXPECT_TRUE(filter.Test(column.TextToData(v, {}))) << v;
        for (const QString& v : c.Fails.split(u' ')) EXPECT_FALSE(filter.Test(column.TextToData(v, {}))) << v;
        EXPECT_FALSE(filter.Test({}));
        EXPECT_FALSE(c.Type == cdtDouble && filter.Test({std::nan(""), cdtDouble}));
        EXPECT_THROW(filter.ParseRanges(u"1,x-"_s), EGridError);
    }

    auto& time = static_cast<TGridDateTimeFilter&>(*order.AddColumn(cdtDateTime, u"T"_s, u"T"_s).GetFilter());
    const TDateTime ten = JoinDateTime({2024, 3, 4, 10, 0, 0, 0}), msec = 1.0 / 86'400'000;
    time.Apply({false, true, 0, ten}, true);
    EXPECT_TRUE(time.Test(ten + 500 * msec));
    EXPECT_FALSE(time.Test(ten + 1500 * msec));
    EXPECT_EQ(time.GetText(russian), u"от начала до 04.03.2024 10:00:00 и пустые");
    time.Apply({}, false);
    EXPECT_FALSE(time.Active());

    auto& text = static_cast<TGridStringFilter&>(*order.AddColumn(cdtString, u"S"_s, u"S"_s).GetFilter());
    text.Apply(u"НАС"_s, false, false);
    EXPECT_TRUE(text.Test(u"насос"_s));
    EXPECT_FALSE(text.Test(u"ананас"_s));
    text.Apply(u"нас"_s, true, true);  // everything passes
    EXPECT_FALSE(text.Active());
}

// The file that a person keeps: to the byte, and read back whole.
TEST(Filter, FileSurvives) {
    QTemporaryDir dir;
    const QString name = dir.filePath(u"ночь.flt"_s);
    TItems list(Letters(u"abc"_s));
    static_cast<TGridStringFilter&>(*list.Column(0).GetFilter()).Apply({}, true, false);
    static_cast<TGridEnumFilter&>(*list.Column(1).GetFilter()).Apply({0, 2}, false, false);
    static_cast<TGridRangeFilter&>(*list.Column(2).GetFilter()).Apply(u"0.5-1"_s, false, true);
    {
        TSettings file = IniFile(name, u"List", u',');
        SaveOrderSettings(list, file, gsFilters);
    }
    QFile file(name);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(),
              To1251(u"[List\\Filters\\Name]\r\nShowEmpty=1\r\nFilterHistoryCount=1\r\nFilterHistory0=\r\n"
                     u"ShowAllNotEmpty=0\r\nActive=1\r\n"
                     u"\r\n[List\\Filters\\Level]\r\nShowEmpty=0\r\nFilterHistoryCount=1\r\n"
                     u"FilterHistory0=Норма,Авария\r\nCount=2\r\nValue0=0\r\nValue1=2\r\nActive=1\r\n"
                     u"\r\n[List\\Filters\\Value]\r\nShowEmpty=0\r\nFilterHistoryCount=1\r\n"
                     u"FilterHistory0=0.5-1\r\nInvertFilter=1\r\nActive=1\r\n"));
    TItems other(Letters(u"abc"_s));
    other.Column(1).EnumValues = {u"Авария"_s, u"Норма"_s, u"Отладка"_s};
    other.Column(1).Options |= coSaveEnumAsString;
    LoadOrderSettings(other, IniFile(name, u"List"), gsFilters);
    EXPECT_EQ(static_cast<TGridEnumFilter&>(*other.Column(1).Filter()).Values, (std::vector<int>{1, 0}));
    const auto& text = static_cast<TGridStringFilter&>(*other.Column(0).Filter());
    EXPECT_TRUE(text.Active() && text.ShowEmpty && text.Text.isEmpty());
    EXPECT_EQ(other.Column(2).Filter()->GetText({}), u"0.5-1");
}

TEST(Filter, MeansTheSameAfterLoading) {
    QTemporaryDir dir;
    TSettings file = IniFile(dir.filePath(u"a.flt"_s));
    TItems list(Letters(u"abc"_s));
    list.Column(1).Options |= coSaveEnumAsString;
    auto& level = static_cast<TGridEnumFilter&>(*list.Column(1).GetFilter());
    level.Apply({0, 1}, false, false);
    level.Apply({}, false, true);  // only the empty cells
    level.Save(file);
    level.Load(file);
    EXPECT_EQ(level.Values, std::vector<int>());

    auto& time = static_cast<TGridDateTimeFilter&>(*list.AddColumn(cdtDateTime, u"T"_s, u"T"_s).GetFilter());
    for (int second = 0; second < 20; ++second) {
        const TDateTime from = JoinDateTime({2024, 3, 4, 10, 0, second, 0});
        time.Apply({true, false, from}, false);
        time.Save(file);
        time.Load(file);
        EXPECT_TRUE(time.Test(from)) << second;
        EXPECT_FALSE(time.Test(from - 1.0 / 86'400'000)) << second;
    }
}

TEST(Marks, FollowTheirItems) {
    TItems list(Letters(u"abcdef"_s));
    for (const auto& [item, column] : {std::pair(4, 0), {1, 0}, {5, 0}, {1, 1}}) list.AddMark(item, column);
    EXPECT_EQ(list.Marks.Count(), 4);
    list.Marks.Remove(1, 0, 0);
    EXPECT_TRUE(list.Marks.IsItemMarked(1));  // by its other cell
    list.Data.erase(list.Data.begin() + 4);
    list.Data.erase(list.Data.begin() + 0);
    list.DeleteItems({0, 4});
    EXPECT_EQ(list.Marks.Items(), (std::vector<int>{0, 3}));
    EXPECT_EQ(list.Marks.First().Object, 3u);  // what commands get
    list.SetItemCount(2);
    EXPECT_EQ(list.Marks.Items(), (std::vector<int>{0}));
    list.ShowMarked(true);
    list.AddItems(1);
    EXPECT_EQ(list.VisibleItems(), (std::vector<int>{0}));  // a new item has no mark
}

TEST(Marks, FileNamesItemsByTheirKeys) {
    TItems list({{u"М1"_s, 1, 0.5, {}}, {u"М2"_s, 0, 1.5, {}}, {u"м2"_s, 0, 1.5, {}}, {{}, 2, 0, {}}});
    list.Column(1).Options |= coKeyColumn | coSaveEnumAsString;
    list.Column(2).Options |= coKeyColumn;
    EXPECT_EQ(SaveMarks(list), QByteArray());
    for (int item : {3, 1, 2}) list.AddMark(item, 2);
    const QByteArray file = SaveMarks(list);
    EXPECT_EQ(file, To1251(u"TListGrid mark file v1.3\r\n3\r\nName\r\nLevel\r\nValue\r\n2\r\n"
                           u"0\r\n2\r\n\r\nАвария\r\n0000000000000000\r\n"
                           u"0\r\n2\r\nМ2\r\nНорма\r\n000000003FF80000\r\n"));

    // The list has changed: another order, another enumeration, one item more.
    TItems other({{u"М2"_s, 2, 1.5, {}}, {u"М3"_s, 2, 1.5, {}}, {{}, 1, 0, {}}});
    other.Column(1).EnumValues = {u"Отладка"_s, u"Авария"_s, u"Норма"_s};
    for (int i : {1, 2}) other.Column(i).Options |= coKeyColumn | coSaveEnumAsString;
    EXPECT_EQ(LoadMarks(other, file), lmMarked);
    EXPECT_EQ(other.Marks.Items(), (std::vector<int>{0, 2}));
    EXPECT_EQ(other.Marks.First().Column, 2);
    EXPECT_EQ(LoadMarks(other, file), lmAllMarked);

    const struct {
        QString Why;
        QByteArray File;
        int Result;  // 0: refused
    } damaged[] = {
        {u"nothing"_s, {}, lmNothing},
        {u"another file"_s, "TListGrid mark file v1.2\r\n", 0},
        {u"no count"_s, "TListGrid mark file v1.3\r\nx\r\n", 0},
        {u"other columns"_s, "TListGrid mark file v1.3\r\n1\r\nX\r\n1\r\n0\r\n0\r\nM\r\n", lmNoColumns},
        {u"absurd counts"_s, "TListGrid mark file v1.3\r\n999999999\r\nName\r\n999999999\r\n", 0},
        {u"cut"_s, file.chopped(20), 0},
        {u"column 9"_s, "TListGrid mark file v1.3\n1\nName\n2\n0\n9\n\n0\n0\nx\n", lmNoItems},
        {u"row 5"_s, "TListGrid mark file v1.3\n1\nName\n1\n5\n0\n\n", lmAllMarked},
        {u"one bad record"_s, "TListGrid mark file v1.3\n1\nValue\n2\n0\n0\nzz\n0\n0\n000000003FF80000\n", lmMarked},
    };
    for (const auto& c : damaged) {
        TItems fresh(other.Data);
        int result = 0;
        try {
            result = LoadMarks(fresh, c.File);
        } catch (const EError&) {
        }
        EXPECT_EQ(result, c.Result) << c.Why;
        EXPECT_EQ(fresh.Marks.Count() > 0, result == lmMarked) << c.Why;
    }
}
