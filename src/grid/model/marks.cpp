#include "grid/model/marks.h"

#include <algorithm>

#include "base/errors.h"

int TMarkList::IndexOf(int item, int column, int subRow) const {
    return Find(item, WholeRows ? -1 : column, subRow);
}

int TMarkList::Find(int item, int column, int subRow) const {
    if (!IsItemMarked(item)) return -1;
    const auto it = std::find_if(marks.begin(), marks.end(), [&](const TMark& m) {
        return m.Item == item && (column < 0 || m.Column == column) && m.SubRow == subRow;
    });
    return it == marks.end() ? -1 : int(it - marks.begin());
}

std::vector<int> TMarkList::Items() const {
    std::vector<int> items;
    items.reserve(marks.size());
    for (const TMark& m : marks) items.push_back(m.Item);
    std::sort(items.begin(), items.end());
    items.erase(std::unique(items.begin(), items.end()), items.end());
    return items;
}

void TMarkList::Add(const TMark& mark) {
    Assert(mark.Item >= 0 && mark.Item < int(perItem.size()), QStringLiteral("a mark needs an item"));
    marks.push_back(mark);
    ++perItem[mark.Item];
}

void TMarkList::RemoveAt(int i) {
    Assert(i >= 0 && i < Count());
    --perItem[marks[i].Item];
    marks.erase(marks.begin() + i);
}

void TMarkList::RemoveIf(const std::function<bool(const TMark&)>& gone) {
    std::erase_if(marks, [&](const TMark& m) {
        if (!gone(m)) return false;
        --perItem[m.Item];
        return true;
    });
}

void TMarkList::Clear() {
    marks.clear();
    std::fill(perItem.begin(), perItem.end(), 0);
}

void TMarkList::SetItemCount(int n) {
    if (n < int(perItem.size())) RemoveIf([n](const TMark& m) { return m.Item >= n; });
    perItem.resize(n);
}

void TMarkList::ItemsDeleted(const std::vector<int>& items) {
    const auto isDeleted = [&](int item) { return std::binary_search(items.begin(), items.end(), item); };
    RemoveIf([&](const TMark& m) { return isDeleted(m.Item); });
    const int left = int(perItem.size() - items.size());
    perItem.assign(left, 0);
    for (TMark& m : marks) {
        m.Item -= int(std::lower_bound(items.begin(), items.end(), m.Item) - items.begin());
        ++perItem[m.Item];
    }
}
