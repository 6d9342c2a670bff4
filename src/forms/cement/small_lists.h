// What the short lists of the cement forms share.
#pragma once

#include "grid/view/tab_list_grid.h"

class QLabel;

// Asks for the room of all its columns and so many rows, so that its window opens without scroll bars.
class TWholeGrid final : public TTabListGrid {
public:
    explicit TWholeGrid(int rows) : rows(rows) {}
    QSize sizeHint() const override;

private:
    const int rows;
};

// Lets rows be edited, added and deleted, or only read.
void AllowChanges(TTabListGrid& grid, bool allowed);
QLabel* NewKeysHint(const QString& text = u"Стрелка вниз на последней строке добавляет строку, Ctrl+Delete удаляет."_s);
