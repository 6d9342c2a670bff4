#include "grid/view/list_grid.h"

#include <QApplication>
#include <QHeaderView>
#include <QScrollBar>

#include "base/ask.h"
#include "base/disk_file.h"
#include "base/format.h"
#include "base/scoped.h"
#include "grid/files/mark_file.h"
#include "grid/view/cell_delegate.h"
#include "grid/view/list_model.h"
#include "widgets/look.h"
#include "widgets/screen_locale.h"

TListGrid::TListGrid(QWidget* parent) : QTableView(parent), listModel(new TListModel(this)), Items(listModel->Order) {
    setModel(listModel);
    setItemDelegate(new TCellDelegate(*this));
    setSelectionMode(NoSelection);  // what is chosen is the current cell; what is marked are marks
    setEditTriggers(NoEditTriggers);
    setTabKeyNavigation(false);
    setWordWrap(false);
    setShowGrid(false);  // the delegate draws the lines
    setHorizontalScrollMode(ScrollPerPixel);
    setVerticalScrollMode(ScrollPerItem);
    horizontalHeader()->hide();
    verticalHeader()->hide();
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    verticalHeader()->setMinimumSectionSize(8);
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
    viewport()->setMouseTracking(false);

    connect(listModel, &TListModel::BeforeChange, this, &TListGrid::KeepPlace);
    connect(listModel, &TListModel::AfterChange, this, &TListGrid::FindPlace);
    connect(listModel, &TListModel::ItemsChange, this, [this] { UndoStorage.Clear(); });
    connect(listModel, &TListModel::rowsInserted, this, [this] {
        if (!currentIndex().isValid()) SetCurrent(0, before.Column);
    });
    connect(listModel, &TListModel::ColumnChange, this, [this](int i) {
        const TColumnData& column = Items.Column(i);
        horizontalHeader()->setSectionHidden(i, !column.Visible());
        if (column.Visible()) horizontalHeader()->resizeSection(i, column.Width());
        if (!column.Visible() && i == currentIndex().column()) SetCurrent(CurrentRow(), -1);
        if (!currentIndex().isValid()) SetCurrent(0, before.Column);  // the items came before the first column
        horizontalHeader()->viewport()->update();
    });
    ConnectHeader();
}

void TListGrid::ConnectHeader() {
    connect(horizontalHeader(), &QHeaderView::sectionResized, this, [this](int i, int, int size) {
        if (size > 0) Items.Column(i).SetWidth(size);
    });
}

void TListGrid::SetOptions(TGridOptions value) {
    if (std::exchange(options, value) == value) return;
    viewport()->update();
    emit StateChange();
}

// ── Items ───────────────────────────────────────────────────────────────────────────────────────────────────────────

void TListGrid::AddItems(int n) {
    const bool follow = ItemCount() >= 2 && GetCurrentItem() == ItemCount() - 1;
    Items.AddItems(n);
    if (follow && Items.RowCount() > 0) GotoCell(Items.RowCount() - 1, currentIndex().column());
}

void TListGrid::RefreshVisible() {
    if (OnRefreshVisible)
        for (int row = TopRow(), shown = -1, last = row + VisibleRowCount(); row <= last; ++row)
            if (const int item = Items.ItemOfRow(row); item >= 0 && item != std::exchange(shown, item))
                OnRefreshVisible(item);
    viewport()->update();
}

void TListGrid::UpdateRow(int row) {
    if (row < 0) return;
    const int y = rowViewportPosition(row), height = rowHeight(row);
    viewport()->update(0, y, viewport()->width(), height);
    verticalHeader()->viewport()->update(0, y, verticalHeader()->width(), height);
}

void TListGrid::InvalidateItem(int item) {
    const int row = Items.RowOfItem(item);
    for (int i = 0; row >= 0 && i < Items.RowsOfItem(item); ++i) UpdateRow(row + i);
}

void TListGrid::InvalidateItemCell(int item, const TColumnData& column) {
    if (const int row = Items.RowOfItem(item); row >= 0) update(listModel->index(row, Items.IndexOf(&column)));
}

// ── The place where the user reads ──────────────────────────────────────────────────────────────────────────────────

TListGridPosition TListGrid::SavePosition() const {
    const int row = CurrentRow(), top = TopRow();
    TListGridPosition p{this, Items.RefOf(GetCurrentItem()), {}, 0};
    if (row >= top && row <= top + VisibleRowCount())
        p.RowOffset = std::max(0, row - top - Items.SubRowOfRow(row));
    else
        p.Top = Items.RefOf(Items.ItemOfRow(top));
    return p;
}

bool TListGrid::RestorePosition(const TListGridPosition& p) {
    const auto rowOf = [&](const TItemRef& ref) {
        const int item = p.Grid == this && ref.Item < ItemCount() ? ref.Item : Items.FindItem(ref);
        return item < 0 ? -1 : Items.NearestRowOfItem(item);
    };
    const int row = rowOf(p.Current);
    if (row >= 0 && GetCurrentItem() != Items.ItemOfRow(row)) SetCurrent(row, CurrentColumnIndex());
    if (p.Top.Item < 0 && row >= 0) verticalScrollBar()->setValue(row - p.RowOffset);
    if (const int top = rowOf(p.Top); top >= 0) verticalScrollBar()->setValue(top);
    return row >= 0;
}

