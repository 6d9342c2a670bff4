// The list as a person works with it: keys pressed, places kept.
#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QTimer>
#include <QToolButton>
#include <QVBoxLayout>

#include "base/disk_file.h"
#include "grid/dialogs/dialogs.h"
#include "grid/model/search.h"
#include "grid/view/tab_list_grid.h"
#include "list_view.h"
#include "widgets/dialog_frame.h"

TEST_F(ListView, ShiftMarksAndTakesBack) {
    Show(50);
    Press(Qt::Key_Shift);
    for (int i = 0; i < 3; ++i) Press(Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_EQ(grid.Items.Marks.Count(), 4);
    for (int i = 0; i < 2; ++i) Press(Qt::Key_Up, Qt::ShiftModifier);
    EXPECT_EQ(grid.Items.Marks.Items(), (std::vector<int>{0, 1}));
    EXPECT_EQ(grid.CurrentRow(), 1);
    Press(Qt::Key_Space, {}, u" "_s);
    EXPECT_EQ(grid.Items.Marks.Items(), (std::vector<int>{0}));
    Press(Qt::Key_F6);
    EXPECT_EQ(grid.CurrentRow(), 0);
    EXPECT_EQ(grid.GetStatusText(), u"Всего объектов 50, видимо 50\n\rМаркировано 1");
}

TEST_F(ListView, NextMarkGoesOnWhereverTheMarkedColumnStands) {
    Show(20);
    for (int row : {2, 6}) grid.SetRowMark(row, true);
    grid.horizontalHeader()->moveSection(0, 3);
    grid.GotoCell(2, 1);
    for (int row : {6, 2, 6}) {
        Press(Qt::Key_F6);
        EXPECT_EQ(grid.CurrentRow(), row);
    }
}

TEST_F(ListView, LeavesF3AndF6ToTheMenuUntilItHasSomewhereToGo) {
    Show(20);
    const auto taken = [&] {
        QString keys;
        for (int number : {3, 5, 6}) {
            QKeyEvent key(QEvent::ShortcutOverride, Qt::Key_F1 + number - 1, Qt::NoModifier);
            key.ignore();
            QApplication::sendEvent(&grid, &key);
            if (key.isAccepted()) keys += Format(u"F%d ", number);
        }
        return keys;
    };
    EXPECT_EQ(taken(), QString());
    grid.SetRowMark(7, true);
    EXPECT_EQ(taken(), u"F6 ");
    grid.GotoCell(0, 0);
    EXPECT_EQ(SearchColumn(grid.Items.Column(0), u"М005"_s, false, true, 0, {}), 5);
    EXPECT_EQ(taken(), u"F3 F6 ");
}

TEST_F(ListView, PlaceIsKept) {
    Show(1000);
    grid.GotoItem(500);
    const int item = grid.GetCurrentItem(), distance = DistanceFromTop();
    const auto stays = [&](const char* what) {
        EXPECT_EQ(grid.GetCurrentItem(), item) << what;
        EXPECT_EQ(DistanceFromTop(), distance) << what;
    };
    grid.Items.SortByColumn(grid.Items.Column(2), true);
    stays("sorted");
    grid.Items.SortByColumn(grid.Items.Column(2), false);
    stays("turned");
    auto& level = static_cast<TGridEnumFilter&>(*grid.Items.Column(1).GetFilter());
    level.Apply({item % 3}, false, false);
    stays("filtered");
    level.SetActive(false);
    stays("not filtered");

    // Another list: the item is known by its name, and stands elsewhere.
    const QString name = data[item].Name;
    KnowByName();
    grid.BeginUpdateItems();
    data.erase(data.begin() + 100, data.begin() + 200);
    grid.SetItemCount(900);
    grid.EndUpdateItems();
    EXPECT_EQ(data[grid.GetCurrentItem()].Name, name);
    EXPECT_EQ(DistanceFromTop(), distance);

    // A cursor on the last item follows the tail.
    grid.Items.ClearSort(true);
    Press(Qt::Key_End, Qt::ControlModifier);
    for (int i = 0; i < 5; ++i) data.push_back({Format(u"М2%d", i), 0, 0, {}});
    grid.AddItems(5);
    EXPECT_EQ(grid.CurrentRow(), 904);
    data.clear();
    grid.SetItemCount(0);
    EXPECT_EQ(grid.GetCurrentItem(), -1);
}

TEST_F(ListView, EditsAndTakesBack) {
    Show(5);
    TScript script;
    int modified = 0;
    QObject::connect(&grid, &TTabListGrid::Modified, [&] { ++modified; });
    grid.GotoCell(1, 2);
    Press(Qt::Key_F2);
    Type(u"12.5"_s, Qt::Key_Return);
    EXPECT_EQ(data[1].Value, 12.5);
    Press(Qt::Key_F2);
    Type(u"abc"_s, Qt::Key_Return);
    EXPECT_EQ(script.Said, (QStringList{u"Неверное значение: Неверное число \"abc\""_s}));
    Press(Qt::Key_F2);
    Type(u"7"_s, Qt::Key_Escape);
    EXPECT_EQ(data[1].Value, 12.5);
    EXPECT_EQ(modified, 1);

    // A value that moves by itself is not overwritten by an editor in which nobody typed.
    Press(Qt::Key_F2);
    data[1].Value = 13;
    Type({}, Qt::Key_Return);
    EXPECT_EQ(data[1].Value, 13);
    data[1].Value = 12.5;

    grid.Undo();
    EXPECT_EQ(data[1].Value, 2.5);
    EXPECT_FALSE(grid.UndoStorage.CanUndo());
    grid.Redo();
    EXPECT_EQ(data[1].Value, 12.5);
    data[1].Value = 1;
    EXPECT_THROW(grid.Undo(), EGridError);
    EXPECT_EQ(data[1].Value, 1);

    // Typing opens the editor with what is typed; the beginning of a text will do.
    grid.GotoCell(0, 1);
    Press(Qt::Key_A, {}, u"а"_s);
    auto* editor = grid.viewport()->findChild<QLineEdit*>();
    ASSERT_TRUE(editor);
    Press(editor, Qt::Key_Return);
    EXPECT_EQ(data[0].Level, 2);
}

TEST_F(ListView, RowsComeAndGo) {
    Show(3);
    TScript script({anCancel, anOk, anOk});
    grid.OnAddRow = [&] { return data.push_back({}), true; };
    grid.OnDelete = [&](const std::vector<int>& items) {
        for (auto i = items.rbegin(); i != items.rend(); ++i) data.erase(data.begin() + *i);
    };
    Press(Qt::Key_End, Qt::ControlModifier);
    Press(Qt::Key_Down);
    EXPECT_EQ(grid.ItemCount(), 4);
    EXPECT_EQ(grid.CurrentRow(), 3);
    Press(Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(grid.ItemCount(), 4);
    Press(Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(grid.ItemCount(), 3);
    grid.SetRowMark(0, true);
    grid.SetRowMark(2, true);
    grid.GotoCell(1, 0);
    Press(Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(data.size(), 1u);
    EXPECT_EQ(data[0].Name, u"М001");
    EXPECT_EQ(grid.CurrentRow(), 0);
    EXPECT_EQ(grid.Items.Marks.Count(), 0);
    EXPECT_EQ(script.Said, (QStringList{u"Удалить текущую строку?"_s, u"Удалить текущую строку?"_s,
                                        u"Удалить маркированные строки?"_s}));
}

TEST_F(ListView, GoesToASpreadsheetAndBack) {
    Show(20);
    TScript script;
    grid.CopyVisibleRows();
    const std::vector<TItem> before = data;
    for (TItem& item : data) item = {item.Name, 0, 0, {}};
    grid.PasteRows();
    for (size_t i = 0; i < data.size(); ++i) {
        EXPECT_EQ(data[i].Value, before[i].Value);
        EXPECT_EQ(data[i].Level, before[i].Level);
        EXPECT_EQ(data[i].Version, before[i].Version);
    }
    // By file, as the plant's machines write it and as a spreadsheet here saves it.
    QTemporaryDir dir;
    const QString name = dir.filePath(u"rows.csv"_s);
    grid.SaveVisibleRows(name, ckSemicolon);
    const QByteArray file = ReadWholeFile(name);
    EXPECT_TRUE(file.startsWith(To1251(u"Имя;Уровень;Значение;Версия\r\nМ000;Норма;0,5;1.00\r\n")));
    for (const QByteArray& bytes : {file, "\xEF\xBB\xBF" + From1251(file).toUtf8()}) {
        WriteWholeFile(name, bytes);
        for (TItem& item : data) item = {item.Name, 0, 0, {}};
        grid.ImportFromFile(name, ckSemicolon);
        EXPECT_EQ(data[19].Value, before[19].Value);
        EXPECT_EQ(data[19].Level, before[19].Level);
    }
    // Empty lines at the end add no rows, and a text that Windows-1251 lacks comes back whole.
    grid.OnAddRow = [&] { return data.push_back({}), true; };
    data[0].Name = u"м³/ч"_s;
    grid.SaveVisibleRows(name, ckSemicolon);
    WriteWholeFile(name, ReadWholeFile(name) + "\r\n\r\n");
    grid.ImportFromFile(name, ckSemicolon);
    EXPECT_EQ(data.size(), 20u);
    EXPECT_EQ(data[0].Name, u"м³/ч");

    grid.GotoCell(3, 0);
    Press(Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(QApplication::clipboard()->text(), u"М003");
    EXPECT_EQ(script.Said, QStringList());
}

TEST_F(ListView, AllVisibleValuesChangeTogetherAndComeBackOneByOne) {
    Show(4);
    static_cast<TGridEnumFilter&>(*grid.Items.Column(1).GetFilter()).Apply({0}, false, false);
    QTimer::singleShot(0, [] {
        QWidget* dialog = QApplication::activeModalWidget();
        dialog->findChild<QComboBox*>()->setEditText(u"9"_s);
        dialog->findChild<QDialogButtonBox*>()->buttons()[0]->click();
    });
    grid.ChangeAllVisible(grid.Items.Column(2));
    const auto values = [&] { return std::vector{data[0].Value, data[1].Value, data[3].Value}; };
    EXPECT_EQ(values(), (std::vector{9.0, 3.5, 9.0}));
    grid.Undo();
    EXPECT_EQ(values(), (std::vector{9.0, 3.5, 1.5}));
    grid.Undo();
    EXPECT_EQ(values(), (std::vector{0.5, 3.5, 1.5}));
}

TEST_F(ListView, FixedColumnsStayAndSettingsReturn) {
    Show(100);
    for (int i = 0; i < 4; ++i) grid.Items.Column(i).SetWidth(150 + i);
    grid.FixColumn(1, true);
    EXPECT_EQ(grid.ShownOrder(), (std::vector<int>{1, 0, 2, 3}));
    grid.GotoCell(5, 3);
    EXPECT_GT(grid.horizontalScrollBar()->value(), 0);
    EXPECT_EQ(grid.visualRect(grid.model()->index(5, 1)).left(), 0);
    EXPECT_EQ(grid.indexAt(QPoint(20, 50)).column(), 1);
    EXPECT_GE(grid.visualRect(grid.currentIndex()).left(), grid.FixedWidth());
    EXPECT_FALSE(grid.GotoCell(6, 1) && grid.currentIndex().column() == 1);  // the cursor stays out of them
    grid.Items.SortByColumn(grid.Items.Column(0), false);

    QTemporaryDir dir;
    TSettings store = IniFile(dir.filePath(u"grid.ini"_s), u"List");
    grid.SaveSettings(store, gsLayout | gsSorting);
    EXPECT_EQ(store.GetStr(u"ColumnOrder"), u"1,0,2,3");
    EXPECT_EQ(store.GetInt(u"FixedColCount"), 1);

    TTabListGrid other;
    TItems::Declare(other.Items, data);
    other.SetItemCount(100);
    other.resize(400, 300);
    other.show();
    store.SetStr(u"ColumnOrder", u"1,9,x,0"_s);  // a column that is gone, one that is no number, two that are new
    other.LoadSettings(store, gsLayout | gsSorting);
    EXPECT_EQ(other.ShownOrder(), grid.ShownOrder());
    EXPECT_EQ(other.FixedCols(), 1);
    EXPECT_EQ(other.Items.Column(1).Width(), 151);
    EXPECT_EQ(other.Items.ItemOfRow(0), 0);
    other.RefreshItems();
    EXPECT_EQ(other.Items.ItemOfRow(0), 99);
}

TEST_F(ListView, LayoutLoadedBeforeShowingKeepsItsWidths) {
    QTemporaryDir dir;
    TSettings store = IniFile(dir.filePath(u"grid.ini"_s), u"List");
    store.SetStr(u"ColWidths", u"20,170,700,130,5000"_s);
    QWidget form;
    auto* list = new TTabListGrid(&form);
    (new QVBoxLayout(&form))->addWidget(list);
    TItems::Declare(list->Items, data);
    list->LoadSettings(store, gsLayout);
    QApplication::processEvents();
    form.resize(790, 300);
    form.show();
    QApplication::processEvents();
    EXPECT_EQ(list->Items.Column(0).Width(), 170);
    EXPECT_EQ(list->Items.Column(1).Width(), 700);
    EXPECT_EQ(list->Items.Column(3).Width(), list->viewport()->width() - 5);
}

TEST_F(ListView, ACellThatCannotBeReadHarmsNothingElse) {
    Show(9);
    TColumnData &name = grid.Items.Column(0), &value = grid.Items.Column(2);
    grid.Items.SortByColumn(value, true);
    grid.GotoItem(4);
    value.OnGetCellData = [&](int i) {
        return i == 4 ? throw EError(u"блок удалён из проекта"_s) : TCellData(data[i].Value);
    };
    TScript script;
    emit grid.horizontalHeader()->sectionHandleDoubleClicked(2);
    EXPECT_GT(value.Width(), grid.fontMetrics().horizontalAdvance(u"<блок удалён из проекта>"_s));
    static_cast<TGridEnumFilter&>(*grid.Items.Column(1).GetFilter())
        .Apply({0}, false, false);  // hides the current item
    EXPECT_EQ(grid.Items.VisibleItemCount(), 3);
    grid.Items.ClearAllFilters();
    EXPECT_EQ(grid.Items.SortColumn(), nullptr);

    grid.Items.SortByColumn(name, false);
    EXPECT_THROW(grid.Items.SortByColumn(value, true), EError);
    EXPECT_EQ(grid.Items.SortColumn(), &name);
    grid.SetItemCount(9);
    EXPECT_EQ(grid.Items.ItemOfRow(0), 8);
    EXPECT_EQ(script.Said, QStringList());
}

TEST_F(ListView, ACursorScrolledOutOfViewStaysOnItsItem) {
    Show(1000);
    KnowByName();
    grid.GotoItem(5);
    grid.verticalScrollBar()->setValue(500);
    grid.RefreshItems();
    EXPECT_EQ(grid.GetCurrentItem(), 5);
    EXPECT_EQ(grid.TopRow(), 500);
    grid.BeginUpdateItems();
    InsertInFront();
    grid.EndUpdateItems();
    EXPECT_EQ(grid.GetCurrentItem(), 6);
    EXPECT_EQ(grid.TopRow(), 501);
}

TEST_F(ListView, DeletesTheRowsThatWereMarked) {
    Show(9);
    KnowByName();
    std::vector<int> deleted;
    grid.OnDelete = [&](const std::vector<int>& items) { deleted = items, throw EAbort(); };
    for (int row : {5, 7}) grid.SetRowMark(row, true);
    InsertInFront();
    EXPECT_EQ(grid.Items.Marks.Items(), (std::vector<int>{6, 8}));
    const TAskScope changesMeanwhile([&](TAskKind, const QString&, int) { return InsertInFront(), anOk; });
    Press(Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(deleted, (std::vector<int>{7, 9}));
}

TEST_F(ListView, KeysWorkAtTheEdges) {
    Show(5);
    auto& filter = static_cast<TGridRangeFilter&>(*grid.Items.Column(2).GetFilter());
    grid.GotoCell(1, 2);
    filter.Apply(u"777"_s, false, false);
    grid.RefreshItems();
    ASSERT_EQ(grid.Items.RowCount(), 0);
    Press(Qt::Key_R, Qt::ControlModifier | Qt::AltModifier);
    EXPECT_FALSE(filter.Active());
    EXPECT_EQ(grid.CurrentColumnIndex(), 2);

    grid.FixColumn(0, true);
    Press(Qt::Key_Home);
    EXPECT_EQ(grid.CurrentColumnIndex(), 1);
    Press(Qt::Key_End, Qt::ControlModifier);
    Press(Qt::Key_Shift);
    Press(Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_EQ(grid.Items.Marks.Items(), (std::vector<int>{4}));
}

TEST_F(ListView, ItemsMayComeBeforeTheColumns) {
    data.resize(3);
    grid.SetItemCount(3);
    grid.GotoItem(1);
    TItems::Declare(grid.Items, data);
    EXPECT_EQ(grid.GetCurrentItem(), 0);
    grid.GotoItem(2);
    EXPECT_EQ(grid.GetCurrentItem(), 2);
}

TEST_F(ListView, HistoryDoesNotCompleteWhatIsTyped) {
    const std::unique_ptr<QComboBox> box(NewTextBox({}, {u"150"_s}));
    box->show();
    for (QChar c : u"15"_s) Press(box.get(), 0, {}, QString(c));
    EXPECT_EQ(box->currentText(), u"15");
}

TEST(ValueLists, SwapKeepsTheOrder) {
    TValueLists lists(u"In"_s, u"Out"_s);
    lists.SetValues({u"a"_s, u"b"_s, u"c"_s, u"d"_s}, {1, 3});
    EXPECT_EQ(lists.In(), (std::vector<int>{1, 3}));
    lists.findChildren<QToolButton*>().last()->click();
    EXPECT_EQ(lists.In(), (std::vector<int>{0, 2}));
    auto* out = lists.findChildren<QListWidget*>().last();
    out->clearSelection();
    out->item(0)->setSelected(true);
    lists.findChildren<QToolButton*>().first()->click();
    EXPECT_EQ(lists.In(), (std::vector<int>{0, 1, 2}));
    EXPECT_FALSE(lists.NothingOut());
}

TEST_F(ListView, TheOwnerAdjustsTheListsOfAFilter) {
    Show(3);
    auto& filter = static_cast<TGridEnumFilter&>(*grid.Items.Column(1).GetFilter());
    filter.OnFillLists = [](auto& shown, auto& hidden) { shown.insert(hidden.extract(2)); };
    QTimer::singleShot(
        0, [] { QApplication::activeModalWidget()->findChild<QDialogButtonBox*>()->buttons()[0]->click(); });
    EditFilter(&grid, filter);
    EXPECT_EQ(grid.Items.VisibleItems(), std::vector{2});
}

TEST_F(ListView, APickListHasTheSizeThatItsColumnSays) {
    Show(3);
    grid.Items.Column(1).DropDownRows = 2;
    grid.Items.Column(1).DropDownWidth = 333;
    grid.GotoCell(0, 1);
    Press(Qt::Key_F2);
    if (!QApplication::activePopupWidget()) Press(grid.focusWidget(), Qt::Key_F4);
    auto* list = qobject_cast<QListWidget*>(QApplication::activePopupWidget());
    ASSERT_TRUE(list && list->count() > 2);
    EXPECT_EQ(list->width(), 333);
    EXPECT_EQ(list->viewport()->height(), 2 * list->sizeHintForRow(0));
    list->close();
}

TEST_F(ListView, NoColumnIsDraggedWiderThanTheView) {
    Show(3);
    grid.setColumnWidth(1, 5000);
    QApplication::processEvents();
    EXPECT_EQ(grid.Items.Column(1).Width(), grid.viewport()->width() - 5);
}
