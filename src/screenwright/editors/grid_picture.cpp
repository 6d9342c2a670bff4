#include "screenwright/editors/grid_picture.h"

#include <algorithm>

#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

#include "base/ask.h"

namespace {

constexpr int ruleReach = 3;  // pixels to either side of a rule in which the mouse takes it

int PartAlong(Qt::Orientation along, QPoint point) {
    return along == Qt::Horizontal ? point.x() : point.y();
}

void DrawCellMarker(QPainter& p, const QRect& r) {
    constexpr int inset = 4;
    p.setBrush(Qt::NoBrush);
    p.setPen(QPen(Qt::black, 1, Qt::DashLine));
    p.drawRect(r.adjusted(0, 0, -1, -1));
    p.setPen(QPen(Qt::darkGray, 2));
    if (std::min(r.width(), r.height()) > 2 * inset) p.drawRect(r.adjusted(inset, inset, -inset, -inset));
}

}  // namespace

TGridPicture::TGridPicture(TCustomGridInfos& infos) : infos(&infos) {
    viewport()->setMouseTracking(true);
}

// ── Lines and cells ─────────────────────────────────────────────────────────────────────────────────────────────────

int TGridPicture::LineSize(Qt::Orientation along, int line) const {
    const TGridInfo* info = Infos()->GetRowInfo(line);
    if (along == Qt::Horizontal) info = Infos()->GetColInfo(line);
    if (!info) return 0;
    const bool isDragged = drag.Kind == TDrag::dkSize && drag.Along == along && PartAlong(along, drag.Cell) == line;
    const int by = isDragged ? PartAlong(along, drag.To - drag.From) : 0;
    return by ? std::max(info->Size + by, 1) : info->Size;
}

void TGridPicture::LayOut() {
    if (!Infos()) return;
    const auto layOut = [this](TGridAxis& axis, Qt::Orientation along, int count, int room, QScrollBar& bar) {
        std::vector<int> sizes;
        for (int line = 0; line < std::max(count, 2); ++line) sizes.push_back(LineSize(along, line));
        axis.SetSizes(std::move(sizes));
        axis.SetView(0, room);
        bar.setRange(1, axis.LastFirst());
        bar.setPageStep(axis.Page());
    };
    layOut(across, Qt::Horizontal, Infos()->ColCount(), viewport()->width(), *horizontalScrollBar());
    layOut(down, Qt::Vertical, Infos()->RowCount(), viewport()->height(), *verticalScrollBar());
    SetSelection(selection & QRect(0, 0, Infos()->ColCount(), Infos()->RowCount()));
}

void TGridPicture::scrollContentsBy(int, int) {
    across.ScrollTo(horizontalScrollBar()->value());
    down.ScrollTo(verticalScrollBar()->value());
    viewport()->update();
}

void TGridPicture::ScrollIntoView(QPoint cell) {
    if (cell.x() > 0) horizontalScrollBar()->setValue(across.FirstToShow(cell.x()));
    if (cell.y() > 0) verticalScrollBar()->setValue(down.FirstToShow(cell.y()));
}

void TGridPicture::SetSelection(const QRect& cells) {
    selection = cells;
    viewport()->update();
}

QRect TGridPicture::CellRect(QPoint cell) const {
    const TGridAxis::TLine *col = across.Find(cell.x()), *row = down.Find(cell.y());
    return col && row ? QRect(col->Start, row->Start, col->Size, row->Size) : QRect();
}

std::optional<QPoint> TGridPicture::CellAt(QPoint pixel) const {
    const QPoint cell(across.LineAt(pixel.x()), down.LineAt(pixel.y()));
    return cell.x() >= 0 && cell.y() >= 0 ? std::optional(cell) : std::nullopt;
}

// ── Painting ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TGridPicture::paintEvent(QPaintEvent*) {
    if (!Infos()) return;
    QPainter p(viewport());
    for (const TGridAxis::TLine& row : down.InView())
        for (const TGridAxis::TLine& col : across.InView()) {
            const QRect r(col.Start, row.Start, col.Size, row.Size);
            p.fillRect(r.adjusted(0, 0, 1, 1), row.Index && col.Index ? Qt::lightGray : Qt::black);
            p.fillRect(r, Qt::white);
            Infos()->DrawCell(row.Index, col.Index, p, r);
            if (selection.contains(col.Index, row.Index)) DrawCellMarker(p, r);
        }
    p.setBrush(Qt::NoBrush);
    p.setPen(QPen(palette().highlight(), 2));
    if (const QRect place = DropPlace(); !place.isEmpty()) p.drawRect(place);
}

// Where the dragged cell or line would go.
QRect TGridPicture::DropPlace() const {
    const std::optional<QPoint> target = CellAt(drag.To);
    if (!target || *target == drag.Cell) return {};
    if (drag.Kind == TDrag::dkSwap) return CellRect(*target);
    const int line = PartAlong(drag.Along, *target);
    if (drag.Kind != TDrag::dkMove || line == 0 || line == PartAlong(drag.Along, drag.Cell)) return {};
    return CellRect(drag.Along == Qt::Horizontal ? QPoint(line, 0) : QPoint(0, line));
}

