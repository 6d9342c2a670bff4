#include "grid/view/grid_export.h"

#include "grid/dialogs/dialogs.h"
#include "grid/view/tab_list_grid.h"
#include "widgets/look.h"
#include "widgets/screen_locale.h"

namespace {

TExportCell ExportedCell(const TColumnData& column, int item) {
    const TCellData data = column.GetCellData(item);
    TExportCell cell{.Text = column.GetCellText(data, ScreenLocale)};
    if (column.TextAlignment(data.DataType) & Qt::AlignRight) cell.Alignment = Qt::AlignRight;
    if (data.IsNull()) return cell;
    if (data.DataType == cdtInt || data.DataType == cdtSignedInt) cell.Number = double(data.Int());
    if (data.DataType == cdtDouble) cell.Number = data.Float();
    const bool showsDate = !column.DateFormat.startsWith(u'h');  // a sheet would put one before a bare time
    if ((data.DataType == cdtDate || data.DataType == cdtDateTime) && showsDate) cell.Moment = data.Float();
    return cell;
}

}  // namespace

TExportTable ShownRowsOf(const TTabListGrid& grid) {
    const TColumnList columns = grid.ShownColumns();
    TExportTable table{
        .Title = grid.window()->windowTitle(), .Widths = {}, .RowCount = 1 + grid.Items.VisibleItemCount()};
    for (const TColumnData* column : columns) table.Widths.push_back(column->Width());
    table.Row = [&grid, columns](int i) {
        TExportRow row{{}, i == 0 ? erHead : erBody};
        for (const TColumnData* column : columns)
            row.Cells.push_back(i == 0 ? TExportCell{column->Caption}
                                       : ExportedCell(*column, grid.Items.VisibleItems()[i - 1]));
        return row;
    };
    return table;
}

void ExportShownRows(TTabListGrid& grid, TExportFormat format, const QString& folder) {
    const TChosenFile file = AskToSave(&grid, u"Экспорт в файл"_s, folder, {ExportFileKind(format)});
    if (file.Name.isEmpty()) return;
    const TShownCursor wait(Qt::WaitCursor);
    ExportTable(ShownRowsOf(grid), format, file.Name);
}
