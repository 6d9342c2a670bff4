#include "grid/model/item_order.h"

#include <algorithm>
#include <numeric>
#include <tuple>

#include "base/ask.h"
#include "base/format.h"
#include "grid/model/filter.h"
#include "grid/model/item_sort.h"

// Brackets whatever moves rows, so that the views hear of the end even when an owner's handler throws.
class TItemOrder::TChange {
public:
    TChange(TItemOrder& order, bool keepPosition) : order(order) {
        if (order.Watcher) order.Watcher->BeginChange(keepPosition);
        order.rowItems.clear();
        order.rowSubRows.clear();
    }
    ~TChange() {
        order.positions.clear();
        if (order.Watcher) order.Watcher->EndChange();
    }

private:
    TItemOrder& order;
};

void TItemRef::ItemsDeleted(const std::vector<int>& deleted) {
    const auto at = std::lower_bound(deleted.begin(), deleted.end(), Item);
    Item = at != deleted.end() && *at == Item ? -1 : Item - int(at - deleted.begin());
}

TItemOrder::TItemOrder() = default;
TItemOrder::~TItemOrder() = default;

// ── Columns ─────────────────────────────────────────────────────────────────────────────────────────────────────────

TColumnData& TItemOrder::AddColumn(TCellDataType type, const QString& ident, const QString& caption, int width) {
    auto column = std::make_unique<TColumnData>(*this);
    column->DataType = type;
    column->Ident = ident;
    column->Caption = caption;
    column->SetWidth(width);
    if (Watcher) Watcher->BeginColumns(ColumnCount(), ColumnCount(), true);
    columns.push_back(std::move(column));
    if (Watcher) Watcher->EndColumns(true);
    return *columns.back();
}

void TItemOrder::RemoveColumns(int from) {
    if (from >= ColumnCount()) return;
    for (int i = from; i < ColumnCount(); ++i) {
        std::erase(activeFilters, columns[i].get());
        for (TColumnData** known : {&sortColumn, &prevSortColumn, &clearedColumn, &clearedPrevColumn})
            if (*known == columns[i].get()) *known = nullptr;
    }
    if (Watcher) Watcher->BeginColumns(from, ColumnCount() - 1, false);
    columns.resize(from);
    if (Watcher) Watcher->EndColumns(false);
}

TColumnData* TItemOrder::FindColumn(QStringView ident) const {
    for (const auto& c : columns)
        if (c->Ident == ident) return c.get();
    return nullptr;
}

int TItemOrder::IndexOf(const TColumnData* column) const {
    const auto it = std::find_if(columns.begin(), columns.end(), [&](const auto& c) { return c.get() == column; });
    return it == columns.end() ? -1 : int(it - columns.begin());
}

void TItemOrder::ColumnChanged(const TColumnData& column) {
    if (const int i = IndexOf(&column); i >= 0 && Watcher) Watcher->ColumnChanged(i);
}

// ── Items ───────────────────────────────────────────────────────────────────────────────────────────────────────────

void TItemOrder::SetItemCount(int n) {
    TakeItems(n, {});
}

void TItemOrder::TakeItems(int n, const std::vector<int>& deleted) {
    if (OnIndexOfItem && !HasObjects())
        throw EGridError(u"If OnIndexOfItem is defined, OnItemObj or OnRecordObj must be also defined"_s);
    if (HasObjects() && !OnIndexOfItem)
        throw EGridError(u"If OnItemObj or OnRecordObj is defined, OnIndexOfItem must be also defined"_s);
    if (Watcher) Watcher->ItemsChanged(deleted);
    if (!std::exchange(sortChosen, true) && !sortColumn && (sortColumn = InitialSortColumn()))
        sortColumn->Ascending = !(sortColumn->Options & coSortDescending);
    const TChange change(*this, false);
    itemCount = n;
    shown.clear();
    Marks.Relocate([&](TMark& mark) {
        TItemRef ref{mark.Item, mark.Object};
        ref.ItemsDeleted(deleted);
        mark.Item = FindItem(ref);
        if (!HasObjects()) mark.Object = TGridData(mark.Item);
    });
    Refilter();
    SortShown(false);
    RebuildRows();
}

