// What the user marked to act on several items at once. A mark names an item by its number, one of its cells and the
// row inside the item; marks keep the order in which they were made. Finding, adding and removing one takes the
// same time however many there are.
#pragma once

#include <functional>
#include <list>
#include <unordered_map>
#include <vector>

#include <QtGlobal>

// Identifies an owner's object behind an item: a pointer, a reference, or the item's own number.
using TGridData = quintptr;

struct TMark {
    int Item = 0, Column = 0, SubRow = 0;
    TGridData Object = 0;  // finds the item again when the owner's list has changed
    bool operator==(const TMark&) const = default;
};

class TMarkList {
public:
    TMarkList() = default;
    TMarkList(const TMarkList&) = delete;

    bool WholeRows = false;  // a mark stands for its row, whichever cell it names

    int Count() const { return int(marks.size()); }
    const TMark& First() const { return marks.front(); }
    auto begin() const { return marks.begin(); }
    auto end() const { return marks.end(); }

    static constexpr int AnyColumn = -1;
    bool Has(int item, int column, int subRow) const { return Find(item, column, subRow) != byItem.end(); }
    bool IsItemMarked(int item) const { return byItem.contains(item); }
    std::vector<int> Items() const;  // each marked item once, ascending

    void Add(const TMark& mark);  // unless that cell is marked
    void Remove(int item, int column, int subRow);
    void RemoveIf(const std::function<bool(const TMark&)>& gone);
    void Clear();

    void SetObject(int item, TGridData object);
    void Relocate(const std::function<void(TMark&)>& move);  // move gives a mark its new item, or -1 to drop it

private:
    using TIndex = std::unordered_multimap<int, std::list<TMark>::iterator>;
    TIndex::const_iterator Find(int item, int column, int subRow) const;

    std::list<TMark> marks;
    TIndex byItem;
};
