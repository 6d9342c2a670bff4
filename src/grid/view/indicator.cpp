#include "grid/view/indicator.h"

#include <QHelpEvent>
#include <QMenu>
#include <QPainter>
#include <QScrollBar>

#include "grid/view/tab_list_grid.h"
#include "widgets/look.h"

TIndicator::TIndicator(TTabListGrid& grid) : QHeaderView(Qt::Vertical, &grid), grid(grid) {
    setSectionResizeMode(Fixed);
    setHighlightSections(false);
    setMinimumSectionSize(8);
}

void TIndicator::paintSection(QPainter* painter, const QRect& rect, int row) const {
    const TGridColors colors(palette());
    painter->fillRect(rect, colors.Line);
    painter->fillRect(rect.adjusted(0, 0, -1, -1), row == grid.CurrentRow() ? colors.CurrentRow : colors.Fixed);
    if (!grid.IsRowMarked(row)) return;
    const int half = std::min(rect.width(), rect.height()) / 2 - 5;
    const QPointF middle = QRectF(rect).center();
    const QPointF mark[] = {middle + QPointF(-half, -half), middle + QPointF(half, 0), middle + QPointF(-half, half)};
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->setBrush(grid.Items.ShowMarkedOnly() ? colors.Filtered : colors.Text);
    painter->drawPolygon(mark, 3);
    painter->restore();
}

// A fast mouse skips rows, so all rows between the last one and this one are marked too.
void TIndicator::MarkUpTo(int row) {
    if (row < 0 || row == last) return;
    const int step = last < 0 || row > last ? 1 : -1;
    for (int r = last < 0 ? row : last + step;; r += step) {
        grid.SetRowMark(r, target);
        if (r == row) break;
    }
    last = row;
}

void TIndicator::mousePressEvent(QMouseEvent* e) {
    const int row = logicalIndexAt(e->position().toPoint());
    if (e->button() != Qt::LeftButton || row < 0 || !(grid.Options() & goMarking)) return;
    grid.FocusGrid();
    target = !grid.IsRowMarked(row);
    last = -1;
    MarkUpTo(row);
    scroll.start(60, this);
}

void TIndicator::mouseMoveEvent(QMouseEvent* e) {
    if (scroll.isActive() && rect().contains(QPoint(0, int(e->position().y()))))
        MarkUpTo(logicalIndexAt(QPoint(0, int(e->position().y()))));
}

void TIndicator::mouseReleaseEvent(QMouseEvent*) {
    scroll.stop();
}

void TIndicator::timerEvent(QTimerEvent* e) {
    if (e->timerId() != scroll.timerId()) return QHeaderView::timerEvent(e);
    const int y = mapFromGlobal(QCursor::pos()).y(), step = y < 0 ? -1 : y > height() ? 1 : 0;
    if (step == 0) return;
    QScrollBar* bar = grid.verticalScrollBar();
    bar->setValue(bar->value() + step);
    const int bottom = logicalIndexAt(QPoint(0, height() - 1));
    MarkUpTo(step < 0 ? logicalIndexAt(QPoint(0, 0)) : bottom < 0 ? grid.Items.RowCount() - 1 : bottom);
}

void TIndicator::contextMenuEvent(QContextMenuEvent* e) {
    grid.FocusGrid();
    if (grid.PopupMenuMark) grid.PopupMenuMark->popup(e->globalPos());
}

TIndicatorHead::TIndicatorHead(TTabListGrid& grid) : QWidget(&grid), grid(grid) {}

void TIndicatorHead::paintEvent(QPaintEvent*) {
    const TGridColors colors(palette());
    const QColor color = grid.Items.IsFiltered() ? colors.Filtered : colors.Text;
    QPainter painter(this);
    painter.fillRect(rect(), colors.Fixed);
    painter.fillRect(width() - 1, 3, 1, height() - 6, colors.Line);
    painter.fillRect(0, height() - 1, width(), 1, Mix(colors.Base, colors.Text, 0.3));
    const double half = std::min(width(), height()) / 2.0 - 5;
    const QPointF middle(width() / 2.0 - 0.5, height() / 2.0 - 0.5);
    const QPointF rhombus[] = {middle + QPointF(-half, 0), middle + QPointF(0, -half), middle + QPointF(half, 0),
                               middle + QPointF(0, half)};
    const bool marked = grid.Items.Marks.Count() > 0;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(color, marked ? 1 : 1.5));
    painter.setBrush(marked ? QBrush(color) : Qt::NoBrush);
    painter.drawPolygon(rhombus, 4);
}

bool TIndicatorHead::event(QEvent* e) {
    if (e->type() != QEvent::ToolTip) return QWidget::event(e);
    ShowHint(this, static_cast<QHelpEvent*>(e)->globalPos(), grid.GetStatusText().remove(u'\r'), rect());
    return true;
}

void TIndicatorHead::mouseReleaseEvent(QMouseEvent* e) {
    grid.FocusGrid();
    if (grid.PopupMenuMark) grid.PopupMenuMark->popup(e->globalPosition().toPoint());
}
