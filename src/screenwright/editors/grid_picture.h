// The picture of a cell grid in its editor, painted by the cells themselves. Row 0 and column 0 are the headings: their
// rules size the lines, and they are dragged to move them. The picture changes nothing; it tells what the engineer did.
// A cell is a point of its column and its row.
#pragma once

#include <QAbstractScrollArea>

#include "frames/elements/cells/grid_axis.h"
#include "frames/elements/cells/grid_infos.h"

class TGridPicture : public QAbstractScrollArea {
public:
    explicit TGridPicture(TCustomGridInfos& infos);

    // Qt::Horizontal means the columns.
    std::function<void(QPoint cell)> OnSelect, OnDoubleClick;
    std::function<void(Qt::Orientation, int line)> OnSelectLine;
    std::function<void(Qt::Orientation, int line, int size)> OnSize;
    std::function<void(Qt::Orientation, int from, int to)> OnMove;
    std::function<void(QPoint from, QPoint to)> OnSwap;

    void LayOut();
    QRect Selection() const { return selection; }  // of cells; empty when there is none
    void SetSelection(const QRect& cells);
    void ScrollIntoView(QPoint cell);
    QRect CellRect(QPoint cell) const;  // empty while it is out of view

protected:
    void paintEvent(QPaintEvent* e) override;
    void resizeEvent(QResizeEvent*) override { LayOut(); }
    void scrollContentsBy(int, int) override;
    void changeEvent(QEvent* e) override;
    void mousePressEvent(QMouseEvent* e) override;
    void mouseMoveEvent(QMouseEvent* e) override;
    void mouseReleaseEvent(QMouseEvent* e) override;
    void mouseDoubleClickEvent(QMouseEvent* e) override;
    void keyPressEvent(QKeyEvent* e) override;

private:
    // What a press of the left button has begun.
    struct TDrag {
        enum TKind : quint8 { dkNone, dkRange, dkSwap, dkSize, dkMove } Kind = dkNone;
        Qt::Orientation Along = Qt::Horizontal;
        QPoint Cell = {};
        QPoint From = {}, To = {};  // pixels
    };

    TCustomGridInfos* Infos() const { return As<TCustomGridInfos>(infos.Get()); }
    const TGridAxis& Axis(Qt::Orientation along) const { return along == Qt::Horizontal ? across : down; }
    std::optional<QPoint> CellAt(QPoint pixel) const;
    std::optional<TDrag> SizingAt(QPoint pixel) const;
    int LineSize(Qt::Orientation along, int line) const;  // as it is being dragged
    void Press(QPoint at, Qt::KeyboardModifiers keys);
    void Release(Qt::KeyboardModifiers keys);
    void EndDrag();
    QRect DropPlace() const;

    const TComponentPtr infos;
    TGridAxis across, down;
    QRect selection;
    TDrag drag;
};
