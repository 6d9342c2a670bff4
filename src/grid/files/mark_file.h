// Marks in a file that outlives the list: an item is named by the values of the key columns, not by its number. Plain
// text, one value a line, Windows-1251, CR LF:
//
//   TListGrid mark file v1.3
//   1                                 key columns, then their identifiers
//   Name
//   2                                 records: row inside the item, column, and a value for each key column
//   0 | 0 | M101 | 0 | 0 | M102       (a line each)
#pragma once

#include <QByteArray>

class TItemOrder;

enum TLoadMarks : quint8 { lmNothing = 1, lmNoColumns, lmNoItems, lmAllMarked, lmMarked };

QByteArray SaveMarks(TItemOrder& order);  // nothing without marks; throws when no column is a key
// Adds to the marks. Throws, and marks nothing, for another kind of file or one that is cut short.
TLoadMarks LoadMarks(TItemOrder& order, const QByteArray& file);
