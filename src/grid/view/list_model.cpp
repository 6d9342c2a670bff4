#include "grid/view/list_model.h"

#include <QApplication>
#include <QScopeGuard>

#include "widgets/screen_locale.h"

QVariant TListModel::data(const QModelIndex& at, int role) const {
    if (role != Qt::DisplayRole || !at.isValid()) return {};
    return Order.Column(at.column()).GetTextOrError(Order.ItemOfRow(at.row()), ScreenLocale);
}

QVariant TListModel::headerData(int section, Qt::Orientation orientation, int role) const {
    if (role != Qt::DisplayRole) return {};
    return orientation == Qt::Horizontal ? QVariant(Order.Column(section).Caption) : section + 1;
}

void TListModel::BeginChange(bool keepPosition) {
    emit BeforeChange(keepPosition);
    beginResetModel();
    gathered = 0;
}

void TListModel::EndChange() {
    endResetModel();
    emit AfterChange();
}

void TListModel::BeginAppend(int firstRow, int lastRow) {
    if (gathering)
        gathered += lastRow - firstRow + 1;
    else
        beginInsertRows({}, firstRow, lastRow);
}

void TListModel::EndAppend() {
    if (!gathering) endInsertRows();
}

void TListModel::GatherAppends(const std::function<void()>& work) {
    gathering = true;
    const auto announce = qScopeGuard([this] { AnnounceGathered(); });
    work();
}

void TListModel::AnnounceGathered() {
    gathering = false;
    if (gathered == 0) return;
    beginInsertRows({}, rowCount(), Order.RowCount() - 1);
    gathered = 0;
    endInsertRows();
}

void TListModel::BeginColumns(int first, int last, bool added) {
    if (added)
        beginInsertColumns({}, first, last);
    else
        beginRemoveColumns({}, first, last);
}

void TListModel::EndColumns(bool added) {
    if (!added) return endRemoveColumns();
    endInsertColumns();
    emit ColumnChange(Order.ColumnCount() - 1);  // the header knows it now and can take its width
}

void TListModel::Beep() {
    QApplication::beep();
}
