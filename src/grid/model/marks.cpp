#include "grid/model/marks.h"

#include <algorithm>

TMarkList::TIndex::const_iterator TMarkList::Find(int item, int column, int subRow) const {
    const bool anyColumn = WholeRows || column == AnyColumn;
    for (auto [at, end] = byItem.equal_range(item); at != end; ++at)
        if (at->second->SubRow == subRow && (anyColumn || at->second->Column == column)) return at;
    return byItem.end();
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
    if (!Has(mark.Item, mark.Column, mark.SubRow)) byItem.emplace(mark.Item, marks.insert(marks.end(), mark));
}

void TMarkList::Remove(int item, int column, int subRow) {
    const auto at = Find(item, column, subRow);
    if (at == byItem.end()) return;
    marks.erase(at->second);
    byItem.erase(at);
}

void TMarkList::RemoveIf(const std::function<bool(const TMark&)>& gone) {
    Relocate([&](TMark& m) {
        if (gone(m)) m.Item = -1;
    });
}

void TMarkList::Clear() {
    marks.clear();
    byItem.clear();
}

void TMarkList::SetObject(int item, TGridData object) {
    for (auto [at, end] = byItem.equal_range(item); at != end; ++at) at->second->Object = object;
}

// Works on a copy, since move asks the owner and may throw.
void TMarkList::Relocate(const std::function<void(TMark&)>& move) {
    std::vector<TMark> moved(marks.begin(), marks.end());
    for (TMark& m : moved) move(m);
    if (std::equal(moved.begin(), moved.end(), marks.begin())) return;
    Clear();
    for (const TMark& m : moved)
        if (m.Item >= 0) Add(m);
}
