#include "screenwright/editors/bindings_dialog.h"

#include <QBoxLayout>
#include <QHeaderView>
#include <QPushButton>
#include <QTableWidget>
#include <QTimer>

#include "frames/kernel/names.h"

namespace {

enum TBindingColumn { bcComponent, bcOld, bcNew, BindingColumnCount };

QStringList BlockNamesOf(TComponent& c) {
    QStringList names;
    ForEachName(c, c.Class(), [&]<class T>(T& name) {
        if constexpr (std::same_as<T, TFbName>) names << name.Name;
    });
    return names;
}

}  // namespace

// The names are read by an event of their own, when the frames have been bound to the new project.
TForm_ReNameBindings::TForm_ReNameBindings()
    : QWidget(nullptr, Qt::Tool | Qt::WindowStaysOnTopHint),
      grid(new QTableWidget(0, BindingColumnCount)),
      notify([this](bool) { QTimer::singleShot(0, this, [this] { ShowPresent(nullptr); }); }) {
    setWindowTitle(u"Изменение настроек"_s);
    grid->setHorizontalHeaderLabels({u"Имя компонента"_s, u"Старое значение"_s, u"Новое значение"_s});
    grid->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    grid->verticalHeader()->hide();
    grid->verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
    auto* restore = new QPushButton(u"Восстановить"_s);
    auto* replace = new QPushButton(u"Групповая замена"_s);
    auto* leave = new QPushButton(u"Закрыть"_s);
    replace->setEnabled(false);
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(restore);
    buttons->addWidget(replace);
    buttons->addStretch();
    buttons->addWidget(leave);
    auto* column = new QVBoxLayout(this);
    column->addWidget(grid);
    column->addLayout(buttons);
    resize(680, 400);
    connect(restore, &QPushButton::clicked, this, &TForm_ReNameBindings::Restore);
    connect(leave, &QPushButton::clicked, this, &QWidget::close);
}

void TForm_ReNameBindings::Collect(const std::vector<TFrame*>& frames) {
    rows.clear();
    for (TFrame* frame : frames)
        frame->ForEach([&](TComponent& c) {
            for (qsizetype i = 0, count = BlockNamesOf(c).size(); i < count; ++i) rows.push_back({&c, i});
        });
    grid->setRowCount(int(rows.size()));
    for (int row = 0; row < grid->rowCount(); ++row)
        for (const int column : {bcComponent, bcOld, bcNew}) {
            auto* cell = new QTableWidgetItem;
            if (column != bcNew) cell->setFlags(cell->flags() & ~Qt::ItemIsEditable);
            grid->setItem(row, column, cell);
        }
    Restore();
}

void TForm_ReNameBindings::ShowPresent(const TComponent* of) {
    for (int row = 0; const TBindingObject& binding : rows) {
        if (TComponent* owner = binding.Owner.Get(); owner && (!of || of == owner)) {
            grid->item(row, bcComponent)->setText(owner->Name);
            grid->item(row, bcOld)->setText(BlockNamesOf(*owner).value(binding.Index));
        }
        ++row;
    }
}

void TForm_ReNameBindings::Restore() {
    ShowPresent(nullptr);
    for (int row = 0; row < grid->rowCount(); ++row) grid->item(row, bcNew)->setText(grid->item(row, bcOld)->text());
}

void TForm_ReNameBindings::ComponentDeleted(TComponent& c) {
    for (int row = grid->rowCount(); row-- > 0;) {
        const TComponent* owner = rows[size_t(row)].Owner.Get();
        if (owner && !IsWithin(owner, c)) continue;
        grid->removeRow(row);
        rows.erase(rows.begin() + row);
    }
}
