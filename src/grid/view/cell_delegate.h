// Paints a list's cells by the settings and handlers of their columns.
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

// Pixels that a text needs in a column, with margins and in the item's own font.
int CellTextWidth(const TListGrid& grid, const TColumnData& column, int item, const QString& text);