void TListGrid::BeginUpdateItems() {
    if (updates == 0) place = SavePosition();
    ++updates;
}

void TListGrid::EndUpdateItems() {
    Assert(updates > 0);
    if (--updates == 0 && !RestorePosition(place)) SetCurrent(0, CurrentColumnIndex());
    PlaceRestored();
}

// The model is about to forget the current cell, so its row and column are kept too.
void TListGrid::KeepPlace(bool keepPosition) {
    before = {CurrentRow(), CurrentColumnIndex(), TopRow(), keepPosition, false};
    if (keepPosition)
        BeginUpdateItems();
    else
        place.Grid = nullptr;
    // Only long lists get the waiting cursor: it would flash with every small refresh.
    before.Busy = ItemCount() > 50'000;
    if (before.Busy) QApplication::setOverrideCursor(Qt::WaitCursor);
}

// Called from a destructor, so nothing that the owner's handlers throw may leave it.
void TListGrid::FindPlace() {
    const auto was = before;
    if (was.Busy) QApplication::restoreOverrideCursor();
    updateGeometries();
    Guarded([&] { SetCurrent(std::min(std::max(0, was.Row), Items.RowCount() - 1), was.Column); });
    verticalScrollBar()->setValue(was.Top);
    Guarded([&] { was.Keep ? EndUpdateItems() : PlaceRestored(); });
}

int TListGrid::TopRow() const {
    return std::max(0, rowAt(0));
}

int TListGrid::VisibleRowCount() const {
    return std::max(1, viewport()->height() / std::max(1, verticalHeader()->defaultSectionSize()));
}

// ── The current cell ────────────────────────────────────────────────────────────────────────────────────────────────

int TListGrid::UsableColumn(int column) const {
    if (column >= 0 && column < Items.ColumnCount() && !IsFixed(column) && Items.Column(column).Visible())
        return column;
    const std::vector<int> shown = ShownOrder();
    return shown.empty() ? -1 : shown[std::min<size_t>(fixedCols, shown.size() - 1)];
}

int TListGrid::CurrentColumnIndex() const {
    return currentIndex().isValid() ? currentIndex().column() : UsableColumn(before.Column);
}

TColumnData* TListGrid::CurrentColumn() const {
    const int column = CurrentColumnIndex();
    return column < 0 ? nullptr : &Items.Column(column);
}

void TListGrid::SetCurrent(int row, int column) {
    column = UsableColumn(column);
    if (column < 0 || row < 0 || row >= Items.RowCount()) return;
    setAutoScroll(false);
    setCurrentIndex(listModel->index(row, column));
    setAutoScroll(true);
}

bool TListGrid::GotoCell(int row, int column) {
    const int item = Items.ItemOfRow(row);
    if (UsableColumn(column) != column || column < 0) column = CurrentColumnIndex();
    if (item < 0 || column < 0 || IsEditing()) return false;
    if (OnItemSelect && !OnItemSelect(item, column, Items.SubRowOfRow(row))) return false;
    SetCurrent(row, column);
    scrollTo(currentIndex());
    return true;
}

void TListGrid::GotoItem(int item, int column) {
    const int row = Items.RowOfItem(item);
    if (row < 0) return;
    const bool below = row >= TopRow() + VisibleRowCount();
    if (GotoCell(row, column) && below) verticalScrollBar()->setValue(row);
}

bool TListGrid::IsItemVisible(int item) const {
    const int row = Items.RowOfItem(item), top = TopRow();
    return row >= top && row < top + VisibleRowCount();
}

// ── Columns ─────────────────────────────────────────────────────────────────────────────────────────────────────────

std::vector<int> TListGrid::ShownOrder() const {
    std::vector<int> order;
    for (int visual = 0; visual < Items.ColumnCount(); ++visual)
        if (const int i = horizontalHeader()->logicalIndex(visual); i >= 0 && Items.Column(i).Visible())
            order.push_back(i);
    return order;
}

TColumnList TListGrid::ShownColumns() const {
    TColumnList columns;
    for (int i : ShownOrder()) columns.push_back(&Items.Column(i));
    return columns;
}

void TListGrid::LoadSettings(const TSettings& from, int kinds) {
    if (kinds & gsLayout) {
        // The widths are stored left to right, beginning with the column of marks.
        const QStringList widths = from.GetStr(u"ColWidths").split(u',', Qt::SkipEmptyParts);
        const std::vector<int> shown = ShownOrder();
        const size_t marks = options.testFlag(goMarkColumn);
        for (size_t i = 0; i < shown.size() && i + marks < size_t(widths.size()); ++i)
            if (const int width = widths[i + marks].trimmed().toInt(); width > 0)
                Items.Column(shown[i]).SetWidth(width);
    }
    BeginUpdateItems();
    Guarded([&] { LoadOrderSettings(Items, from, kinds); });
    EndUpdateItems();
}

