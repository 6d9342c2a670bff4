// Shows an item order to Qt's views: model rows are the rows of the order, model columns its columns. Cells are painted
// by the delegate straight from the columns; data() serves accessibility.
#pragma once

#include <QAbstractTableModel>

#include "grid/model/item_order.h"

class TListModel final : public QAbstractTableModel, private TOrderWatcher {
    Q_OBJECT
public:
    explicit TListModel(QObject* parent = nullptr) : QAbstractTableModel(parent) { Order.Watcher = this; }
    ~TListModel() override { Order.Watcher = nullptr; }

    TItemOrder Order;

    // Rows that are appended meanwhile are announced together at the end: the views take long over each announcement.
    void GatherAppends(const std::function<void()>& work);

    int rowCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : Order.RowCount() - gathered;
    }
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
    void ItemsChange(const std::vector<int>& deleted);
    void ColumnChange(int column);

private:
    void ItemsChanged(const std::vector<int>& deleted) override { emit ItemsChange(deleted); }
    void BeginChange(bool keepPosition) override;
    void EndChange() override;
    void BeginAppend(int firstRow, int lastRow) override;
    void EndAppend() override;
    void ColumnChanged(int column) override { emit ColumnChange(column); }
    void BeginColumns(int first, int last, bool added) override;
    void EndColumns(bool added) override;
    void Beep() override;
    void AnnounceGathered();

    bool gathering = false;
    int gathered = 0;  // rows that the views do not know yet
};