void TItemOrder::AddItems(int n) {
    if (n == 0) return;
    if (Watcher) Watcher->ItemsChanged({});
    const int first = itemCount;
    itemCount += n;
    if (!positions.empty()) positions.resize(itemCount, -1);
    std::vector<int> passed;
    if (!ShowMarkedOnly())
        for (int i = first; i < itemCount; ++i)
            if (ItemPassesFilters(i)) passed.push_back(i);
    if (passed.empty()) return;

    std::vector<int> items, subRows;
    for (int item : passed)
        for (int r = 0, rows = RowsOfItem(item); r < rows; ++r) items.push_back(item), subRows.push_back(r);
    if (items.size() > passed.size() && rowItems.empty()) {
        rowItems = shown;
        rowSubRows.assign(shown.size(), 0);
    }
    if (Watcher) Watcher->BeginAppend(RowCount(), RowCount() + int(items.size()) - 1);
    if (!positions.empty())
        for (size_t i = 0; i < passed.size(); ++i) positions[passed[i]] = int(shown.size() + i);
    shown.insert(shown.end(), passed.begin(), passed.end());
    if (!rowItems.empty() || items.size() > passed.size()) {
        rowItems.insert(rowItems.end(), items.begin(), items.end());
        rowSubRows.insert(rowSubRows.end(), subRows.begin(), subRows.end());
    }
    if (Watcher) Watcher->EndAppend();
}

void TItemOrder::DeleteItems(const std::vector<int>& items) {
    if (items.empty()) return;
    Assert(int(items.size()) <= itemCount);
    TakeItems(itemCount - int(items.size()), items);
}

TGridData TItemOrder::GetItemObj(int item, int column, int subRow) const {
    return OnItemObj ? OnItemObj(item, column, subRow) : GetRecordObj(item);
}

TGridData TItemOrder::GetMarkObj(const TMark& mark) const {
    return OnItemObj ? OnItemObj(mark.Item, mark.Column, mark.SubRow) : mark.Object;
}

int TItemOrder::IndexOfObj(TGridData object) const {
    const int item = OnIndexOfItem ? OnIndexOfItem(object) : int(object);
    return item >= 0 && item < itemCount ? item : -1;
}

int TItemOrder::FindItem(const TItemRef& ref) const {
    if (ref.Item < 0) return -1;
    // The old number is tried first: several items may stand for one object, and the owner would name the first.
    if (ref.Item < itemCount && (!HasObjects() || IdentityOf(ref.Item) == ref.Object)) return ref.Item;
    return HasObjects() ? IndexOfObj(ref.Object) : -1;
}

void TItemOrder::CellStored(const TColumnData& column, int item) {
    if (item >= itemCount) return;  // the owner's setter has shortened the list
    // An edit may give the item another object, as when a monitor's row gets another reference.
    if (Marks.IsItemMarked(item)) Marks.SetObject(item, IdentityOf(item));
    // The sort is dropped rather than the row moved away from under the user's hands.
    if (!IsInSortOrder(column, item)) ClearSort(false);
}

// ── Rows ────────────────────────────────────────────────────────────────────────────────────────────────────────────

int TItemOrder::ItemOfRow(int row) const {
    const auto& items = rowItems.empty() ? shown : rowItems;
    return row >= 0 && row < int(items.size()) ? items[row] : -1;
}

int TItemOrder::SubRowOfRow(int row) const {
    return row >= 0 && row < int(rowSubRows.size()) ? rowSubRows[row] : 0;
}

int TItemOrder::PositionOf(int item) const {
    Assert(item >= 0 && item < itemCount, u"no such item"_s);
    if (positions.empty()) {
        positions.assign(itemCount, -1);
        for (size_t i = 0; i < shown.size(); ++i) positions[shown[i]] = int(i);
    }
    return positions[item];
}

int TItemOrder::RowOfPosition(int position) const {
    if (rowItems.empty()) return position;
    return int(std::find(rowItems.begin(), rowItems.end(), shown[position]) - rowItems.begin());
}

int TItemOrder::RowOfItem(int item, int subRow) const {
    const int position = PositionOf(item);
    return position < 0 ? -1 : RowOfPosition(position) + (rowItems.empty() ? 0 : subRow);
}

