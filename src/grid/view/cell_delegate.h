// Paints a list's cells as their columns want them.
#pragma once

#include <QStyledItemDelegate>

class TColumnData;
class TListGrid;

class TCellDelegate : public QStyledItemDelegate {
    Q_OBJECT
public:
    explicit TCellDelegate(TListGrid& grid);
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;

protected:
    TListGrid& grid;
};

// Pixels that a text needs in a column, margins and all; an item's own boldness counts.
int CellTextWidth(const TListGrid& grid, const TColumnData& column, int item, const QString& text);
