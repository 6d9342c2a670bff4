// The list of archive events. It holds no copy of them: item i is event i of the table that it shows.
#pragma once

#include "grid/view/tab_list_grid.h"
#include "runner/archive_viewer/event_table.h"

class TEventGrid final : public TTabListGrid {
public:
    TEventGrid();

    void ForgetTimeFilter();
    void ShowEvents(std::shared_ptr<TEventTable> events);  // nothing: an empty list
    const std::shared_ptr<TEventTable>& Events() const { return table; }

    void RestoreColumns(const TSettings& from);  // which are visible, and how wide
    void SaveColumns(TSettings& to) const;
    void EditVisibleColumns();

private:
    TColumnData& AddEventColumn(TCellDataType type, const QString& ident, const QString& caption, int letters,
                                std::function<TCellData(int event)> cell);
    TColumnData& AddNameColumn(TEventSource source, TCellDataType type, const QString& ident, const QString& caption,
                               int letters);
    TColumnData& AddStateColumn(TCellDataType type, const QString& ident, const QString& caption, int letters,
                                QString (TEventTable::*text)(int));
    void AddEventTypeColumn();

    std::shared_ptr<TEventTable> table;
};

TSettings ArcViewerSettings();
