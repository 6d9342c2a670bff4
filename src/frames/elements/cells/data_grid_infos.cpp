#include "frames/elements/cells/data_grid_infos.h"

#include "frames/elements/cells/data_cell.h"

namespace {

// Where the number of the chosen row or column goes: empty for a field that the project lacks. Without a link that
// cannot be known, so the field stays, and the order tells the operator that there is no link.
QString IndexPath(const TFieldIdentity& field, int index) {
    const QString& path = field.FieldName.Name;
    const bool isLacking = IsConnected() && DataSource()->Find(path) < 0;
    return index < 0 || isLacking ? QString() : path;
}

}  // namespace

TVOLQGridInfos::TVOLQGridInfos() {
    DefaultCell = TGridInfoClassID(TCustomVOLQCellInfo::Info);
}

std::vector<TLink> TVOLQGridInfos::Links() {
    return {TLink(RowIndexField.FieldName.Name), TLink(ColIndexField.FieldName.Name)};
}

// The project applies the order of a cell to the position that it was told last. So the position goes first, and when
// it cannot be sent, the cell gives no order.
bool TVOLQGridInfos::CanSelectCell(int row, int col) {
    return SendPosition(row, col) && TBound::CanSelectCell(row, col);
}

bool TVOLQGridInfos::OrdersBySelection() const {
    bool any = Binding().Has(0) || Binding().Has(1);
    for (int row = 0; row < RowCount(); ++row)
        for (int col = 0; col < ColCount() && !any; ++col) any = As<TSelectorCellInfo>(GetCellInfo(row, col));
    return any;
}

bool TVOLQGridInfos::SendPosition(int row, int col) {
    const QString rowPath = IndexPath(RowIndexField, row), colPath = IndexPath(ColIndexField, col);
    if (rowPath.isEmpty() && colPath.isEmpty()) return true;
    try {
        return TPlantOrder(*this).Set(rowPath, row).Set(colPath, col).Send();
    } catch (const ERangeError&) {
        Ask(akWarning,
            Format(u"Команда не отправлена: номер строки (%d) или колонки (%d) не помещается в поле.", row, col));
        return false;
    }
}

const TClassInfo TVOLQGridInfos::Info =
    Published<TVOLQGridInfos>("TVOLQGridInfos", TCustomGridInfos::Info,
                              {
                                  P<&TVOLQGridInfos::DefaultCell>("DefaultCell"),
                                  P<&TVOLQGridInfos::InfoItems>("InfoItems"),
                                  P<&TVOLQGridInfos::RowIndexField>("RowIndexField"),
                                  P<&TVOLQGridInfos::ColIndexField>("ColIndexField"),
                                  P<&TVOLQGridInfos::ColCount, &TVOLQGridInfos::SetColCount>("ColCount").Never(),
                                  P<&TVOLQGridInfos::RowCount, &TVOLQGridInfos::SetRowCount>("RowCount").Never(),
                              });
