// What is typed into a cell is stored whole, in its own row, and only when the person says so.
#include <QClipboard>
#include <QVBoxLayout>

#include "list_view.h"

TEST_F(ListView, AnotherWindowDoesNotEndTheEdit) {
    QWidget form, other;
    auto* body = new QVBoxLayout(&form);
    auto* line = new QLineEdit;
    body->addWidget(&grid);
    body->addWidget(line);
    form.show();
    Show(5);
    const auto activate = [](QWidget& w) {
        w.show();
        w.activateWindow();
        QApplication::processEvents();
        EXPECT_TRUE(w.isActiveWindow());
    };
    grid.GotoCell(1, 2);
    Keys(u"1"_s);
    activate(other);
    EXPECT_EQ(data[1].Value, 2.5);
    activate(form);
    Keys(u"50"_s);
    line->setFocus();  // a move inside the window
    EXPECT_EQ(data[1].Value, 150);

    grid.setFocus();
    Keys(u"7"_s);
    grid.setEnabled(false);  // Qt moves the keyboard on, but the person did not
    EXPECT_EQ(data[1].Value, 150);
    grid.setParent(nullptr);
}

TEST_F(ListView, TypingSurvivesChangesOfTheList) {
    Show(9);
    const auto remove = [&](const QString& name) {
        const auto at = std::ranges::find(data, name, &TItem::Name);
        const int item = int(at - data.begin());
        data.erase(at);
        grid.Items.DeleteItems({item});
    };
    const struct {
        const char* What;
        std::function<void()> Change;
        QString Said = {};
    } cases[] = {
        {"refreshed", [&] { grid.RefreshItems(); }},
        {"same count", [&] { grid.SetItemCount(9); }},
        {"appended",
         [&] {
             data.push_back({u"М100"_s, 0, 0, {}}), grid.AddItems(1);
         }},
        {"one above deleted", [&] { remove(u"М002"_s); }},
        {"sorted", [&] { grid.Items.SortByColumn(grid.Items.Column(0), false); }},
        {"inserted", [&] { InsertInFront(); }},
        {"emptied and filled", [&] { grid.SetItemCount(0), grid.SetItemCount(int(data.size())); }},
        {"locked", [&] { grid.OnShowEditor = [](int, int) { return false; }; },
         u"Значение не записано: эту ячейку сейчас нельзя изменять"_s},
        {"itself deleted", [&] { remove(u"М008"_s); }, u"Значение не записано: этой строки больше нет в списке"_s},
    };
    for (const auto& c : cases) {
        TScript script;
        if (c.What == std::string("inserted")) KnowByName();
        grid.OnShowEditor = {};
        for (TItem& item : data) item.Value = 0;
        grid.GotoItem(int(std::ranges::find(data, u"М008"_s, &TItem::Name) - data.begin()), 2);
        Keys(u"12"_s);
        c.Change();
        Keys(u"5\n"_s);
        for (const TItem& item : data)
            EXPECT_EQ(item.Value, item.Name == u"М008" && c.Said.isEmpty() ? 125 : 0) << c.What << ' ' << item.Name;
        EXPECT_EQ(script.Said.join(u'|'), c.Said) << c.What;
        if (c.Said.isEmpty()) {
            EXPECT_EQ(data[grid.GetCurrentItem()].Name, u"М008") << c.What;
        }
    }
}

TEST_F(ListView, TabAndArrowsStoreAndGoOn) {
    Show(5);
    grid.GotoCell(1, 2);
    Keys(u"7"_s);
    Press(grid.focusWidget(), Qt::Key_Down);
    Keys(u"8"_s);
    Press(grid.focusWidget(), Qt::Key_Tab);
    Keys(u"9"_s);
    Press(grid.focusWidget(), Qt::Key_PageDown);
    EXPECT_FALSE(grid.IsEditing());
    EXPECT_EQ(data[1].Value, 7);
    EXPECT_EQ(data[2].Value, 8);
    EXPECT_EQ(data[2].Version, TIntPair{9});
    EXPECT_EQ(grid.CurrentRow(), 4);
}

