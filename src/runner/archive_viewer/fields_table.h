// Fields of blocks as rows of a list: those of the blocks chosen in the project tree, or the items of a set.
#pragma once

#include <set>

#include "grid/view/tab_list_grid.h"
#include "runner/archive_viewer/item_sets.h"

class TFieldsTable final : public TTabListGrid {
public:
    // In the masks bit i stands for column i. A column is shown when it is both allowed and visible.
    static constexpr quint16 AllColumns = 0x0FFF, ColumnsForOperators = 0x00FF;
    explicit TFieldsTable(quint16 allowedColumns);

    TItemsCollection Set;
    void Refresh() { SetItemCount(Set.Count()); }  // after items were added to the set

    void ShowFBs(const std::vector<const TFB*>& blocks);  // a field that was marked is marked again when it returns
    void Clear();
    void DeleteMarked();
    std::vector<TSetItem> MarkedItems() const;

    quint16 VisibleColumns() const { return visible; }
    void SetVisibleColumns(quint16 mask);
    std::function<void(quint16 mask)> OnColumnsChosen;  // in the table's menu
    void SetArchiveOnly(bool on);

    void LoadFromKey(const TSettings& key);
    void SaveToKey(TSettings& key) const;

private:
    void AddColumns();
    void FillColumnMenu(QMenu& menu);

    const quint16 allowed;
    quint16 visible = AllColumns;
    bool archiveOnly = false;
    std::set<std::pair<quint16, quint8>> markedFields;
};
