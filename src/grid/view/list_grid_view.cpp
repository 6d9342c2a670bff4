// The list grid's painting and input: fixed columns, hints, keys and mouse.
#include <QApplication>
#include <QHeaderView>
#include <QHelpEvent>
#include <QMenu>
#include <QPainter>
#include <QScrollBar>

#include "base/ask.h"
#include "grid/view/cell_delegate.h"
#include "grid/view/list_grid.h"
#include "grid/view/list_model.h"
#include "widgets/look.h"
#include "widgets/screen_locale.h"

// ── Fixed columns are the first ones of the header. Qt scrolls them with the others, so they are painted again on ───
// top, at their unscrolled place, and the mouse finds them there.

int TListGrid::FixedEnd() const {
    int visual = 0;
    for (int left = fixedCols; left > 0 && visual < Items.ColumnCount(); ++visual)
        if (!isColumnHidden(horizontalHeader()->logicalIndex(visual))) --left;
    return visual;
}

int TListGrid::FixedCols() const {
    return fixedCols;
}

void TListGrid::SetFixedCols(int n) {
    fixedCols = std::clamp(n, 0, std::max(0, int(ShownOrder().size()) - 1));
    if (IsFixed(currentIndex().column())) SetCurrent(CurrentRow(), -1);
    viewport()->update();
    horizontalHeader()->viewport()->update();
}

bool TListGrid::IsFixed(int column) const {
    return fixedCols > 0 && column >= 0 && horizontalHeader()->visualIndex(column) < FixedEnd();
}

int TListGrid::FixedWidth() const {
    int width = 0;
    for (int visual = 0, end = FixedEnd(); visual < end; ++visual)
        width += columnWidth(horizontalHeader()->logicalIndex(visual));
    return width;
}

QRect TListGrid::visualRect(const QModelIndex& index) const {
    QRect rect = QTableView::visualRect(index);
    if (IsFixed(index.column())) rect.moveLeft(horizontalHeader()->sectionPosition(index.column()));
    return rect;
}

QModelIndex TListGrid::indexAt(const QPoint& at) const {
    if (at.x() >= FixedWidth()) return QTableView::indexAt(at);
    return listModel->index(rowAt(at.y()), horizontalHeader()->logicalIndexAt(at.x() - horizontalHeader()->offset()));
}

void TListGrid::scrollTo(const QModelIndex& index, ScrollHint hint) {
    QScrollBar* bar = horizontalScrollBar();
    const int left = bar->value();
    QTableView::scrollTo(index, hint);
    if (IsFixed(index.column()))
        bar->setValue(left);
    else if (const int hidden = FixedWidth() - columnViewportPosition(index.column()); hidden > 0)
        bar->setValue(bar->value() - hidden);
}

void TListGrid::scrollContentsBy(int dx, int dy) {
    QTableView::scrollContentsBy(dx, dy);
    if (dx == 0 || fixedCols == 0) return;
    viewport()->update();
    horizontalHeader()->viewport()->update();
}

void TListGrid::paintEvent(QPaintEvent* e) {
    QTableView::paintEvent(e);
    const int width = FixedWidth();
    if (width == 0 || !e->region().intersects(QRect(0, 0, width + 1, viewport()->height()))) return;
    QPainter painter(viewport());
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    const int first = rowAt(0), last = rowAt(viewport()->height() - 1);
    for (int row = first; row >= 0 && row < (last < 0 ? Items.RowCount() : last + 1); ++row)
        for (int visual = 0, end = FixedEnd(); visual < end; ++visual) {
            const QModelIndex index = listModel->index(row, horizontalHeader()->logicalIndex(visual));
            if (isColumnHidden(index.column())) continue;
            option.rect = visualRect(index);
            itemDelegate()->paint(&painter, option, index);
        }
    painter.fillRect(width - 1, 0, 1, viewport()->height(), Mix(palette().color(QPalette::Base), Qt::black, 0.4));
}

// ── State and hint of a cell ────────────────────────────────────────────────────────────────────────────────────────

TDrawState TListGrid::DrawState(const QModelIndex& index) const {
    const QModelIndex current = currentIndex();
    const bool here = index.row() == current.row();
    return {here && ((options & goRowSelect) || index.column() == current.column()), here && hasFocus(),
            IsMarked(index.row(), index.column())};
}

void TListGrid::currentChanged(const QModelIndex& current, const QModelIndex& previous) {
    QTableView::currentChanged(current, previous);
    if (previous.isValid()) UpdateRow(previous.row());
    if (current.isValid()) UpdateRow(current.row());
    emit StateChange();
}

