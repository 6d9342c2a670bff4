// Choosing a value in a list of its own: a column whose values are the items of another list names the window that
// shows it, and that window's helper agrees to serve (TPageHelper::OnSetLookup).
#pragma once

#include <vector>

class TColumnData;
struct TCellData;

bool HasLookup(const TColumnData& column);

// True when something was chosen: value is the item that was current there; with marked, the items that were marked.
bool ShowLookupForm(TColumnData& column, TCellData& value, std::vector<int>* marked = nullptr);
