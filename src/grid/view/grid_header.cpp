#include "grid/view/grid_header.h"

#include <QHelpEvent>
#include <QMouseEvent>
#include <QPainter>

#include "base/ask.h"
#include "grid/model/filter.h"
#include "grid/view/tab_list_grid.h"
#include "widgets/look.h"
#include "widgets/screen_locale.h"

TGridHeader::TGridHeader(TTabListGrid& grid) : QHeaderView(Qt::Horizontal, &grid), grid(grid) {
    setSectionsClickable(true);
    setSectionsMovable(true);
    setHighlightSections(false);
    setMinimumSectionSize(5);
    setDefaultAlignment(Qt::AlignCenter);
    // Columns that do not scroll stay together: one dropped among them becomes the first that scrolls.
    connect(this, &QHeaderView::sectionMoved, this, [this](int column, int from, int to) {
        const int fixed = this->grid.FixedCols();
        const std::vector<int> shown = this->grid.ShownOrder();
        if (fixed == 0 || size_t(fixed) >= shown.size()) return;
        const int end = visualIndex(shown[fixed]);
        if (from >= end && to < end && visualIndex(column) == to) moveSection(to, end);
    });
}

QSize TGridHeader::sizeHint() const {
    int height = fontMetrics().height() + 8;
    for (int i = 0; i < grid.Items.ColumnCount(); ++i)
        if (const TColumnData& column = grid.Items.Column(i); column.Visible() && (column.Options & coVertCaption))
            height = std::max(height, std::min(160, fontMetrics().horizontalAdvance(column.Caption) + 12));
    return {0, height};
}

int TGridHeader::CaptionWidth(const TColumnData& column) const {
    if (column.Options & coVertCaption) return fontMetrics().height() + 6;
    const int arrow = &column == grid.Items.SortColumn() ? ArrowSize() + 6 : 0;
    return fontMetrics().horizontalAdvance(column.Caption) + 2 * CellMargin + 2 + arrow;
}

void TGridHeader::paintEvent(QPaintEvent* e) {
    const TGridColors colors(palette());
    QHeaderView::paintEvent(e);
    QPainter painter(viewport());
    painter.fillRect(length() - offset(), 0, width(), height(), colors.Fixed);  // behind the last column
    if (grid.FixedCols() == 0) return;
    const int width = grid.FixedWidth();
    painter.fillRect(0, 0, width, height(), colors.Fixed);
    for (int column : grid.ShownOrder())
        if (grid.IsFixed(column))
            paintSection(&painter, {sectionPosition(column), 0, sectionSize(column), height()}, column);
    painter.fillRect(width - 1, 0, 1, height(), Mix(colors.Base, Qt::black, 0.4));
}

void TGridHeader::paintSection(QPainter* painter, const QRect& rect, int i) const {
    const TColumnData& column = grid.Items.Column(i);
    const TGridColors colors(palette());
    painter->save();
    painter->setClipRect(rect, Qt::IntersectClip);
    painter->fillRect(rect, i == pressed ? Mix(colors.Fixed, colors.Text, 0.1) : colors.Fixed);
    painter->fillRect(rect.right(), rect.top() + 3, 1, rect.height() - 6, colors.Line);
    painter->fillRect(rect.left(), rect.bottom(), rect.width(), 1, Mix(colors.Base, colors.Text, 0.3));

    QRect text = rect.adjusted(CellMargin, 0, -CellMargin - 1, -1);
    if (&column == grid.Items.SortColumn()) {
        const int size = ArrowSize();
        const double half = size / 2.0, turn = column.Ascending ? -half * 0.6 : half * 0.6;
        const QPointF middle(text.right() - half, rect.center().y() + 0.5);
        const QPointF arrow[] = {middle + QPointF(-half, -turn), middle + QPointF(half, -turn),
                                 middle + QPointF(0, turn)};
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(Qt::NoPen);
        painter->setBrush(Mix(colors.Fixed, colors.Text, 0.65));
        painter->drawPolygon(arrow, 3);
        text.setRight(text.right() - size - 6);
    }

    painter->setPen(column.IsFilterActive() ? colors.Filtered : colors.Text);
    if (column.Options & coVertCaption) {
        painter->translate(rect.left(), rect.bottom() - 4);
        painter->rotate(-90);
        painter->drawText(QRect(0, 0, rect.height() - 8, rect.width()), Qt::AlignVCenter | Qt::TextWordWrap,
                          column.Caption);
    } else {
        const bool fits = fontMetrics().horizontalAdvance(column.Caption) <= text.width();
        const Qt::Alignment side = fits                              ? Qt::AlignHCenter
                                   : column.Options & coRightCaption ? Qt::AlignRight
                                                                     : Qt::AlignLeft;
        const auto elide = column.Options & coRightCaption ? Qt::ElideLeft : Qt::ElideRight;
        painter->drawText(text, int(side | Qt::AlignVCenter) | Qt::TextSingleLine,
                          fits ? column.Caption : fontMetrics().elidedText(column.Caption, elide, text.width()));
    }
    painter->restore();
}

