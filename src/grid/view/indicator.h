// The narrow column in front of a list that shows which rows are marked. Drawing the mouse along it marks or unmarks
// rows; its head tells at a glance whether anything is marked or hidden.
#pragma once

#include <QBasicTimer>
#include <QHeaderView>

class TTabListGrid;

class TIndicator final : public QHeaderView {
public:
    explicit TIndicator(TTabListGrid& grid);

protected:
    QSize sizeHint() const override { return {width(), 0}; }
    void paintSection(QPainter* painter, const QRect& rect, int row) const override;
    void mousePressEvent(QMouseEvent* e) override;
    void mouseMoveEvent(QMouseEvent* e) override;
    void mouseReleaseEvent(QMouseEvent* e) override;
    void mouseDoubleClickEvent(QMouseEvent* e) override { mousePressEvent(e); }
    void contextMenuEvent(QContextMenuEvent* e) override;
    void timerEvent(QTimerEvent* e) override;

private:
    void MarkUpTo(int row);

    TTabListGrid& grid;
    QBasicTimer scroll;   // runs while the button is down
    int last = -1;        // row marked last
    bool target = false;  // the drag sets marks, or clears them
};

class TIndicatorHead final : public QWidget {
public:
    explicit TIndicatorHead(TTabListGrid& grid);

protected:
    bool event(QEvent* e) override;
    void paintEvent(QPaintEvent*) override;
    void mouseReleaseEvent(QMouseEvent* e) override;

private:
    TTabListGrid& grid;
};
