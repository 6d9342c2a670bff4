// Rows and columns of pointers. It owns nothing: it keeps positions, and tells its owner of each one that comes, goes
// or moves. A matrix without columns can still have rows.
#pragma once

#include <algorithm>
#include <functional>
#include <vector>

#include "base/errors.h"

// Takes an item out and puts it in at another index.
template <class T>
void MoveItem(std::vector<T>& items, int from, int to) {
    const auto first = items.begin();
    if (from < to)
        std::rotate(first + from, first + from + 1, first + to + 1);
    else
        std::rotate(first + to, first + from, first + from + 1);
}

template <class T>
class TDataMatrix {
public:
    std::function<T*(int row, int col)> OnCreateCell;             // gives what a new position holds
    std::function<void(int row, int col, T* cell)> OnDeleteCell;  // before the position goes
    std::function<void(int row, int col, T* cell)> OnMoveCell;    // with its new indexes
    std::function<void(int rows, int cols)> OnResize;             // after SetRowCount and SetColCount only

    int RowCount() const { return rowCount; }
    int ColCount() const { return int(columns.size()); }
    bool Has(int row, int col) const { return HasRow(row) && HasCol(col); }

    T* GetCell(int row, int col) const { return Has(row, col) ? columns[size_t(col)][size_t(row)] : nullptr; }
    void SetCell(int row, int col, T* cell) {
        if (Has(row, col)) columns[size_t(col)][size_t(row)] = cell;
    }
    void ClearReferences(const T* cell) {
        for (auto& column : columns) std::ranges::replace(column, cell, nullptr);
    }

    void SetRowCount(int count) {
        Assert(count >= 0);
        if (count == rowCount) return;
        for (; rowCount < count; ++rowCount)
            for (int col = 0; col < ColCount(); ++col) columns[size_t(col)].push_back(Created(rowCount, col));
        while (rowCount > count) RemoveRow(rowCount - 1);
        if (OnResize) OnResize(rowCount, ColCount());
    }
    void SetColCount(int count) {
        Assert(count >= 0);
        if (count == ColCount()) return;
        while (ColCount() < count) {
            std::vector<T*> column;
            for (int row = 0; row < rowCount; ++row) column.push_back(Created(row, ColCount()));
            columns.push_back(std::move(column));
        }
        while (ColCount() > count) RemoveCol(ColCount() - 1);
        if (OnResize) OnResize(rowCount, count);
    }

    // These give false when they had nothing to do.
    bool EnsureSize(int rows, int cols) { return Resize(std::max(rows, rowCount), std::max(cols, ColCount())); }
    bool LimitSize(int rows, int cols) {
        return rows >= 0 && cols >= 0 && Resize(std::min(rows, rowCount), std::min(cols, ColCount()));
    }
    void Clear() { LimitSize(0, 0); }

    bool MoveCol(int from, int to) {
        if (from == to || !HasCol(from) || !HasCol(to)) return false;
        MoveItem(columns, from, to);
        for (int row = 0; row < rowCount; ++row)
            for (int col = std::min(from, to); col <= std::max(from, to); ++col) Moved(row, col);
        return true;
    }
    bool MoveRow(int from, int to) {
        if (from == to || !HasRow(from) || !HasRow(to)) return false;
        for (auto& column : columns) MoveItem(column, from, to);
        for (int col = 0; col < ColCount(); ++col)
            for (int row = std::min(from, to); row <= std::max(from, to); ++row) Moved(row, col);
        return true;
    }
    bool DeleteCol(int index) {
        if (!HasCol(index)) return false;
        RemoveCol(index);
        for (int col = index; col < ColCount(); ++col)
            for (int row = 0; row < rowCount; ++row) Moved(row, col);
        return true;
    }
    bool DeleteRow(int index) {
        if (!HasRow(index)) return false;
        RemoveRow(index);
        for (int row = index; row < rowCount; ++row)
            for (int col = 0; col < ColCount(); ++col) Moved(row, col);
        return true;
    }

private:
    bool HasRow(int row) const { return row >= 0 && row < rowCount; }
    bool HasCol(int col) const { return col >= 0 && col < ColCount(); }
    T* Created(int row, int col) const { return OnCreateCell ? OnCreateCell(row, col) : nullptr; }
    void Moved(int row, int col) const {
        if (OnMoveCell) OnMoveCell(row, col, GetCell(row, col));
    }

    bool Resize(int rows, int cols) {
        if (rows == rowCount && cols == ColCount()) return false;
        SetRowCount(rows);
        SetColCount(cols);
        return true;
    }
    void RemoveRow(int row) {
        for (int col = 0; OnDeleteCell && col < ColCount(); ++col) OnDeleteCell(row, col, GetCell(row, col));
        for (auto& column : columns) column.erase(column.begin() + row);
        --rowCount;
    }
    void RemoveCol(int col) {
        for (int row = 0; OnDeleteCell && row < rowCount; ++row) OnDeleteCell(row, col, GetCell(row, col));
        columns.erase(columns.begin() + col);
    }

    std::vector<std::vector<T*>> columns;
    int rowCount = 0;
};
