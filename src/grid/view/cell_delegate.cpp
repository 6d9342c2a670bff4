#include "grid/view/cell_delegate.h"

#include <QPainter>

#include "grid/view/list_grid.h"
#include "widgets/look.h"
#include "widgets/screen_locale.h"

namespace {

// Decimals to which whole numbers of a caPoint column line up.
const QString missingPart = u".00"_s;
bool IsWhole(const QString& text) {
    return !text.contains(u'.') && !text.contains(ScreenLocale.Decimal);
}

QFont FontOf(const TCellLook& look, QFont font) {
    if (look.Bold) font.setBold(true);
    if (look.Italic) font.setItalic(true);
    return font;
}

void DrawText(QPainter& painter, const TColumnData& column, TCellDataType type, QRect rect, const QString& text) {
    const QFontMetrics metrics = painter.fontMetrics();
    const TColumnAlignment align = column.EffectiveAlignment(type);
    if (align == caPoint && IsWhole(text)) rect.adjust(0, 0, -metrics.horizontalAdvance(missingPart), 0);
    int flags = int(column.TextAlignment(type));
    switch (column.VertAlignment) {
        case vaTopJustify: flags |= Qt::AlignTop; break;
        case vaBottomJustify: flags |= Qt::AlignBottom; break;
        default: flags |= Qt::AlignVCenter;
    }
    if (column.Options & coWordWrap) {
        painter.drawText(rect, flags | Qt::TextWordWrap, text);
        return;
    }
    // A text that does not fit ends in an ellipsis: a number must never look like a smaller one.
    const bool fits = metrics.horizontalAdvance(text) <= rect.width();
    if (!fits && align == caRightTruncJustify) flags = (flags & ~Qt::AlignRight) | Qt::AlignLeft;
    painter.drawText(rect, flags | Qt::TextSingleLine,
                     fits ? text : metrics.elidedText(text, Qt::ElideRight, rect.width()));
}

// A dashed cross in every square of twelve pixels.
void DrawMarkPattern(QPainter& painter, const QRect& rect) {
    static const QPixmap pattern = [] {
        QPixmap tile(12, 12);
        tile.fill(Qt::transparent);
        QPainter p(&tile);
        p.setPen(QPen(Qt::black, 1, Qt::DashLine));
        p.drawLine(0, 0, 12, 12);
        p.drawLine(12, 0, 0, 12);
        return tile;
    }();
    painter.drawTiledPixmap(rect, pattern);
}

void DrawErrorCell(QPainter& painter, const QRect& rect) {
    painter.fillRect(rect, Qt::red);
    painter.setPen(Qt::white);
    painter.drawText(rect.adjusted(2, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine, u"сбой!"_s);
}

}  // namespace

TCellDelegate::TCellDelegate(TListGrid& grid) : QStyledItemDelegate(&grid), grid(grid) {}

void TCellDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const {
    const TGridColors colors(option.palette);
    const TColumnData& column = grid.Items.Column(index.column());
    const int item = grid.Items.ItemOfRow(index.row()), subRow = grid.Items.SubRowOfRow(index.row());
    const QRect rect = option.rect.adjusted(0, 0, -1, -1);
    TDrawState state = grid.DrawState(index);
    TCellLook look{colors.Text, grid.IsFixed(index.column()) ? colors.Fixed : colors.Base, false, false};
    if (column.Color.isValid()) look.Back = column.Color;
    if (index.row() == grid.CurrentRow()) look.Back = colors.CurrentRow;
    if (state.Selected) look.Text = colors.HighlightedText, look.Back = colors.Highlight;

    painter->save();
    painter->setClipRect(option.rect, Qt::IntersectClip);
    painter->fillRect(option.rect, colors.Line);
    try {
        if (item >= 0 && column.OnGetCellAttr) column.OnGetCellAttr(item, state, look);
        painter->fillRect(rect, look.Back);
        painter->setPen(look.Text);
        painter->setFont(FontOf(look, option.font));
        if (item >= 0 && column.OnDrawItem) {
            column.OnDrawItem(item, subRow, *painter, rect, state);
        } else if (item >= 0 && grid.OnDrawItem) {
            grid.OnDrawItem(item, index.column(), subRow, *painter, rect, state);
        } else if (item >= 0) {
            QString text;
            TCellData cell;
            try {
                cell = column.GetCellData(item);
                text = column.GetCellText(cell, ScreenLocale);
            } catch (const EError& e) {
                text = u'<' + e.Message + u'>';
            }
            DrawText(*painter, column, cell.DataType, rect.adjusted(CellMargin, 1, -CellMargin, -1), text);
        }
        if (state.Marked && !grid.Items.Marks.WholeRows) DrawMarkPattern(*painter, rect);
    } catch (const std::exception&) {
        DrawErrorCell(*painter, rect);
    }
    painter->restore();
}

int CellTextWidth(const TListGrid& grid, const TColumnData& column, int item, const QString& text) {
    TCellLook look;
    if (item >= 0 && column.OnGetCellAttr) column.OnGetCellAttr(item, {}, look);
    const QFontMetrics metrics(FontOf(look, grid.font()));
    const bool align = column.EffectiveAlignment(cdtColumn) == caPoint && IsWhole(text);
    return metrics.horizontalAdvance(align ? text + missingPart : text) + 2 * CellMargin + 1;
}
