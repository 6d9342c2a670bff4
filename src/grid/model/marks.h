// What the user marked to act on several items at once. A mark names an item by its number, one of its cells and the
// row inside the item; marks keep the order in which they were made.
#pragma once

#include <functional>
#include <vector>

#include <QtGlobal>

// Identifies an owner's object behind an item: a pointer, a reference, or the item's own number.
using TGridData = quintptr;

struct TMark {
    int Item = 0, Column = 0, SubRow = 0;
    TGridData Object = 0;  // what the mark was made on, should the owner's list change below it
};

class TMarkList {
public:
    bool WholeRows = false;  // a mark stands for its row, whichever cell it names

    int Count() const { return int(marks.size()); }
    const TMark& operator[](int i) const { return marks[i]; }
    auto begin() const { return marks.begin(); }
    auto end() const { return marks.end(); }

    int IndexOf(int item, int column, int subRow) const;  // -1 when there is no such mark
    int IndexOfRow(int item, int subRow) const { return Find(item, -1, subRow); }
    bool IsItemMarked(int item) const { return item >= 0 && item < int(perItem.size()) && perItem[item]; }
    std::vector<int> Items() const;  // each marked item once, ascending

    void Add(const TMark& mark);
    void RemoveAt(int i);
    void RemoveIf(const std::function<bool(const TMark&)>& gone);
    void Clear();

    void SetItemCount(int n);                          // marks beyond it go
    void ItemsDeleted(const std::vector<int>& items);  // ascending; later items move down

private:
    int Find(int item, int column, int subRow) const;

    std::vector<TMark> marks;
    std::vector<quint32> perItem;  // how many marks stand on each item
};
