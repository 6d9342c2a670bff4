// Rows that the status pages of the cement blocks share: a state in words, and a list of marks.
#pragma once

#include "forms/core/rows.h"

// The text of the value, or its number where it has none. The row is as wide as its longest text from the start.
TPropsRow& AddStateRow(TRows& rows, const QString& caption, const TValueNames& names, std::function<int()> value);
// The same for a state of two values, in red while it is on.
TPropsRow& AddRedStateRow(TRows& rows, const QString& caption, const TValueNames& names, TPropsRow::TCondition on);

struct TListedFlag {
    QString Caption;
    TPropsRow::TCondition On;
    const void* Member = nullptr;  // that it is made of (TPropsRow::Of)
};
// In a frame, column after column.
void AddFlagList(TRows& rows, const QString& title, size_t columns, const std::vector<TListedFlag>& flags);
