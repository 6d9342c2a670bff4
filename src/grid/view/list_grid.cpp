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
    options = value;
    viewport()->update();
}

// ---- Items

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

void TListGrid::InvalidateColumn(const TColumnData& column) {
    viewport()->update(visualRect(listModel->index(TopRow(), Items.IndexOf(&column))).left(), 0, column.Width(),
                       viewport()->height());
}

void TListGrid::InvalidateItemCell(int item, const TColumnData& column) {
    if (const int row = Items.RowOfItem(item); row >= 0) update(listModel->index(row, Items.IndexOf(&column)));
}

// ---- The place where the user reads

TListGridPosition TListGrid::SavePosition() const {
    TListGridPosition p;
    p.Grid = this;
    const int row = CurrentRow(), top = TopRow();
    p.CursorVisible = row >= top && row <= top + VisibleRowCount();
    p.Item = Items.ItemOfRow(p.CursorVisible ? row : top);
    if (p.CursorVisible) p.RowOffset = std::max(0, row - top - Items.SubRowOfRow(row));
    if (p.Item >= 0) p.Object = Items.GetRecordObj(p.Item);
    return p;
}

bool TListGrid::RestorePosition(const TListGridPosition& p) {
    const bool sameList = p.Grid == this && p.Item >= 0 && p.Item < ItemCount();
    const int item = sameList ? p.Item : p.Item < 0 ? -1 : Items.IndexOfObj(p.Object);
    const int row = item < 0 ? -1 : Items.NearestRowOfItem(item);
    if (row < 0) return false;
    if (Items.ItemOfRow(CurrentRow()) != Items.ItemOfRow(row)) SetCurrent(row, currentIndex().column());
    verticalScrollBar()->setValue(p.CursorVisible ? row - p.RowOffset : row);
    return true;
}

void TListGrid::BeginUpdateItems() {
    if (updates++ == 0) place = SavePosition();
}

void TListGrid::EndUpdateItems() {
    Assert(updates > 0);
    if (--updates == 0 && !RestorePosition(place) && Items.RowCount() > 0) SetCurrent(0, currentIndex().column());
}

// The model is about to forget the current cell, so its numbers are kept too.
void TListGrid::KeepPlace(bool keepPosition) {
    before = {CurrentRow(), currentIndex().isValid() ? currentIndex().column() : before.Column, TopRow(), keepPosition,
              false};
    if (keepPosition)
        BeginUpdateItems();
    else
        place.Grid = nullptr;
    // A hand that flashes with every small refresh would only disturb.
    before.Busy = ItemCount() > 50'000;
    if (before.Busy) QApplication::setOverrideCursor(Qt::WaitCursor);
}

void TListGrid::FindPlace() {
    const auto [row, column, top, keep, busy] = before;
    if (busy) QApplication::restoreOverrideCursor();
    updateGeometries();
    if (Items.RowCount() > 0) SetCurrent(std::clamp(row, 0, Items.RowCount() - 1), column);
    verticalScrollBar()->setValue(top);
    if (keep) EndUpdateItems();
}

int TListGrid::TopRow() const {
    return std::max(0, rowAt(0));
}

int TListGrid::VisibleRowCount() const {
    return std::max(1, viewport()->height() / std::max(1, verticalHeader()->defaultSectionSize()));
}

// ---- The current cell

TColumnData* TListGrid::CurrentColumn() const {
    return currentIndex().isValid() ? &Items.Column(currentIndex().column()) : nullptr;
}

void TListGrid::SetCurrent(int row, int column) {
    if (column < 0 || column >= Items.ColumnCount() || IsFixed(column) || !Items.Column(column).Visible()) {
        const std::vector<int> shown = ShownOrder();
        if (shown.empty()) return;
        column = shown[std::min<size_t>(fixedCols, shown.size() - 1)];
    }
    setAutoScroll(false);
    setCurrentIndex(listModel->index(row, column));
    setAutoScroll(true);
}

bool TListGrid::GotoCell(int row, int column) {
    const int item = Items.ItemOfRow(row);
    if (item < 0) return false;
    if (IsFixed(column) || !Items.Column(column).Visible()) column = std::max(0, currentIndex().column());
    if (OnItemSelect && !OnItemSelect(item, column, Items.SubRowOfRow(row))) return false;
    SetCurrent(row, column);
    scrollTo(currentIndex());
    return true;
}

void TListGrid::GotoItem(int item, int column, int subRow) {
    const int row = Items.RowOfItem(item, subRow);
    if (row < 0) return;
    const bool below = row >= TopRow() + VisibleRowCount();
    if (GotoCell(row, column < 0 ? currentIndex().column() : column) && below)
        verticalScrollBar()->setValue(row - subRow);
}

bool TListGrid::IsItemVisible(int item, bool allowPartial) const {
    const int row = Items.RowOfItem(item), top = TopRow();
    return row >= top && row < top + VisibleRowCount() + allowPartial;
}

// ---- Columns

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
        // One width for every column as they stand; the first belongs to the marks.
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

// ---- Marks

bool TListGrid::IsMarked(int row, int column) const {
    const int item = Items.ItemOfRow(row);
    return item >= 0 && Items.Marks.IndexOf(item, column, Items.SubRowOfRow(row)) >= 0;
}

bool TListGrid::IsRowMarked(int row) const {
    const int item = Items.ItemOfRow(row);
    return item >= 0 && Items.Marks.IndexOfRow(item, Items.SubRowOfRow(row)) >= 0;
}

bool TListGrid::IsCurrentInMarks() const {
    return Items.Marks.Count() == 0 || IsMarked(CurrentRow(), currentIndex().column());
}

void TListGrid::ToggleMark(int row, int column) {
    const int item = Items.ItemOfRow(row), subRow = Items.SubRowOfRow(row);
    if (item < 0) return;
    const int mark = Items.Marks.IndexOf(item, column, subRow);
    if (mark >= 0)
        Items.Marks.RemoveAt(mark);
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

// From the current cell to the right, then down, and round once.
void TListGrid::GotoNextMark() {
    const int rows = Items.RowCount(), start = std::max(0, CurrentRow());
    if (Items.Marks.Count() == 0) return QApplication::beep();
    const QHeaderView* header = horizontalHeader();
    const auto leftmost = [&](int row, int after) {
        int best = -1;
        for (const TMark& m : Items.Marks)
            if (m.Item == Items.ItemOfRow(row) && m.SubRow == Items.SubRowOfRow(row))
                if (const int at = header->visualIndex(m.Column); at > after && (best < 0 || at < best)) best = at;
        return best;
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
    WriteWholeFile(fileName, SaveMarks(Items));
}

void TListGrid::LoadMarksFromFile(const QString& fileName) {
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

// ---- Edits taken back

void TListGrid::TakeStep(const TListGridUndoStorage::TStep& step) {
    TColumnData* column = FindColumn(step.Column);
    Assert(column, u"the column of an edit is gone"_s);
    const TLocale& locale = ScreenLocale;
    GotoItem(step.Item, Items.IndexOf(column));
    if (column->GetDisplayText(step.Item, locale) != step.OldText)
        throw EGridError(u"Значение ячейки с тех пор изменилось"_s);
    column->SetEditText(step.Item, step.NewText, locale);
    InvalidateItem(step.Item);
}

void TListGrid::Undo() {
    if (UndoStorage.CanUndo()) TakeStep(UndoStorage.Undo());
}

void TListGrid::Redo() {
    if (UndoStorage.CanRedo()) TakeStep(UndoStorage.Redo());
}
