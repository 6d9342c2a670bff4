// A list or a tree in which one line is dragged onto another. The view moves nothing itself, as Qt's own dragging
// would: its owner changes what the lines stand for, and fills it anew.
#pragma once

#include <functional>

#include <QApplication>
#include <QMouseEvent>
#include <QPersistentModelIndex>

template <class TView>
class TLineDragging : public TView {
public:
    std::function<bool(const QModelIndex& dragged, const QModelIndex& target)> MayDrop;  // without it: on any other
    std::function<void(const QModelIndex& dragged, const QModelIndex& target)> OnDrop;

protected:
    void mousePressEvent(QMouseEvent* e) override {
        TView::mousePressEvent(e);
        EndDrag();
        if (e->button() == Qt::LeftButton) dragged = this->indexAt(e->pos());
        from = e->pos();
    }

    void mouseMoveEvent(QMouseEvent* e) override {
        if (!(e->buttons() & Qt::LeftButton)) return TView::mouseMoveEvent(e);
        hasStarted |= dragged.isValid() && (e->pos() - from).manhattanLength() >= QApplication::startDragDistance();
        if (hasStarted) this->viewport()->setCursor(Takes(e->pos()) ? Qt::DragMoveCursor : Qt::ForbiddenCursor);
    }

    void mouseReleaseEvent(QMouseEvent* e) override {
        const QModelIndex dropped = hasStarted && Takes(e->pos()) ? QModelIndex(dragged) : QModelIndex();
        EndDrag();
        TView::mouseReleaseEvent(e);
        if (dropped.isValid()) OnDrop(dropped, this->indexAt(e->pos()));
    }

    void keyPressEvent(QKeyEvent* e) override {
        if (!hasStarted) return TView::keyPressEvent(e);
        if (e->key() == Qt::Key_Escape) EndDrag();
    }

private:
    bool Takes(QPoint at) const {
        const QModelIndex target = this->indexAt(at);
        return dragged.isValid() && target.isValid() && dragged != target && (!MayDrop || MayDrop(dragged, target));
    }

    void EndDrag() {
        dragged = QPersistentModelIndex();
        hasStarted = false;
        this->viewport()->unsetCursor();
    }

    QPersistentModelIndex dragged;
    QPoint from;
    bool hasStarted = false;
};
