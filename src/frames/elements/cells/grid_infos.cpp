#include "frames/elements/cells/grid_infos.h"

#include <algorithm>

#include <QScopeGuard>

#include "frames/kernel/binding.h"
#include "frames/kernel/free_names.h"

namespace {

template <class T>
T* ItemAt(const std::vector<T*>& items, int index) {
    return index >= 0 && index < int(items.size()) ? items[size_t(index)] : nullptr;
}

template <class T>
std::vector<T*> ChildrenOfKind(const TComponent& parent) {
    std::vector<T*> found;
    for (const auto& child : parent.Children())
        if (T* wanted = As<T>(child.get())) found.push_back(wanted);
    return found;
}

}  // namespace

TCustomGridInfos::~TCustomGridInfos() {
    for (TGridWatcher* watcher : std::exchange(watchers, {})) watcher->GridInfosGone();
}

// ── Descriptions ────────────────────────────────────────────────────────────────────────────────────────────────────

TCustomColInfo* TCustomGridInfos::GetColInfo(int index) const {
    return ItemAt(cols, index);
}

TCustomRowInfo* TCustomGridInfos::GetRowInfo(int index) const {
    return ItemAt(rows, index);
}

const TClassInfo* TCustomGridInfos::GetCellInfoClass(int row, int col) const {
    const TCustomCellInfo* cell = matrix.GetCell(row, col);
    return cell ? &cell->Class() : nullptr;
}

TComponent* TCustomGridInfos::CellContextMenu(int row, int col) {
    TCustomCellInfo* cell = GetCellInfo(row, col);
    return cell ? cell->ContextMenu() : nullptr;
}

bool TCustomGridInfos::CanSelectCell(int row, int col) {
    TCustomCellInfo* cell = GetCellInfo(row, col);
    return !cell || cell->CanSelect();
}

void TCustomGridInfos::DrawCell(int row, int col, QPainter& p, const QRect& r) {
    TCustomCellInfo* cell = GetCellInfo(row, col);
    try {
        if (cell) cell->Draw(p, r);
    } catch (const std::exception& e) {
        LogElementFault(u"Ошибка отображения элемента", cell, e);
    }
}

// Of two cells on one position the first stays. A grid that is too large stays empty, and goes back to its file as it
// came unless the engineer builds it anew.
void TCustomGridInfos::Loaded() {
    if (!IsDesigning()) EditorDesignInfo = {};
    const auto readCols = ChildrenOfKind<TCustomColInfo>(*this);
    const auto readRows = ChildrenOfKind<TCustomRowInfo>(*this);
    CheckSize(std::ssize(readRows), std::ssize(readCols));
    cols = readCols;
    rows = readRows;
    matrix.Clear();
    matrix.EnsureSize(RowCount(), ColCount());
    for (TCustomCellInfo* cell : ChildrenOfKind<TCustomCellInfo>(*this))
        if (!matrix.GetCell(cell->Row, cell->Col)) matrix.SetCell(cell->Row, cell->Col, cell);
    Settle();
    LayoutChanged();
}

void TCustomGridInfos::CheckSize(qint64 rowCount, qint64 colCount) const {
    if (std::max({rowCount, colCount, rowCount * colCount}) > MaxPositions)
        throw EValue(Format(u"В таблице %d на %d больше %d ячеек", rowCount, colCount, MaxPositions));
}

TGridInfo& TCustomGridInfos::AddInfo(const TGridInfoClassID& choice, TFreeNames& names) {
    auto& made = static_cast<TGridInfo&>(Add(choice.InfoClass->New()));
    made.Name = names.Next(choice.InfoClassName());
    return made;
}

