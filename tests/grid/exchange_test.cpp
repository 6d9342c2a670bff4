#include "grid/files/text_exchange.h"
#include "support.h"

TEST(Csv, FieldsAndGuesses) {
    EXPECT_EQ(CsvFields(u"a;\"b;c\";d", u';'), (QStringList{u"a"_s, u"b;c"_s, u"d"_s}));
    EXPECT_EQ(CsvFields(u" a ; \"b;c\";", u';'), (QStringList{u"a"_s, u"\"b"_s, u"c\""_s, u""_s}));
    EXPECT_EQ(CsvFields(u"\"a\"\"\"\"b\";\"c;d", u';'), (QStringList{u"a\"\"b"_s, u"c;d"_s}));
    const QStringList odd{u" x"_s, u"a;b"_s, u"say \"hi\""_s, u""_s, u"\""_s, u"1\n2"_s};
    const QString line = CsvLine(odd, u';');
    EXPECT_EQ(line, u"\" x\";\"a;b\";\"say \"\"hi\"\"\";;\"\"\"\";1 2");
    EXPECT_EQ(CsvFields(line, u';').mid(0, 5), odd.mid(0, 5));

    const TLocale comma{u'.', u',', {}}, bar{u'.', u'|', {}};
    const struct {
        QStringView Line;
        const TLocale& System;
        TCsvKind Loose, Exact;
    } cases[] = {
        {u"a\tb\tc\t;;;", comma, ckTab, ckTab},
        {u"a,b,;;", comma, ckSystem, ckSemicolon},
        {u"ab", comma, ckSystem, ckTab},
        {u"a,b,c;d", russian, ckComma, ckComma},
        {u"a;b;c", russian, ckSystem, ckSemicolon},
        {u"a|b;c", bar, ckSystem, ckSystem},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(CsvDetectSeparator(false, c.Line, c.System), c.Loose) << c.Line;
        EXPECT_EQ(CsvDetectSeparator(true, c.Line, c.System), c.Exact) << c.Line;
    }
}

class Exchange : public testing::Test {
protected:
    TItems list{{{u"М1"_s, 0, 1.5, {1, 5}}, {u"М;2"_s, 1, -2, {2}}, {u" \"x\""_s, 2, 0, {3, 12}}}};
    TColumnList shown{&list.Column(0), &list.Column(1), &list.Column(2), &list.Column(3)};

    void Import(TCsvKind kind, const QStringList& lines, bool addRows = false) {
        TImportRules rules{true, {}};
        if (addRows)
            rules.AddRow = [this] {
                list.Data.push_back({});
                list.AddItems(1);
                return true;
            };
        ImportLines(list, shown, kind, lines.join(u"\r\n"_s), russian, rules);
    }
    QStringList Export() { return ExportLines(list, shown, ckSemicolon, russian); }
};

TEST_F(Exchange, RestoresEveryCellByItsKey) {
    for (TCsvKind kind : {ckSystem, ckTab, ckSemicolon, ckComma}) {
        TScript script;
        const QStringList before = Export(), file = ExportLines(list, shown, kind, russian);
        for (TItem& item : list.Data) item = {item.Name, 0, 0, {}};
        ASSERT_NE(Export(), before);
        Import(kind, file);
        EXPECT_EQ(Export(), before) << file.join(u'\n');
        EXPECT_EQ(script.Said, QStringList());
    }
    EXPECT_EQ(Export()[1], u"М1;Норма;1,5;1.05");
    EXPECT_EQ(ExportLines(list, shown, ckComma, russian)[1], u"М1,Норма,1.5,1.05");
}

TEST_F(Exchange, AsksBeforeItGuesses) {
    const struct {
        QString Lines;
        std::vector<TAnswer> Answers;
        QString Said, Levels;
    } cases[] = {
        {u"Имя\tУровень/М1\tАвария"_s,
         {anYes},
         u"Вы выбрали разделитель <;>, а анализ показал, что разделитель <Tab>. Сменить разделитель на <Tab>?"_s,
         u"Авария Предупреждение Авария"_s},
        {u"Имя;Цех;Уровень/М1;3;Авария"_s,
         {anNo},
         u"Колонки \"Цех\" в таблице отсутствуют. Выполнить вставку по колонкам \"Имя\", \"Уровень\"?"_s,
         u"Норма Предупреждение Авария"_s},
        {u"М1;Авария/Нет такого;Норма/;"_s,
         {},
         u"Пропушено 2 строк из-за невозможности добавления строк в таблицу"_s,
         u"Авария Предупреждение Авария"_s},
        {u"Имя;Уровень/М1;Ой/М;2;Норма"_s,
         {anNo},
         u"Неверное значение (Ой) в колонке \"Уровень\" строки <М1>: Неверное значение перечислимого типа: Ой. Продолжать?"_s,
         u"Норма Предупреждение Авария"_s},
        {u"Уровень;Имя/Авария"_s,
         {},
         u"Пропушено 1 строк из-за невозможности добавления строк в таблицу"_s,
         u"Норма Предупреждение Авария"_s},
    };
    const std::vector<TItem> data = list.Data;
    for (const auto& c : cases) {
        TScript script(c.Answers);
        Import(ckSemicolon, c.Lines.split(u'/'));
        EXPECT_EQ(script.Said.join(u'|'), c.Said);
        EXPECT_EQ(list.Shown(1), c.Levels) << c.Lines;
        list.Data = data;
    }
}

TEST_F(Exchange, AddsRowsForNewKeys) {
    Import(ckSemicolon, {u"М9;Авария;4,5;7"_s, u"м1;Авария;2;3"_s, u"М9;Норма"_s}, true);
    EXPECT_EQ(Export().mid(1), (QStringList{u"м1;Авария;2;3"_s, u"\"М;2\";Предупреждение;-2;2"_s,
                                            u"\" \"\"x\"\"\";Авария;0;3.12"_s, u"М9;Норма;4,5;7"_s}));
}

TEST_F(Exchange, SeveralKeysNameTheFirstItemThatHasThemAll) {
    list.Data = {{u"М1"_s, 0, 0, {}}, {u"М1"_s, 2, 0, {}}, {u"М1"_s, 2, 0, {}}};
    list.Column(1).Options |= coKeyColumn;
    Import(ckSemicolon, {u"Имя;Значение;Уровень"_s, u"М1;7;авария"_s, u"М1;5"_s});  // the last lacks a key
    EXPECT_EQ(list.Shown(2), u"5 7 0");
}
