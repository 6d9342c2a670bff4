#include "forms/cement/list_window.h"

#include <QBoxLayout>
#include <QPushButton>

#include "forms/cement/small_lists.h"
#include "forms/core/button.h"
#include "forms/core/fb_props.h"
#include "grid/pages/page_helper.h"

TListWindow::TListWindow(TPlantAccessPtr access, const TFB& fb, int rowsInView, int interval)
    : Grid(new TWholeGrid(rowsInView)),
      Access(std::move(access)),
      Footer(new QWidget),
      footerLine(new QHBoxLayout(Footer)) {
    const auto locked = Access->Lock();
    setWindowTitle(DetailTitle(fb));
    auto* all = new QVBoxLayout(this);
    all->addWidget(Grid, 1);
    all->addWidget(Footer);
    footerLine->setContentsMargins({});
    footerLine->setAlignment(Qt::AlignLeft);
    new TPageHelper(this, Grid);

    connect(&timer, &QTimer::timeout, this, &TListWindow::Tick);
    timer.start(interval);
    connect(Access.get(), &TPlantAccess::Lost, this, [this] {
        Grid->CloseEditor(false);
        CloseWindowsAbove(*this);
        reject();
    });
}

// The grid goes before the project may, and says nothing more to the heir, which is gone.
TListWindow::~TListWindow() {
    Grid->CloseEditor(false);
    delete Grid;
}

void TListWindow::showEvent(QShowEvent* e) {
    Tick();
    QDialog::showEvent(e);
}

void TListWindow::Tick() {
    const auto locked = Access->Lock();
    Refresh();
}

void TListWindow::RepaintIfChanged(int state) {
    if (std::exchange(seen, state) != state) Grid->RefreshVisible();
}

TColumnData& TListWindow::AddColumn(TCellDataType type, const QString& ident, const QString& caption, int width,
                                    std::function<TCellData(int item)> cell) {
    TColumnData& column = Grid->AddColumn(type, ident, caption, width);
    column.OnGetCellData = [this, cell = std::move(cell)](int item) {
        const auto locked = Access->Lock();
        return cell(item);
    };
    return column;
}

void TListWindow::AddButton(const QString& caption, std::function<void()> change) {
    QPushButton* button = NewFormButton(caption, [this, change = std::move(change)] {
        const auto locked = Access->Lock();
        change();
        Refresh();
    });
    button->setEnabled(Access->RunsPlant());
    footerLine->addWidget(button);
}

void SetCellPattern(TColumnData& column, std::function<QString()> pattern) {
    column.OnDataToString = [pattern = std::move(pattern)](const TCellData& cell, const TLocale& locale) {
        return cell.IsNull() ? QString() : FormatFloat(pattern(), cell.Float(), locale);
    };
}