TEST_F(ListView, AnOrderIsGivenByEnterAlone) {
    Show(5);
    grid.Items.Column(0).Options |= coKeyColumn;
    grid.Items.Column(2).Options |= coOrder;
    const std::function<void()> slips[] = {
        [&] { Press(grid.focusWidget(), Qt::Key_Tab); }, [&] { Press(grid.focusWidget(), Qt::Key_Down); },
        [&] { Press(grid.focusWidget(), Qt::Key_PageDown); }, [&] { grid.setFocus(); }, [&] { grid.DeleteRows(); }};
    for (size_t i = 0; i < std::size(slips); ++i) {
        grid.GotoCell(1, 2);
        Keys(u"7"_s);
        slips[i]();
        grid.CloseEditor(true);
        EXPECT_EQ(data[1].Value, 2.5) << i;
    }
    grid.CopyVisibleRows();
    grid.GotoCell(1, 2);
    Keys(u"7\n"_s);
    EXPECT_EQ(data[1].Value, 7);
    EXPECT_FALSE(grid.UndoStorage.CanUndo());
    grid.PasteRows();
    EXPECT_EQ(data[1].Value, 7);
}

TEST_F(ListView, UndoBringsBackTheValueAndNeedsTheRight) {
    Show(3);
    TColumnData& value = grid.Items.Column(2);
    value.OnDataToString = [&](const TCellData& c, const TLocale& l) { return FormatFloat(u"0.000", c.Float(), l); };
    for (bool byText : {false, true}) {
        if (byText) value.OnSetEditText = [&](int i, const QString& s) { data[i].Value = s.toDouble(); };
        data[0].Value = 0.00042;
        grid.GotoCell(0, 2);
        Keys(u"5\n"_s);
        grid.SetEditing(false);
        EXPECT_THROW(grid.Undo(), EGridError);
        grid.SetEditing(true);
        value.OnEditShow = [](int) { return false; };
        EXPECT_THROW(grid.Undo(), EGridError);
        EXPECT_EQ(data[0].Value, 5);
        value.OnEditShow = {};
        grid.Undo();
        EXPECT_EQ(data[0].Value, 0.00042);
    }
}

TEST_F(ListView, EscTakesBackWhatTheButtonStored) {
    Show(3);
    TColumnData& value = grid.Items.Column(2);
    value.EditStyle = cesEllipsis;
    value.Options = coEditEnable;
    value.OnEditButtonClick = [&](int i) { data[i].Value = 40; };
    grid.GotoCell(0, 2);
    for (int last : {Qt::Key_Escape, Qt::Key_Return}) {
        Press(Qt::Key_F2);
        Press(grid.focusWidget(), Qt::Key_F4);
        EXPECT_EQ(data[0].Value, 40);
        ASSERT_TRUE(grid.IsEditing());
        Press(grid.focusWidget(), last);
        EXPECT_EQ(data[0].Value, last == Qt::Key_Escape ? 0.5 : 40);
        EXPECT_EQ(grid.UndoStorage.CanUndo(), last == Qt::Key_Return);
    }
}

TEST_F(ListView, PastesOneLine) {
    Show(3);
    QApplication::clipboard()->setText(u"Pump 1\r\n"_s);
    Press(Qt::Key_V, Qt::ControlModifier);
    Keys(u"\n"_s);
    EXPECT_EQ(data[0].Name, u"Pump 1");

    QApplication::clipboard()->setText(u"a\tb\nc\td\n"_s);  // a block, into the middle of an open editor
    Press(Qt::Key_F2);
    for (int key : {Qt::Key_End, Qt::Key_Left}) Press(grid.focusWidget(), key);
    Press(grid.focusWidget(), Qt::Key_V, Qt::ControlModifier);
    Keys(u"-\n"_s);
    EXPECT_EQ(data[0].Name, u"Pump a b-1");
}

TEST_F(ListView, ClearingACellThatNeedsAValueIsRefusedInPlainWords) {
    Show(3);
    TScript script;
    grid.GotoCell(1, 1);
    Press(Qt::Key_Backspace);
    Keys(u"\n"_s);
    EXPECT_EQ(script.Said, QStringList{u"Неверное значение: ячейка не может быть пустой"_s});
    EXPECT_EQ(data[1].Level, 1);
}