QString TListGrid::CellHint(const QModelIndex& at) const {
    const int item = Items.ItemOfRow(at.row()), subRow = Items.SubRowOfRow(at.row());
    if (item < 0) return {};
    const TColumnData& column = Items.Column(at.column());
    if (column.OnItemHint) return column.OnItemHint(item);
    if (OnItemHint) return OnItemHint(item, at.column(), subRow);
    const QString text = column.GetDisplayText(item, ScreenLocale);
    const bool beyond = QTableView::visualRect(at).right() > viewport()->width();
    if (!beyond && CellTextWidth(*this, column, item, text) <= columnWidth(at.column())) return {};
    const QStringList lines = text.split(u'\n');
    return MaxHintLines > 0 && lines.size() > MaxHintLines ? lines.mid(0, MaxHintLines).join(u'\n') + u"\n..."_s : text;
}

bool TListGrid::viewportEvent(QEvent* e) {
    bool done = true;
    if (e->type() == QEvent::ToolTip) {
        const QModelIndex at = indexAt(static_cast<QHelpEvent*>(e)->pos());
        QString text;
        try {
            if (at.isValid()) text = CellHint(at);
        } catch (const EError& error) {
            text = u'<' + error.Message + u'>';
        }
        const QRect cell = visualRect(at);
        ShowHint(viewport(), viewport()->mapToGlobal(cell.topLeft()) - QPoint(0, 1), text, cell);
        return true;
    }
    Guarded([&] { done = QTableView::viewportEvent(e); });
    return done;
}

bool TListGrid::event(QEvent* e) {
    bool done = true;
    Guarded([&] { done = QTableView::event(e); });
    return done;
}

// ── Keys ────────────────────────────────────────────────────────────────────────────────────────────────────────────

QModelIndex TListGrid::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) {
    const QModelIndex to = QTableView::moveCursor(action, modifiers & ~Qt::ShiftModifier);
    if (!to.isValid()) return to;
    const int column = UsableColumn(to.column());
    if (OnItemSelect && !OnItemSelect(Items.ItemOfRow(to.row()), column, Items.SubRowOfRow(to.row())))
        return currentIndex();
    return listModel->index(to.row(), column);
}

void TListGrid::keyPressEvent(QKeyEvent* e) {
    const auto is = [&](Qt::KeyboardModifiers modifiers, int key) {
        return e->key() == key && (e->modifiers() & ~Qt::KeypadModifier) == modifiers;
    };
    if (is(Qt::NoModifier, Qt::Key_Space)) {
        if (options & goMarking) ToggleMarkCurrent();
    } else if (is(Qt::NoModifier, Qt::Key_F6)) {
        GotoNextMark();
    } else if (is(Qt::ControlModifier, Qt::Key_End)) {
        GotoCell(Items.RowCount() - 1, currentIndex().column());
    } else if (is(Qt::ControlModifier, Qt::Key_Home)) {
        GotoCell(0, currentIndex().column());
    } else if (is(Qt::ControlModifier, Qt::Key_U)) {
        ClearMarks();
    } else if (is(Qt::NoModifier, Qt::Key_Menu) || is(Qt::ShiftModifier, Qt::Key_F10)) {
        PopupAtCurrent();
    } else {
        QTableView::keyPressEvent(e);
    }
}

void TListGrid::PopupAtCurrent() {
    const QRect cell = visualRect(currentIndex());
    QMenu* menu = PopupMenu && currentIndex().isValid() ? PopupMenu : PopupMenuAux;
    if (menu) menu->popup(viewport()->mapToGlobal(cell.topLeft() + QPoint(6, std::max(0, cell.height() - 6))));
}

// ── Mouse ───────────────────────────────────────────────────────────────────────────────────────────────────────────

void TListGrid::mousePressEvent(QMouseEvent* e) {
    const QModelIndex at = indexAt(e->position().toPoint());
    if (!at.isValid() || e->button() != Qt::LeftButton) return;
    const bool mark = e->modifiers() & Qt::ControlModifier;
    if (mark && !(options & goMarking)) return;
    if (GotoCell(at.row(), at.column()) && mark) ToggleMark(at.row(), at.column());
}

void TListGrid::mouseDoubleClickEvent(QMouseEvent* e) {
    const QModelIndex at = indexAt(e->position().toPoint());
    if (e->button() == Qt::LeftButton && at.isValid() && OnItemDblClick)
        OnItemDblClick(Items.ItemOfRow(at.row()), at.column(), Items.SubRowOfRow(at.row()));
}

void TListGrid::contextMenuEvent(QContextMenuEvent* e) {
    if (e->reason() == QContextMenuEvent::Keyboard) return PopupAtCurrent();
    const QModelIndex at = indexAt(e->pos());
    FocusGrid();
    QMenu* menu = at.isValid() && GotoCell(at.row(), at.column()) ? PopupMenu : PopupMenuAux;
    if (menu) menu->popup(e->globalPos());
}
