// The dialogs behind the own menu of a data grid, and the list of columns that other windows' settings share.
#pragma once

#include <QListWidget>

class TItemOrder;
class TQvDBGridEh;

// A line for each column of a list, checked while the column is visible.
class TColumnChecks final : public QListWidget {
public:
    explicit TColumnChecks(TItemOrder& order);
    void Apply();

private:
    TItemOrder& order;
};

void EditDataGrid(TQvDBGridEh& grid);
QWidget* ShowGridSearch(TQvDBGridEh& grid);  // stays open beside the grid, and frees itself when closed