// An edit changes only the two lists and the matrix. This makes the children agree with them: each position has a cell,
// each description knows its place and has a name, and what has no place is freed.
void TCustomGridInfos::Settle(TFreeNames& names) {
    for (int col = 0; TCustomColInfo * info : cols) info->Row = 0, info->Col = col++;
    for (int row = 0; TCustomRowInfo * info : rows) info->Col = 0, info->Row = row++;
    for (int row = 0; row < RowCount(); ++row)
        for (int col = 0; col < ColCount(); ++col) {
            TCustomCellInfo* cell = matrix.GetCell(row, col);
            if (!cell) cell = static_cast<TCustomCellInfo*>(&AddInfo(DefaultCell, names));
            cell->Row = row, cell->Col = col;
            matrix.SetCell(row, col, cell);
        }
    FreeChildren([this](TComponent& child) { return !IsInPlace(child); });
    SortChildren([this](TComponent& child) {
        if (const auto* col = As<TCustomColInfo>(&child)) return col->Col;
        const auto* row = As<TCustomRowInfo>(&child);
        return ColCount() + (row ? row->Row : RowCount());
    });
    const TGridUpdate update(*this);
    for (TGridInfo* info : ChildrenOfKind<TGridInfo>(*this)) {
        if (info->Name.trimmed().isEmpty()) info->Name = names.Next(QString::fromLatin1(info->Class().Name));
        if (IsFollowing() && !info->IsFollowing()) BindAll(*info);
    }
}

void TCustomGridInfos::Settle() {
    TFreeNames names(Root());
    Settle(names);
}

bool TCustomGridInfos::IsInPlace(TComponent& child) const {
    if (const auto* cell = As<TCustomCellInfo>(&child)) return matrix.GetCell(cell->Row, cell->Col) == cell;
    if (const auto* col = As<TCustomColInfo>(&child)) return GetColInfo(col->Col) == col;
    if (const auto* row = As<TCustomRowInfo>(&child)) return GetRowInfo(row->Row) == row;
    return true;  // an object of an unknown class is kept for the file
}

// ── Edits ───────────────────────────────────────────────────────────────────────────────────────────────────────────

void TCustomGridInfos::SetColCount(int count) {
    if (count >= 0 && count != ColCount()) Resize(RowCount(), count);
}

void TCustomGridInfos::SetRowCount(int count) {
    if (count >= 0 && count != RowCount()) Resize(count, ColCount());
}

void TCustomGridInfos::Resize(int rowCount, int colCount) {
    if (IsReading()) return;  // a file gives its counts by its children
    CheckSize(rowCount, colCount);
    TFreeNames names(Root());
    while (ColCount() < colCount) cols.push_back(static_cast<TCustomColInfo*>(&AddInfo(DefaultCol, names)));
    while (RowCount() < rowCount) rows.push_back(static_cast<TCustomRowInfo*>(&AddInfo(DefaultRow, names)));
    cols.resize(size_t(colCount));
    rows.resize(size_t(rowCount));
    matrix.OnCreateCell = [&](int, int) { return static_cast<TCustomCellInfo*>(&AddInfo(DefaultCell, names)); };
    const auto done = qScopeGuard([this] { matrix.OnCreateCell = {}; });
    matrix.SetRowCount(rowCount);
    matrix.SetColCount(colCount);
    Settle(names);
    LayoutChanged();
}

void TCustomGridInfos::MoveCol(int from, int to) {
    Assert(GetColInfo(from) && GetColInfo(to));
    if (!matrix.MoveCol(from, to)) return;
    MoveItem(cols, from, to);
    Settle();
    LayoutChanged();
}

void TCustomGridInfos::MoveRow(int from, int to) {
    Assert(GetRowInfo(from) && GetRowInfo(to));
    if (!matrix.MoveRow(from, to)) return;
    MoveItem(rows, from, to);
    Settle();
    LayoutChanged();
}

void TCustomGridInfos::DeleteCol(int index) {
    Assert(GetColInfo(index) != nullptr);
    Take(*GetColInfo(index));
}

void TCustomGridInfos::DeleteRow(int index) {
    Assert(GetRowInfo(index) != nullptr);
    Take(*GetRowInfo(index));
}

// The designer deletes a description like any other component. A column or a row takes its cells with it.
void TCustomGridInfos::ChildTaken(TComponent& child) {
    if (const auto col = std::ranges::find(cols, &child); col != cols.end()) {
        matrix.DeleteCol(int(col - cols.begin()));
        cols.erase(col);
    } else if (const auto row = std::ranges::find(rows, &child); row != rows.end()) {
        matrix.DeleteRow(int(row - rows.begin()));
        rows.erase(row);
    } else {
        const auto* cell = As<TCustomCellInfo>(&child);
        if (!cell) return;
        matrix.ClearReferences(cell);
    }
    Settle();
    LayoutChanged();
}

