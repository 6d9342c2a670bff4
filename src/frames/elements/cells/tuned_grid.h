// The table on a frame. It only lays out, scrolls and selects: its columns, rows and cells are those of its Infos,
// which several tables may share. The first row and the first column are headings: they stay in view and cannot be
// selected.
//
// Selecting a cell may write to the plant, so only a click or a key in the table does it.
#pragma once

#include "frames/elements/cells/grid_axis.h"
#include "frames/elements/cells/grid_infos.h"
#include "frames/kernel/window_elem.h"

class TCustomTunedGrid : public TWindowElem, private TGridWatcher {
public:
    static const TClassInfo Info;
    TCustomTunedGrid();
    ~TCustomTunedGrid() override;

    TRef<TCustomGridInfos> Infos{*this};

    // A position is a point: column, row.
    QRect CellRect(QPoint cell) const;  // empty while it is scrolled away
    QPoint CellAt(QPoint at) const;     // (-1, -1) where there is none
    QPoint Current() const { return current; }

    void Changed() override;
    void Resized() override { LayOut(); }
    void Paint(QPainter& p) override;
    void MouseDown(const TMouse& m) override;
    TComponent* PopupMenuAt(QPoint at) override;
    bool OrdersByMoves() const override { return attached && attached->OrdersBySelection(); }

protected:
    QWidget* MakeWidget(QWidget* parent) override;
    void ShowState() override;

private:
    class TGridCanvas;

    void GridChanged(TGridChange change, int col, int row) override;
    void GridInfosGone() override;
    void AttachToInfos();

    void LayOut();
    void ScrollTo(QPoint first);
    void Select(QPoint cell);
    bool KeyDown(int key, bool withControl);  // false for a key that is not the table's
    void PaintCells(QPainter& p, const QRect& part);
    void PaintLines(QPainter& p) const;

    TCustomGridInfos* attached = nullptr;
    TGridAxis across, down;
    QRect inner;  // within the border and the scroll bars
    QPoint current{1, 1};
};

class TVOLQCommonDataGrid : public TCustomTunedGrid {
public:
    static const TClassInfo Info;
};
