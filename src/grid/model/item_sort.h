// Sorts item numbers by the values of one column. Each value is fetched once and becomes a number that machines compare
// fast; items with equal values keep their order.
#pragma once

#include <vector>

class TColumnData;

void SortItems(std::vector<int>& items, const TColumnData& column);
