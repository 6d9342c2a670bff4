// What a cell grid consists of: an invisible component whose children describe its columns, its rows and its cells
// (grid_info.h), and stand in the file in that order. Grid controls (tuned_grid.h) and the designer's editor only show
// it: they attach themselves and are told what to paint anew.
#pragma once

#include "frames/elements/cells/data_matrix.h"
#include "frames/elements/cells/grid_info.h"
#include "frames/elements/cells/repository.h"
#include "frames/kernel/invisible_elem.h"

class TFreeNames;

enum TGridChange : quint8 {
    gcLayout,  // counts, sizes or order; descriptions may have been freed
    gcCell,    // the only one with a column and a row; the cell may be another one now
    gcAll,
};

class TGridWatcher {
public:
    virtual void GridChanged(TGridChange change, int col, int row) = 0;
    virtual void GridInfosGone() = 0;  // it is being freed: ask it nothing, and don't detach

protected:
    ~TGridWatcher() = default;
};

// Stores nothing: it is the line of the inspector on which the editor of the grid hangs.
struct TGridInfoItems : TObj {
    static const TClassInfo Info;
    explicit TGridInfoItems(TCustomGridInfos& owner) : Owner(owner) {}

    TCustomGridInfos& Owner;
};

class TCustomGridInfos : public TInvisibleElem {
public:
    static const TClassInfo Info;
    static constexpr int MaxPositions = 100'000;  // no screen shows so many: a larger grid is damage

    TCustomGridInfos() = default;
    ~TCustomGridInfos() override;

    TCustomDesignInfo EditorDesignInfo;  // emptied outside the designer
    TGridInfoItems InfoItems{*this};
    TGridInfoClassID DefaultCol{TDefaultCol::Info}, DefaultRow{TDefaultRow::Info}, DefaultCell{TDefaultCell::Info};

    int ColCount() const { return int(cols.size()); }
    int RowCount() const { return int(rows.size()); }
    // All null outside the grid. Inside it no position is ever empty: a cell that is taken away leaves a default one.
    TCustomColInfo* GetColInfo(int index) const;
    TCustomRowInfo* GetRowInfo(int index) const;
    TCustomCellInfo* GetCellInfo(int row, int col) const { return matrix.GetCell(row, col); }
    const TClassInfo* GetCellInfoClass(int row, int col) const;

    // New descriptions get free names, and are bound if the frame is. A size is changed by Set("Width"), Set("Height").
    void SetColCount(int count);  // a negative one is ignored; more than MaxPositions throw EValue
    void SetRowCount(int count);
    void MoveCol(int from, int to);
    void MoveRow(int from, int to);
    void DeleteCol(int index);
    void DeleteRow(int index);
    bool SwapCells(int row1, int col1, int row2, int col2);
    // The new cell takes the name and the place of the old one. False, and nothing is changed, outside the grid and for
    // a class that is no heir of DefaultCell.BaseClass.
    bool SetCellInfo(int row, int col, std::unique_ptr<TComponent> cell);
    bool SetCellInfoClass(int row, int col, const TClassInfo& info);  // a cell of that very class stays
    bool StampCell(int row, int col, const TStorageItem& item);

    TComponent* CellContextMenu(int row, int col);
    virtual bool CanSelectCell(int row, int col);
    virtual bool OrdersBySelection() const { return false; }
    void DrawCell(int row, int col, QPainter& p, const QRect& r);  // a fault is logged

    // Changes wait while an update is open, and while nobody is attached.
    void AttachControl(TGridWatcher& watcher);
    void DetachControl(TGridWatcher& watcher) { std::erase(watchers, &watcher); }
    void BeginUpdate() { ++openUpdates; }
    void EndUpdate();
    void CellChanged(int row, int col);
    void LayoutChanged();
    void InvalidateAll();

    void Loaded() override;
    void Changed() override { InvalidateAll(); }

protected:
    void ChildTaken(TComponent& child) override;

private:
    void CheckSize(qint64 rowCount, qint64 colCount) const;
    TGridInfo& AddInfo(const TGridInfoClassID& choice, TFreeNames& names);
    void Resize(int rowCount, int colCount);
    void Settle(TFreeNames& names);
    void Settle();
    bool IsInPlace(TComponent& child) const;
    void Flush();

    std::vector<TCustomColInfo*> cols;
    std::vector<TCustomRowInfo*> rows;
    TDataMatrix<TCustomCellInfo> matrix;

    std::vector<TGridWatcher*> watchers;
    int openUpdates = 0;
    bool isLayoutPending = false, isAllPending = false;
    std::vector<QPoint> pendingCells;  // column and row
};

// What is changed during its life is told at its end.
class TGridUpdate {
public:
    explicit TGridUpdate(TCustomGridInfos& infos) : infos(infos) { infos.BeginUpdate(); }
    ~TGridUpdate() { infos.EndUpdate(); }
    TGridUpdate(const TGridUpdate&) = delete;

private:
    TCustomGridInfos& infos;
};
