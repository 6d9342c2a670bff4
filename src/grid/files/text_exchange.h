// Rows as separated text, for spreadsheets and back. The export writes what the cells show. The import finds
// items by the key columns, changes only cells whose text differs, and adds rows where the list allows it.
#pragma once

#include "base/csv.h"
#include "grid/model/item_order.h"

using TColumnList = std::vector<TColumnData*>;

QStringList ExportLines(const TItemOrder& order, const TColumnList& shown, TCsvKind kind, const TLocale& system);
// The same line by line, so that a million rows are never held as text.
void ExportLines(const TItemOrder& order, const TColumnList& shown, TCsvKind kind, const TLocale& system,
                 const std::function<void(const QString&)>& take);

struct TImportRules {
    bool MayEdit = false;
    std::function<bool()> AddRow;  // appends an item; nothing when the list does not grow
};
void ImportLines(TItemOrder& order, const TColumnList& shown, TCsvKind kind, QStringView text, const TLocale& system,
                 const TImportRules& rules);