bool TCustomGridInfos::SwapCells(int row1, int col1, int row2, int col2) {
    TCustomCellInfo *first = GetCellInfo(row1, col1), *second = GetCellInfo(row2, col2);
    if (!first || !second || first == second) return false;
    matrix.SetCell(row1, col1, second);
    matrix.SetCell(row2, col2, first);
    std::swap(first->Row, second->Row);
    std::swap(first->Col, second->Col);
    first->Changed();
    second->Changed();
    return true;
}

bool TCustomGridInfos::SetCellInfo(int row, int col, std::unique_ptr<TComponent> cell) {
    TCustomCellInfo* old = GetCellInfo(row, col);
    if (!old || !cell || !cell->Class().Is(*DefaultCell.BaseClass)) return false;
    auto& placed = static_cast<TCustomCellInfo&>(Add(std::move(cell)));
    placed.Name = std::exchange(old->Name, {});
    placed.Row = row, placed.Col = col, placed.Size = old->Size;
    matrix.SetCell(row, col, &placed);
    FreeChildren([old](TComponent& child) { return &child == old; });
    if (IsFollowing()) BindAll(placed);
    placed.Changed();
    return true;
}

bool TCustomGridInfos::SetCellInfoClass(int row, int col, const TClassInfo& info) {
    return GetCellInfoClass(row, col) != &info && info.CanMake() && SetCellInfo(row, col, info.New());
}

bool TCustomGridInfos::StampCell(int row, int col, const TStorageItem& item) {
    TComponent* made = item.CreateComponent(Root());
    return made && SetCellInfo(row, col, Root().Take(*made));
}

// ── Telling those who show it ───────────────────────────────────────────────────────────────────────────────────────

void TCustomGridInfos::AttachControl(TGridWatcher& watcher) {
    if (std::ranges::find(watchers, &watcher) == watchers.end()) watchers.push_back(&watcher);
}

void TCustomGridInfos::EndUpdate() {
    if (openUpdates > 0) --openUpdates;
    Flush();
}

// Without a control the changes of the plant would pile up for as long as the frame is open.
void TCustomGridInfos::CellChanged(int row, int col) {
    if (pendingCells.size() > Children().size()) return InvalidateAll();
    pendingCells.emplace_back(col, row);
    Flush();
}

void TCustomGridInfos::LayoutChanged() {
    isLayoutPending = true;
    Flush();
}

void TCustomGridInfos::InvalidateAll() {
    isAllPending = true;
    if (!IsReading()) Flush();
}

// A watcher may change the grid, or detach itself or another, while it is being told.
void TCustomGridInfos::Flush() {
    if (openUpdates > 0 || watchers.empty()) return;
    const bool isLayout = std::exchange(isLayoutPending, false), isAll = std::exchange(isAllPending, false);
    const std::vector<QPoint> cells = std::exchange(pendingCells, {});
    for (TGridWatcher* watcher : std::vector(watchers)) {
        const auto tell = [&](TGridChange change, QPoint at = {-1, -1}) {
            try {
                if (std::ranges::find(watchers, watcher) != watchers.end())
                    watcher->GridChanged(change, at.x(), at.y());
            } catch (const std::exception& e) {
                LogElementFault(u"Ошибка отображения элемента", this, e);
            }
        };
        if (isLayout) tell(gcLayout);
        for (auto cell = cells.rbegin(); cell != cells.rend(); ++cell) tell(gcCell, *cell);
        if (isAll) tell(gcAll);
    }
}

const TClassInfo TGridInfoItems::Info = PublishedObject("TGridInfoItems", {});

const TClassInfo TCustomGridInfos::Info =
    Published<TCustomGridInfos>("TCustomGridInfos", TInvisibleElem::Info,
                                {
                                    P<&TCustomGridInfos::EditorDesignInfo>("EditorDesignInfo"),
                                });
