#include "widgets/tree_view.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QMouseEvent>

#include "base/text.h"

TEST(Tree, DoubleClickOnTheButtonOpensEverythingBelow) {
    TOrvTreeView tree;
    auto* root = new QTreeWidgetItem(&tree, {u"Проект"_s});
    auto* inner = new QTreeWidgetItem(root, {u"Агрегат"_s});
    new QTreeWidgetItem(inner, {u"Узел"_s});
    tree.show();
    const auto twice = [&](int x) {
        const QPointF at(x, tree.visualItemRect(root).center().y());
        QMouseEvent e(QEvent::MouseButtonDblClick, at, tree.viewport()->mapToGlobal(at), Qt::LeftButton, Qt::LeftButton,
                      {});
        QApplication::sendEvent(tree.viewport(), &e);
    };
    root->setExpanded(true);
    twice(tree.visualItemRect(root).left() - 8);
    EXPECT_TRUE(inner->isExpanded());
    twice(tree.visualItemRect(root).left() + 8);
    EXPECT_FALSE(root->isExpanded());
    QTreeWidgetItem* clicked = nullptr;
    tree.OnDblClick = [&](QTreeWidgetItem* item) { clicked = item; };
    twice(tree.visualItemRect(root).left() + 8);
    EXPECT_EQ(clicked, root);
    EXPECT_FALSE(root->isExpanded());
}
