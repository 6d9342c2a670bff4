// The window of a block that is a list. It is modal like a property form, but has no working copy and no apply: its
// cells read the live block, and what it changes is changed at once.
#pragma once

#include <QDialog>
#include <QTimer>

#include "forms/core/plant_access.h"
#include "grid/view/tab_list_grid.h"

class QBoxLayout;
class QPushButton;

class TListWindow : public QDialog {
public:
    TTabListGrid* const Grid;
    void Tick();  // one look at the block, as the timer does it

protected:
    TListWindow(TPlantAccessPtr access, const TFB& fb, int rowsInView, int interval);
    ~TListWindow() override;

    static constexpr QSize SmallestLongList{485, 425};

    // Under the lock, and also just before the window is shown.
    virtual void Refresh() = 0;
    void RepaintIfChanged(int state);  // whatever differs when the cells do

    // The cell is asked under the lock.
    TColumnData& AddColumn(TCellDataType type, const QString& ident, const QString& caption, int width,
                           std::function<TCellData(int item)> cell);
    // It acts on the block under the lock, and is disabled in a workstation.
    void AddButton(const QString& caption, std::function<void()> change);

    const TPlantAccessPtr Access;
    QWidget* const Footer;  // below the list

private:
    void showEvent(QShowEvent* e) override;

    QBoxLayout* const footerLine;
    QTimer timer;
    std::optional<int> seen;
};

// Shows a number by a pattern; an empty cell stays empty.
void SetCellPattern(TColumnData& column, std::function<QString()> pattern);