bool TItemOrder::Before(int item1, int item2) const try {
    for (const TColumnData* column : {sortColumn, prevSortColumn})
        if (column)
            if (const int order = column->CompareItems(item1, item2)) return order < 0;
    return !sortColumn && item1 < item2;
} catch (const EError&) {  // a cell that cannot be read has no place in the sort; the owner's order must do
    return item1 < item2;
}

int TItemOrder::NearestRowOfItem(int item) const {
    if (shown.empty()) return -1;
    if (const int row = RowOfItem(item); row >= 0) return row;
    const auto it = std::partition_point(shown.begin(), shown.end(), [&](int other) { return Before(other, item); });
    return RowOfPosition(int(std::min<size_t>(it - shown.begin(), shown.size() - 1)));
}

void TItemOrder::RebuildRows() {
    if (!OnItemRows || std::all_of(shown.begin(), shown.end(), [&](int i) { return RowsOfItem(i) == 1; })) return;
    for (int item : shown)
        for (int r = 0, rows = RowsOfItem(item); r < rows; ++r) rowItems.push_back(item), rowSubRows.push_back(r);
}

void TItemOrder::Refresh(TRefresh mode, bool keepPosition) {
    const TChange change(*this, keepPosition);
    if (mode == rfFull) Refilter();
    if (mode != rfRows) SortShown(mode == rfSort);
    RebuildRows();
}

// ── Sorting ─────────────────────────────────────────────────────────────────────────────────────────────────────────

TColumnData* TItemOrder::InitialSortColumn() const {
    for (const auto& c : columns)
        if (c->Options & coInitialSort) return c.get();
    return nullptr;
}

bool TItemOrder::MaySort(const TColumnData& column) {
    const TCanDoResult may = OnCanSort ? OnCanSort(column) : cdrYes;
    if (may == cdrNo && Watcher) Watcher->Beep();
    if (may != cdrAsk) return may == cdrYes;
    const QString question =
        Format(u"Сортировка %d записей по колонке \"%s\" может занять значительное время.\r\nВыполнить сортировку?",
               VisibleItemCount(), column.Caption);
    return Ask(akConfirm, question, anYes | anCancel) == anYes;
}

void TItemOrder::SortByColumn(TColumnData& column, bool ascending) {
    if (&column == sortColumn) {
        if (std::exchange(column.Ascending, ascending) == ascending) return;
        const TChange change(*this, true);
        std::reverse(shown.begin(), shown.end());
        return RebuildRows();
    }
    if (!MaySort(column)) return;
    const auto before = std::tuple(sortColumn, prevSortColumn, column.Ascending);
    prevSortColumn = &column == clearedColumn ? clearedPrevColumn : sortColumn;
    sortColumn = &column;
    column.Ascending = ascending;
    clearedColumn = clearedPrevColumn = nullptr;
    const TChange change(*this, true);
    try {
        SortShown(true);
    } catch (...) {
        std::tie(sortColumn, prevSortColumn, column.Ascending) = before;
        RebuildRows();
        throw;
    }
    RebuildRows();
}

void TItemOrder::ClearSort(bool refresh) {
    clearedColumn = std::exchange(sortColumn, nullptr);
    clearedPrevColumn = std::exchange(prevSortColumn, nullptr);
    if (refresh)
        Refresh();
    else if (clearedColumn)
        ColumnChanged(*clearedColumn);
}

void TItemOrder::RestoreSort(TColumnData* first, TColumnData* second) {
    sortChosen = true;
    sortColumn = first;
    prevSortColumn = first ? second : nullptr;
}

bool TItemOrder::IsInSortOrder(const TColumnData& column, int item) const try {
    if (&column != sortColumn) return true;
    const int at = PositionOf(item);
    if (at < 0) return true;
    return (at == 0 || column.CompareItems(shown[at - 1], item) <= 0) &&
           (at + 1 == VisibleItemCount() || column.CompareItems(item, shown[at + 1]) <= 0);
} catch (const EError&) {  // a neighbour cannot be read
    return false;
}