QString TGridHeader::Hint(const TColumnData& column) const {
    QString hint = column.CaptionHint;
    if (hint.isEmpty() && CaptionWidth(column) > column.Width()) hint = column.Caption;
    if (!column.IsFilterActive()) return hint;
    const QString filter = column.Filter()->GetText(ScreenLocale);
    if (filter.isEmpty()) return hint;
    return (hint.isEmpty() ? hint : hint + u'\n') + u"Фильтр: "_s + filter + u'.';
}

bool TGridHeader::viewportEvent(QEvent* e) {
    if (e->type() != QEvent::ToolTip) return QHeaderView::viewportEvent(e);
    auto* help = static_cast<QHelpEvent*>(e);
    if (const int column = ColumnAt(help->pos()); column >= 0)
        ShowHint(viewport(), help->globalPos(), Hint(grid.Items.Column(column)), rect());
    return true;
}

// ── Mouse. Qt believes that fixed columns scroll too, so a position over them is shifted by the scroll offset. ──────

int TGridHeader::ColumnAt(const QPoint& at) const {
    return logicalIndexAt(at.x() < grid.FixedWidth() ? at.x() - offset() : at.x());
}

std::unique_ptr<QMouseEvent> TGridHeader::Unscrolled(QMouseEvent* e) const {
    const QPointF at = e->position() - QPointF(inFixed ? offset() : 0, 0);
    return std::make_unique<QMouseEvent>(e->type(), at, e->globalPosition(), e->button(), e->buttons(), e->modifiers());
}

void TGridHeader::mousePressEvent(QMouseEvent* e) {
    if (e->button() != Qt::LeftButton) return;
    inFixed = e->position().x() < grid.FixedWidth();
    setSectionsMovable(!inFixed);
    pressed = cursor().shape() == Qt::SplitHCursor ? -1 : ColumnAt(e->position().toPoint());
    if (pressed >= 0 && (grid.Items.Column(pressed).Options & coDisableSort)) pressed = -1;
    viewport()->update();
    QHeaderView::mousePressEvent(Unscrolled(e).get());
}

void TGridHeader::mouseMoveEvent(QMouseEvent* e) {
    if (e->buttons() == Qt::NoButton) inFixed = e->position().x() < grid.FixedWidth();
    QHeaderView::mouseMoveEvent(Unscrolled(e).get());
}

void TGridHeader::mouseReleaseEvent(QMouseEvent* e) {
    pressed = -1;
    viewport()->update();
    Guarded([&] { QHeaderView::mouseReleaseEvent(Unscrolled(e).get()); });
}

void TGridHeader::mouseDoubleClickEvent(QMouseEvent* e) {
    Guarded([&] { QHeaderView::mouseDoubleClickEvent(Unscrolled(e).get()); });
}

void TGridHeader::contextMenuEvent(QContextMenuEvent* e) {
    if (const int column = ColumnAt(e->pos()); column >= 0) emit MenuWanted(column, e->globalPos());
}
