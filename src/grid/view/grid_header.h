// The captions of a list: a click sorts, dragging moves a column, the right button opens the column's menu. A blue
// caption belongs to a filtered column.
#pragma once

#include <QHeaderView>

class TColumnData;
class TTabListGrid;

class TGridHeader final : public QHeaderView {
    Q_OBJECT
public:
    explicit TGridHeader(TTabListGrid& grid);
    int CaptionWidth(const TColumnData& column) const;  // what a column needs to show its caption

signals:
    void MenuWanted(int column, const QPoint& at);

protected:
    QSize sizeHint() const override;
    void paintEvent(QPaintEvent* e) override;
    void paintSection(QPainter* painter, const QRect& rect, int column) const override;
    bool viewportEvent(QEvent* e) override;
    void mousePressEvent(QMouseEvent* e) override;
    void mouseMoveEvent(QMouseEvent* e) override;
    void mouseReleaseEvent(QMouseEvent* e) override;
    void mouseDoubleClickEvent(QMouseEvent* e) override;
    void contextMenuEvent(QContextMenuEvent* e) override;

private:
    int ColumnAt(const QPoint& at) const;
    QString Hint(const TColumnData& column) const;
    std::unique_ptr<QMouseEvent> Unscrolled(QMouseEvent* e) const;
    int ArrowSize() const { return fontMetrics().height() * 2 / 3; }

    TTabListGrid& grid;
    int pressed = -1;
    bool inFixed = false;  // the drag began on a column that does not scroll
};
