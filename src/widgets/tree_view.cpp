#include "widgets/tree_view.h"

#include <QHelpEvent>

#include "base/ask.h"
#include "widgets/look.h"

TOrvTreeView::TOrvTreeView(QWidget* parent) : QTreeWidget(parent) {
    setExpandsOnDoubleClick(false);
    setHeaderHidden(true);
}

bool TOrvTreeView::viewportEvent(QEvent* e) {
    if (e->type() != QEvent::ToolTip || !OnHint) return QTreeWidget::viewportEvent(e);
    const auto* help = static_cast<QHelpEvent*>(e);
    QTreeWidgetItem* item = itemAt(help->pos());
    ShowHint(viewport(), help->globalPos(), item ? OnHint(item) : QString(), item ? visualItemRect(item) : QRect());
    return true;
}

void TOrvTreeView::mouseDoubleClickEvent(QMouseEvent* e) {
    QTreeWidgetItem* item = itemAt(e->position().toPoint());
    if (!item || e->button() != Qt::LeftButton) return;
    if (e->position().x() >= visualItemRect(item).left()) {
        if (OnDblClick)
            Guarded([&] { OnDblClick(item); });
        else
            item->setExpanded(!item->isExpanded());
        return;
    }
    // The first click has already turned the node itself.
    const bool open = item->isExpanded();
    std::vector<QTreeWidgetItem*> below{item};
    while (!below.empty()) {
        QTreeWidgetItem* next = below.back();
        below.pop_back();
        next->setExpanded(open);
        for (int i = 0; i < next->childCount(); ++i) below.push_back(next->child(i));
    }
}
