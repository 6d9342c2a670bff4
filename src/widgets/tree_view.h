// A tree with a hint for each node. A double click on the small button of a node opens or closes everything below it;
// on the node itself it opens or closes one level, unless the window has a use for it.
#pragma once

#include <functional>

#include <QTreeWidget>

class TOrvTreeView : public QTreeWidget {
    Q_OBJECT
public:
    explicit TOrvTreeView(QWidget* parent = nullptr);

    std::function<QString(QTreeWidgetItem*)> OnHint;
    std::function<void(QTreeWidgetItem*)> OnDblClick;  // on a node's label

protected:
    bool viewportEvent(QEvent* e) override;
    void mouseDoubleClickEvent(QMouseEvent* e) override;
};
