// Searching a column for a value as somebody types it: a beginning of a text, a version, "14:05" for that whole minute.
// The walk starts at the current item and goes round once.
#pragma once

#include "grid/model/column.h"

struct TSearchStatus {
    QString Text;  // of the last search; nothing after one that could not start
    QStringList History;
    TCellData Value;   // what the text means in this column
    TDateRange Range;  // for moments
    bool CaseSensitive = false;
    int Position = -1;  // place inside an item, for handlers that find several there
};

// The item found, or -1 after a message box has told why there is none.
int SearchColumn(TColumnData& column, const QString& text, bool caseSensitive, bool restart, int currentItem,
                 const TLocale& locale);
int FindNext(TColumnData& column, int currentItem, const TLocale& locale);