// ── The mouse and the keys ──────────────────────────────────────────────────────────────────────────────────────────

// Of two rules in reach the later one is taken, or a line that has been shrunk to nothing could never grow again.
std::optional<TGridPicture::TDrag> TGridPicture::SizingAt(QPoint pixel) const {
    std::optional<TDrag> found;
    for (const Qt::Orientation along : {Qt::Vertical, Qt::Horizontal}) {
        const bool isInHeading = (along == Qt::Horizontal ? down.LineAt(pixel.y()) : across.LineAt(pixel.x())) == 0;
        for (const TGridAxis::TLine& line : Axis(along).InView())
            if (isInHeading && std::abs(line.End() - PartAlong(along, pixel)) <= ruleReach)
                found = TDrag{TDrag::dkSize, along, {line.Index, line.Index}, pixel, pixel};
    }
    return found;
}

void TGridPicture::mousePressEvent(QMouseEvent* e) {
    EndDrag();
    if (e->button() == Qt::LeftButton && Infos()) Guarded([&] { Press(e->pos(), e->modifiers()); });
}

void TGridPicture::Press(QPoint at, Qt::KeyboardModifiers keys) {
    if (const std::optional<TDrag> sizing = SizingAt(at); sizing && !keys) {
        drag = *sizing;
        return;
    }
    const std::optional<QPoint> cell = CellAt(at);
    if (!cell) return;
    const bool isHeading = cell->x() == 0 || cell->y() == 0;
    if (isHeading && keys & Qt::AltModifier) return OnSelectLine(Qt::Vertical, cell->y());
    if (isHeading && keys & Qt::ControlModifier) return OnSelectLine(Qt::Horizontal, cell->x());
    OnSelect(*cell);
    const TDrag::TKind kind = keys & Qt::ShiftModifier ? TDrag::dkSwap
                              : !isHeading             ? TDrag::dkRange
                              : cell->isNull()         ? TDrag::dkNone
                                                       : TDrag::dkMove;
    drag = {kind, cell->y() == 0 ? Qt::Horizontal : Qt::Vertical, *cell, at, at};
}

void TGridPicture::mouseMoveEvent(QMouseEvent* e) {
    drag.To = e->pos();
    if (drag.Kind == TDrag::dkNone) {
        const std::optional<TDrag> sizing = SizingAt(e->pos());
        return viewport()->setCursor(!sizing                           ? Qt::ArrowCursor
                                     : sizing->Along == Qt::Horizontal ? Qt::SplitHCursor
                                                                       : Qt::SplitVCursor);
    }
    if (const std::optional<QPoint> cell = CellAt(e->pos()); cell && drag.Kind == TDrag::dkRange)
        selection = QRect::span(drag.Cell, {std::max(cell->x(), 1), std::max(cell->y(), 1)});
    LayOut();
}

void TGridPicture::mouseReleaseEvent(QMouseEvent* e) {
    if (e->button() != Qt::LeftButton || !Infos()) return;
    drag.To = e->pos();
    Guarded([&] { Release(e->modifiers()); });
}

void TGridPicture::Release(Qt::KeyboardModifiers keys) {
    const TDrag ended = drag;
    const int line = PartAlong(ended.Along, ended.Cell), size = LineSize(ended.Along, line);
    const std::optional<QPoint> target = DropPlace().isEmpty() ? std::nullopt : CellAt(ended.To);
    EndDrag();
    if (ended.Kind == TDrag::dkSize) OnSize(ended.Along, line, size);
    if (ended.Kind == TDrag::dkMove && target) OnMove(ended.Along, line, PartAlong(ended.Along, *target));
    if (ended.Kind == TDrag::dkSwap && target && keys & Qt::ShiftModifier) OnSwap(ended.Cell, *target);
}

void TGridPicture::EndDrag() {
    drag = {};
    LayOut();
}

void TGridPicture::changeEvent(QEvent* e) {
    if (e->type() == QEvent::ActivationChange && !isActiveWindow()) EndDrag();
    QAbstractScrollArea::changeEvent(e);
}

void TGridPicture::mouseDoubleClickEvent(QMouseEvent* e) {
    const std::optional<QPoint> cell = CellAt(e->pos());
    if (!cell || e->button() != Qt::LeftButton || e->modifiers() || SizingAt(e->pos())) return mousePressEvent(e);
    Guarded([&] { OnDoubleClick(*cell); });
}

void TGridPicture::keyPressEvent(QKeyEvent* e) {
    if (drag.Kind != TDrag::dkNone) return e->key() == Qt::Key_Escape ? EndDrag() : void();
    const QPoint step((e->key() == Qt::Key_Right) - (e->key() == Qt::Key_Left),
                      (e->key() == Qt::Key_Down) - (e->key() == Qt::Key_Up));
    if (step.isNull() || !Infos()) return QAbstractScrollArea::keyPressEvent(e);
    const QPoint cell = selection.isEmpty() ? QPoint(1, 1) : selection.topLeft() + step;
    if (!Infos()->GetCellInfo(cell.y(), cell.x())) return;
    ScrollIntoView(cell);
    Guarded([&] { OnSelect(cell); });
}
