// Which of an owner's items a list shows, and in what order. The owner's items are numbers from 0; values stay with the
// owner and are asked for through the columns. No windows here: the views follow through TOrderWatcher.
//
// The user's row does not jump: new items are appended, an edit that breaks the order drops the sort instead of moving
// the row, a filter going on only narrows, and only a wanted refresh sorts anew.
#pragma once

#include <optional>

#include "base/settings.h"
#include "grid/model/column.h"
#include "grid/model/marks.h"

enum TCanDoResult : quint8 { cdrYes, cdrNo, cdrAsk };

// Names an item so that it can be found again after the owner's list has changed.
struct TItemRef {
    int Item = -1;
    TGridData Object = 0;

    void ItemsDeleted(const std::vector<int>& deleted);  // ascending; Item moves down, or becomes -1
};

class TOrderWatcher {
public:
    virtual void ItemsChanged(const std::vector<int>& deleted) = 0;  // the owner's list is about to be taken anew
    virtual void BeginChange(bool keepPosition) = 0;                 // all rows may change
    virtual void EndChange() = 0;
    virtual void BeginAppend(int firstRow, int lastRow) = 0;
    virtual void EndAppend() = 0;
    virtual void ColumnChanged(int column) = 0;  // shown or hidden, wider or narrower, its caption coloured
    virtual void BeginColumns(int first, int last, bool added) = 0;  // columns are added or removed at the end
    virtual void EndColumns(bool added) = 0;
    virtual void Beep() = 0;  // the owner refused a sort

protected:
    ~TOrderWatcher() = default;
};

class TItemOrder {
public:
    TItemOrder();
    ~TItemOrder();
    TItemOrder(const TItemOrder&) = delete;
    TOrderWatcher* Watcher = nullptr;

    // Columns
    TColumnData& AddColumn(TCellDataType type, const QString& ident, const QString& caption, int width = 64);
    void RemoveColumns(int from);  // this one and all after it
    int ColumnCount() const { return int(columns.size()); }
    TColumnData& Column(int i) const { return *columns.at(i); }
    TColumnData* FindColumn(QStringView ident) const;
    int IndexOf(const TColumnData* column) const;  // -1 for none
    void ColumnChanged(const TColumnData& column);

    // The owner's handlers
    std::function<bool(int item)> OnFilterRecord;             // False hides the item
    std::function<bool(int item, bool show)> OnFilterMarked;  // decides in the views of marked and unmarked items
    std::function<void(std::vector<int>& items, bool full)> OnRefilter;  // builds (full) or narrows the list itself
    std::function<TCanDoResult(const TColumnData&)> OnCanSort;
    std::function<int(int item)> OnItemRows;             // rows that an item takes, 1 unless told
    std::function<TGridData(int item)> OnRecordObj;      // the object behind an item ...
    std::function<int(TGridData object)> OnIndexOfItem;  // ... and back; -1 when it is gone

    // Where each cell has an object of its own. Without OnRecordObj, an item is found again by that of its first cell.
    std::function<TGridData(int item, int column, int subRow)> OnItemObj;
    std::function<quintptr(int item, int column, int subRow)> OnItemClass;  // all marked cells are of one class

    // Mark files: the owner may choose the key columns, supply their values, and mark what a record names.
    using TKeyCells = std::vector<TCellData>;
    std::function<void(std::vector<TColumnData*>&)> OnMarkKeyColumns;
    std::function<void(const TMark&, const std::vector<TColumnData*>&, TKeyCells&)> OnGetMarkCellDatas;
    std::function<void(int subRow, int column, const TKeyCells&)> OnSetMarkCellDatas;  // marks what the record means

    // Lets the user choose a value, or several, for a column of a long enumeration.
    std::function<bool(TColumnData&, TCellData& value, std::vector<int>* marked)> OnShowLookupForm;
    int CommonData = 0;  // the helper of such a window gets it

    // Where what was typed for a column is kept ("Filters", "Searchs", "GroupValue"), if anywhere.
    std::function<std::optional<TSettings>(const TColumnData&, const QString& section)> OnGetHistoryIni;
    std::optional<TSettings> HistoryOf(const TColumnData& column, const QString& section) const {
        return OnGetHistoryIni ? OnGetHistoryIni(column, section) : std::nullopt;
    }

