#include "grid/dialogs/data_grid_dialogs.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFontDialog>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QToolButton>

#include "base/ask.h"
#include "base/format.h"
#include "grid/model/search.h"
#include "grid/view/data_grid.h"
#include "widgets/placement.h"
#include "widgets/screen_locale.h"

TColumnChecks::TColumnChecks(TItemOrder& order) : order(order) {
    for (int i = 0; i < order.ColumnCount(); ++i) {
        auto* line = new QListWidgetItem(order.Column(i).Caption, this);
        line->setCheckState(order.Column(i).Visible() ? Qt::Checked : Qt::Unchecked);
    }
}

void TColumnChecks::Apply() {
    for (int i = 0; i < count(); ++i) order.Column(i).SetVisible(item(i)->checkState() == Qt::Checked);
}

namespace {

class TForm_GridEditr final : public QDialog {
public:
    explicit TForm_GridEditr(TQvDBGridEh& grid);

private:
    QLayout* WithEllipsis(QLineEdit* edit, void (TForm_GridEditr::*choose)());
    void ChooseColor();
    void ChooseFont();
    void ShowChoice();
    void Apply();

    TQvDBGridEh& grid;
    TColumnChecks* const columns = new TColumnChecks(grid.Items);
    QSpinBox* const frozen = new QSpinBox;
    QLineEdit *const colorEdit = new QLineEdit, *const fontEdit = new QLineEdit;
    std::vector<QColor> colors;
    QFont gridFont = grid.font();
};

TForm_GridEditr::TForm_GridEditr(TQvDBGridEh& grid) : QDialog(&grid), grid(grid) {
    setWindowTitle(u"Настройка параметров таблицы"_s);
    CenterOnScreen(*this);
    frozen->setRange(0, grid.Items.ColumnCount());
    frozen->setValue(grid.FrozenCols());
    for (int i = 0; i < columns->count(); ++i) {
        colors.push_back(grid.Items.Column(i).Color);
        QListWidgetItem* line = columns->item(i);
        if (grid.RestoreParams & rpColVisibleEh) continue;
        // The line can still be chosen, for its colour.
        line->setFlags(line->flags() & ~Qt::ItemIsUserCheckable);
        line->setForeground(palette().brush(QPalette::Disabled, QPalette::Text));
    }
    columns->setCurrentRow(0);

    auto* buttons = new QDialogButtonBox;
    buttons->addButton(u"&Применить"_s, QDialogButtonBox::AcceptRole)->setToolTip(u"Применить настройки"_s);
    buttons->addButton(u"&Закрыть"_s, QDialogButtonBox::RejectRole)->setToolTip(u"Отменить запись"_s);
    auto* form = new QFormLayout(this);
    form->addRow(new QLabel(u"  Настройка видимости столбцов"_s));
    form->addRow(columns);
    form->addRow(u"Количество зафиксированных столбцов"_s, frozen);
    form->addRow(u"Цвет столбца"_s, WithEllipsis(colorEdit, &TForm_GridEditr::ChooseColor));
    form->addRow(u"Шрифт таблицы"_s, WithEllipsis(fontEdit, &TForm_GridEditr::ChooseFont));
    form->addRow(buttons);
    connect(columns, &QListWidget::currentRowChanged, this, &TForm_GridEditr::ShowChoice);
    connect(buttons, &QDialogButtonBox::accepted, this, &TForm_GridEditr::Apply);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    ShowChoice();
}

QLayout* TForm_GridEditr::WithEllipsis(QLineEdit* edit, void (TForm_GridEditr::*choose)()) {
    edit->setReadOnly(true);
    edit->setMinimumWidth(fontMetrics().averageCharWidth() * 22);
    auto* button = new QToolButton;
    button->setText(u"..."_s);
    connect(button, &QToolButton::clicked, this, choose);
    auto* row = new QHBoxLayout;
    row->addWidget(edit);
    row->addWidget(button);
    return row;
}

void TForm_GridEditr::ShowChoice() {
    QPalette look = palette();
    if (const int i = columns->currentRow(); i >= 0 && colors[i].isValid()) look.setColor(QPalette::Base, colors[i]);
    colorEdit->setPalette(look);
    fontEdit->setText(Format(u"%s,%d", gridFont.family(), QFontInfo(gridFont).pointSize()));
}

void TForm_GridEditr::ChooseColor() {
    const int i = columns->currentRow();
    if (i < 0) return;
    const QColor chosen = QColorDialog::getColor(colorEdit->palette().color(QPalette::Base), this);
    if (chosen.isValid()) colors[i] = chosen;
    ShowChoice();
}

void TForm_GridEditr::ChooseFont() {
    constexpr int smallest = 8, largest = 14;
    bool ok = false;
    const QFont chosen = QFontDialog::getFont(&ok, QFont(gridFont.family(), gridFont.pointSize()), this);
    if (ok) gridFont = QFont(chosen.family(), std::clamp(chosen.pointSize(), smallest, largest));
    ShowChoice();
}

void TForm_GridEditr::Apply() {
    grid.setFont(gridFont);
    columns->Apply();
    for (int i = 0; i < columns->count(); ++i) grid.Items.Column(i).Color = colors[i];
    grid.SetFrozenCols(frozen->value());
    accept();
}

class TGridSearch final : public QDialog {
public:
    explicit TGridSearch(TQvDBGridEh& grid);

private:
    void Find();

    TQvDBGridEh& grid;
    QLineEdit* const text = new QLineEdit;
    QComboBox* const column = new QComboBox;
    QCheckBox* const caseSensitive = new QCheckBox(u"С учетом регистра"_s);
};

TGridSearch::TGridSearch(TQvDBGridEh& grid) : QDialog(&grid), grid(grid) {
    setWindowTitle(u"Поиск в таблице"_s);
    setAttribute(Qt::WA_DeleteOnClose);
    for (const int i : grid.ShownOrder()) column->addItem(grid.Items.Column(i).Caption, i);
    column->setCurrentIndex(std::max(0, column->findData(grid.CurrentColumnIndex())));
    auto* buttons = new QDialogButtonBox;
    buttons->addButton(u"Найти далее"_s, QDialogButtonBox::AcceptRole)->setDefault(true);
    buttons->addButton(u"Закрыть"_s, QDialogButtonBox::RejectRole);
    auto* form = new QFormLayout(this);
    form->addRow(u"Строка для поиска:"_s, text);
    form->addRow(u"Столбец:"_s, column);
    form->addRow(caseSensitive);
    form->addRow(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, [this] { Guarded([&] { Find(); }); });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

void TGridSearch::Find() {
    if (text->text().isEmpty() || column->currentIndex() < 0) return;
    const int in = column->currentData().toInt();
    const int found = SearchColumn(grid.Items.Column(in), text->text(), caseSensitive->isChecked(), true,
                                   grid.GetCurrentItem(), ScreenLocale);
    if (found >= 0) grid.GotoItem(found, in);
}

}  // namespace

void EditDataGrid(TQvDBGridEh& grid) {
    TForm_GridEditr(grid).exec();
}

QWidget* ShowGridSearch(TQvDBGridEh& grid) {
    auto* search = new TGridSearch(grid);
    search->show();
    return search;
}
