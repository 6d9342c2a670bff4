// Shows an item order to Qt's views: model rows are the rows of the order, model columns its columns. Cells are painted
// by the delegate straight from the columns; what Data gives is for accessibility and for whoever asks.
#pragma once

#include <QAbstractTableModel>

#include "grid/model/item_order.h"

class TListModel final : public QAbstractTableModel, private TOrderWatcher {
    Q_OBJECT
public:
    explicit TListModel(QObject* parent = nullptr) : QAbstractTableModel(parent) { Order.Watcher = this; }
    ~TListModel() override { Order.Watcher = nullptr; }

    TItemOrder Order;

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : Order.RowCount(); }
    int columnCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : Order.ColumnCount();
    }
    QVariant data(const QModelIndex& at, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& at) const override {
        return QAbstractTableModel::flags(at) | Qt::ItemIsEditable;
    }

signals:
    void BeforeChange(bool keepPosition);  // the rows are still as they were ...
    void AfterChange();                    // ... and the views have taken the new ones
    void ItemsChange();
    void ColumnChange(int column);

private:
    void ItemsChanged() override { emit ItemsChange(); }
    void BeginChange(bool keepPosition) override;
    void EndChange() override;
    void BeginAppend(int firstRow, int lastRow) override { beginInsertRows({}, firstRow, lastRow); }
    void EndAppend() override { endInsertRows(); }
    void ColumnChanged(int column) override { emit ColumnChange(column); }
    void BeginColumns(int first, int last, bool added) override;
    void EndColumns(bool added) override;
    void Beep() override;
};
