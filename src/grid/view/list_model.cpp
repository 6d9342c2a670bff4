#include "grid/view/list_model.h"

#include <QApplication>

#include "widgets/screen_locale.h"

QVariant TListModel::data(const QModelIndex& at, int role) const {
    if (role != Qt::DisplayRole || !at.isValid()) return {};
    try {
        return Order.Column(at.column()).GetDisplayText(Order.ItemOfRow(at.row()), ScreenLocale);
    } catch (const EError& e) {
        return u'<' + e.Message + u'>';
    }
}

QVariant TListModel::headerData(int section, Qt::Orientation orientation, int role) const {
    if (role != Qt::DisplayRole) return {};
    return orientation == Qt::Horizontal ? QVariant(Order.Column(section).Caption) : section + 1;
}

void TListModel::BeginChange(bool keepPosition) {
    emit BeforeChange(keepPosition);
    beginResetModel();
}

void TListModel::EndChange() {
    endResetModel();
    emit AfterChange();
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