void TListGrid::SaveSettings(TSettings& to, int kinds) const {
    if (kinds & gsLayout) {
        QStringList widths;
        if (options & goMarkColumn) widths += QString::number(verticalHeader()->width());
        for (const TColumnData* column : ShownColumns()) widths += QString::number(column->Width());
        to.SetStr(u"ColWidths", widths.join(u','));
    }
    SaveOrderSettings(Items, to, kinds);
}

// ── Marks ───────────────────────────────────────────────────────────────────────────────────────────────────────────

bool TListGrid::IsMarked(int row, int column) const {
    const int item = Items.ItemOfRow(row);
    return item >= 0 && Items.Marks.Has(item, column, Items.SubRowOfRow(row));
}

bool TListGrid::IsRowMarked(int row) const {
    return IsMarked(row, TMarkList::AnyColumn);
}

bool TListGrid::IsCurrentInMarks() const {
    return Items.Marks.Count() == 0 || IsMarked(CurrentRow(), currentIndex().column());
}

void TListGrid::ToggleMark(int row, int column) {
    const int item = Items.ItemOfRow(row), subRow = Items.SubRowOfRow(row);
    if (item < 0) return;
    if (IsMarked(row, column))
        Items.Marks.Remove(item, column, subRow);
    else if (!Items.AddMark(item, column, subRow))
        return QApplication::beep();
    UpdateRow(row);
    emit StateChange();
}

void TListGrid::MarksChanged() {
    viewport()->update();
    emit StateChange();
}

void TListGrid::ClearMarks() {
    if (Items.Marks.Count() == 0) return;
    Items.Marks.Clear();
    MarksChanged();
}

// Looks to the right of the current cell, then down, and wraps round once.
void TListGrid::GotoNextMark() {
    const int rows = Items.RowCount(), start = std::max(0, CurrentRow());
    if (Items.Marks.Count() == 0) return QApplication::beep();
    const QHeaderView* header = horizontalHeader();
    const auto leftmost = [&](int row, int after) {
        for (int at = after + 1; at < header->count(); ++at)
            if (IsMarked(row, header->logicalIndex(at))) return at;
        return -1;
    };
    for (int step = 0; step <= rows; ++step) {
        const int row = (start + step) % std::max(1, rows);
        if (!IsRowMarked(row)) continue;
        int column = currentIndex().column();
        if (Items.Marks.WholeRows) {
            if (step == 0) continue;
        } else {
            const int at = leftmost(row, step == 0 ? header->visualIndex(column) : -1);
            if (at < 0) continue;
            column = header->logicalIndex(at);
        }
        GotoCell(row, column);
        return;
    }
}

void TListGrid::ShowMarkedItems(bool marked) {
    if (!Items.ShowMarked(marked)) QApplication::beep();
}

void TListGrid::SaveMarksToFile(const QString& fileName) {
    const TShownCursor wait(Qt::WaitCursor);
    WriteWholeFile(fileName, SaveMarks(Items));
}

void TListGrid::LoadMarksFromFile(const QString& fileName) {
    const TShownCursor wait(Qt::WaitCursor);
    const TLoadMarks result = LoadMarks(Items, ReadWholeFile(fileName));
    MarksChanged();
    if (result == lmNoColumns) Ask(akError, u"В таблице и списке маркированных нет ни одной общей колонки"_s);
    if (result == lmNoItems)
        Ask(akError, u"В таблице не найдена ни одна запись из упомянутых в списке маркированных"_s);
    if (result == lmAllMarked) Ask(akError, u"В таблице уже были маркированы все подходящие записи"_s);
}

QString TListGrid::GetStatusText() const {
    const QString items = Format(u"Всего объектов %d, видимо %d", ItemCount(), Items.VisibleItemCount());
    return options & goMarking ? items + Format(u"\n\rМаркировано %d", Items.Marks.Count()) : items;
}

// ── Edits taken back ────────────────────────────────────────────────────────────────────────────────────────────────

bool TListGrid::MayEdit(int item, int column) {
    return (options & goEditing) && Items.Column(column).CanEdit(item);
}

void TListGrid::TakeStep(TListGridUndoStorage::TDirection direction) {
    const TListGridUndoStorage::TStep step = UndoStorage.Next(direction);
    TColumnData* column = FindColumn(step.Column);
    Assert(column, u"the column of an edit is gone"_s);
    GotoItem(step.Item, Items.IndexOf(column));
    if (!MayEdit(step.Item, Items.IndexOf(column))) throw EGridError(u"Эту ячейку сейчас нельзя изменять"_s);
    if (column->GetDisplayText(step.Item, ScreenLocale) != step.Old.Text) {
        UndoStorage.Pass(direction);  // or it would bar the way to the earlier steps for good
        throw EGridError(u"Значение ячейки с тех пор изменилось"_s);
    }
    column->RestoreCell(step.Item, step.New, ScreenLocale);
    UndoStorage.Pass(direction);
    viewport()->update();
}

void TListGrid::Undo() {
    if (UndoStorage.CanUndo()) TakeStep(TListGridUndoStorage::udUndo);
}

void TListGrid::Redo() {
    if (UndoStorage.CanRedo()) TakeStep(TListGridUndoStorage::udRedo);
}