    // Items
    int ItemCount() const { return itemCount; }
    void SetItemCount(int n);  // the owner's list is another one now; marks follow their objects
    void AddItems(int n);
    void DeleteItems(const std::vector<int>& items);  // ascending; the owner has removed them already
    TGridData GetRecordObj(int item) const { return OnRecordObj ? OnRecordObj(item) : TGridData(item); }
    TGridData GetItemObj(int item, int column, int subRow) const;
    TGridData GetMarkObj(const TMark& mark) const;
    int IndexOfObj(TGridData object) const;
    TItemRef RefOf(int item) const { return item < 0 ? TItemRef() : TItemRef{item, IdentityOf(item)}; }
    int FindItem(const TItemRef& ref) const;               // its number now; -1 when it is gone
    void CellStored(const TColumnData& column, int item);  // after every edit

    // Rows
    int VisibleItemCount() const { return int(shown.size()); }
    const std::vector<int>& VisibleItems() const { return shown; }
    int RowCount() const { return rowItems.empty() ? VisibleItemCount() : int(rowItems.size()); }
    int ItemOfRow(int row) const;                   // -1 outside
    int SubRowOfRow(int row) const;                 // row inside its item
    int RowOfItem(int item, int subRow = 0) const;  // -1 when not shown
    int RowsOfItem(int item) const { return OnItemRows ? std::max(1, OnItemRows(item)) : 1; }
    int PositionOf(int item) const;        // in VisibleItems, -1 when not shown
    int NearestRowOfItem(int item) const;  // where it is or would stand; -1 in an empty list

    enum TRefresh { rfFull, rfSort, rfRows };
    void Refresh(TRefresh mode = rfFull, bool keepPosition = true);

    // Sorting by one column, and by the one before it where the first finds no difference
    TColumnData* SortColumn() const { return sortColumn; }
    TColumnData* PrevSortColumn() const { return prevSortColumn; }
    TColumnData* InitialSortColumn() const;
    void SortByColumn(TColumnData& column, bool ascending);  // when it throws, the sort stays as it was
    void ClearSort(bool refresh);
    void RestoreSort(TColumnData* first, TColumnData* second);  // from settings; the next refresh sorts

    // Filters
    TMarkList Marks;
    bool AddMark(int item, int column, int subRow = 0);  // False when another class is marked
    bool ShowMarkedOnly() const { return view == mvMarked; }
    bool ShowUnmarkedOnly() const { return view == mvUnmarked; }
    bool ShowMarked(bool marked);  // shows only the marked or only the unmarked items; False without marks
    void ShowAll();                // ends both views
    bool IsFiltered() const { return view != mvAll || !activeFilters.empty(); }
    bool HasActiveFilters() const { return !activeFilters.empty(); }
    void ClearAllFilters();
    bool ItemPassesFilters(int item) const;
    void FilterChanged(TColumnData& column, bool active);  // called by the filter
    void BeginFilterUpdate() { ++filterUpdates; }
    void EndFilterUpdate();

private:
    enum TMarkedView : quint8 { mvAll, mvMarked, mvUnmarked };
    class TChange;

    bool HasObjects() const { return OnRecordObj || OnItemObj; }
    TGridData IdentityOf(int item) const { return OnRecordObj ? OnRecordObj(item) : GetItemObj(item, 0, 0); }
    void TakeItems(int n, const std::vector<int>& deleted);
    bool IsInSortOrder(const TColumnData& column, int item) const;
    void Refilter();
    template <class TKeep>
    void Narrow(const TKeep& keep);
    void SortShown(bool force);
    void SortAll(bool force);
    bool MaySort(const TColumnData& column);
    void RebuildRows();
    int RowOfPosition(int position) const;
    bool Before(int item1, int item2) const;

    std::vector<std::unique_ptr<TColumnData>> columns;
    int itemCount = 0;
    std::vector<int> shown;
    std::vector<int> rowItems;  // item of every row; only while one takes several
    std::vector<quint16> rowSubRows;
    mutable std::vector<int> positions;  // position of every item, made when first asked for

    TColumnData *sortColumn = nullptr, *prevSortColumn = nullptr;
    bool sortChosen = false;  // False: the first SetItemCount takes the initial sort column
    TColumnData *clearedColumn = nullptr, *clearedPrevColumn = nullptr;
    std::vector<TColumnData*> activeFilters;
    int filterUpdates = 0;
    TMarkedView view = mvAll;
};
