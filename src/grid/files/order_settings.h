// What a person arranged in a list, kept from day to day: the sort columns, the filters and the texts searched for. The
// view adds the columns' widths and order (TListGrid::SaveSettings).
#pragma once

#include "base/settings.h"

class TItemOrder;

enum TGridSettings : int { gsLayout = 1, gsSorting = 2, gsFilters = 4, gsSearches = 8 };

void LoadOrderSettings(TItemOrder& order, const TSettings& from, int kinds);  // sorting shows at the next refresh
void SaveOrderSettings(const TItemOrder& order, TSettings& to, int kinds);
bool HasFilterSettings(const TItemOrder& order, const TSettings& from);  // for any of its columns