void TItemOrder::SortShown(bool force) {
    if (!sortColumn || shown.empty()) return;
    if (!(sortColumn->Options & coInitialSort)) return SortAll(force);
    // The owner's own order is sorted by this column already.
    if (force) Refilter();
    const bool ownersWay = !(sortColumn->Options & coSortDescending);
    if (sortColumn->Ascending == ownersWay) return;
    if (sortColumn->Options & coAsymmetricSort)
        SortAll(force);
    else
        std::reverse(shown.begin(), shown.end());
}

void TItemOrder::SortAll(bool force) {
    if (force || MaySort(*sortColumn)) {
        std::vector<int> sorted = shown;  // a value that cannot be read ends the sort and leaves the list whole
        try {
            if (prevSortColumn) SortItems(sorted, *prevSortColumn);
        } catch (const EError&) {  // the column sorted by before must not stand in the way of the new one
            prevSortColumn = nullptr;
            sorted = shown;
        }
        try {
            SortItems(sorted, *sortColumn);
            shown.swap(sorted);
            return;
        } catch (const EError&) {  // who asked for this sort is told; a refresh goes on without it
            if (force) throw;
        }
    }
    ClearSort(false);
    if (TColumnData* initial = InitialSortColumn(); initial && !(initial->Options & coAsymmetricSort)) {
        clearedColumn = clearedPrevColumn = nullptr;
        sortColumn = initial;
        SortShown(true);
    }
}

// ── Filters ─────────────────────────────────────────────────────────────────────────────────────────────────────────

bool TItemOrder::ItemPassesFilters(int item) const {
    if (OnFilterRecord && !OnFilterRecord(item)) return false;
    return std::all_of(activeFilters.begin(), activeFilters.end(),
                       [&](const TColumnData* column) { return column->FilterItem(item); });
}

void TItemOrder::Refilter() {
    positions.clear();
    if (OnRefilter) {
        shown.clear();
        return OnRefilter(shown, true);
    }
    if (ShowMarkedOnly() && !OnFilterMarked) {
        shown = Marks.Items();
    } else {
        shown.resize(itemCount);
        std::iota(shown.begin(), shown.end(), 0);
        if (view != mvAll)
            Narrow([&](int item) {
                const bool show = Marks.IsItemMarked(item) == ShowMarkedOnly();
                return OnFilterMarked ? OnFilterMarked(item, show) : show;
            });
    }
    if (OnFilterRecord || !activeFilters.empty()) Narrow([&](int item) { return ItemPassesFilters(item); });
}

template <class TKeep>
void TItemOrder::Narrow(const TKeep& keep) {
    std::vector<int> kept;
    kept.reserve(shown.size());
    for (int item : shown)
        if (keep(item)) kept.push_back(item);
    shown.swap(kept);
}

void TItemOrder::FilterChanged(TColumnData& column, bool active) {
    if (!active) {
        std::erase(activeFilters, &column);
        if (filterUpdates == 0) Refresh();
    } else {
        activeFilters.push_back(&column);
        if (filterUpdates == 0) {
            const TChange change(*this, true);
            if (OnRefilter)
                OnRefilter(shown, false);
            else
                Narrow([&](int item) { return column.FilterItem(item); });
            RebuildRows();
        }
    }
    ColumnChanged(column);
}

void TItemOrder::EndFilterUpdate() {
    Assert(filterUpdates > 0);
    if (--filterUpdates == 0) Refresh();
}

void TItemOrder::ClearAllFilters() {
    BeginFilterUpdate();
    view = mvAll;
    while (!activeFilters.empty()) activeFilters.back()->Filter()->SetActive(false);
    EndFilterUpdate();
}

bool TItemOrder::AddMark(int item, int column, int subRow) {
    Assert(item >= 0 && item < itemCount, u"a mark needs an item"_s);
    if (OnItemClass && Marks.Count() > 0) {
        const TMark& first = Marks.First();
        if (OnItemClass(item, column, subRow) != OnItemClass(first.Item, first.Column, first.SubRow)) return false;
    }
    Marks.Add({item, column, subRow, IdentityOf(item)});
    return true;
}

bool TItemOrder::ShowMarked(bool marked) {
    if (Marks.Count() == 0) return false;
    view = marked ? mvMarked : mvUnmarked;
    if (filterUpdates == 0) Refresh();
    return true;
}

void TItemOrder::ShowAll() {
    if (std::exchange(view, mvAll) != mvAll && filterUpdates == 0) Refresh();
}
