#include "trends/print/page_form.h"

#include <QBoxLayout>
#include <QHeaderView>
#include <QPushButton>
#include <QShortcut>
#include <QTableWidget>

#include "base/arithmetic.h"
#include "base/format.h"
#include "base/text.h"

TGraphSelectForm::TGraphSelectForm(QWidget* parent, std::vector<TPrintCopy> charts)
    : TGraphPrintForm(parent, u"Печать страницы графиков"_s, QPageLayout::Portrait),
      copies(std::move(charts)),
      marks(copies.size()),
      grid(new QTableWidget(int(copies.size()), 3)) {
    markAll = AddButton(*Side, u"Отметить"_s, u"Отметить все графики"_s, [this] { Mark(0, grid->rowCount(), true); });
    markNone =
        AddButton(*Side, u"Снять"_s, u"Снять отметку со всех графиков"_s, [this] { Mark(0, grid->rowCount(), false); });
    Side->addStretch();
    Middle->addWidget(grid, 1);
    FillGrid();
    const auto toggle = [this](int row) {
        if (row >= 0) Mark(row, 1, !marks[size_t(row)]);
    };
    connect(grid, &QTableWidget::cellClicked, this, toggle);
    new QShortcut(
        Qt::Key_Space, grid, [this, toggle] { toggle(grid->currentRow()); }, Qt::WidgetShortcut);
    Mark(0, grid->rowCount(), true);
    resize(780, 460);
}

void TGraphSelectForm::FillGrid() {
    grid->setHorizontalHeaderLabels({QString(), u"Переменные"_s, u"Описание"_s});
    grid->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft);
    grid->horizontalHeader()->setStretchLastSection(true);
    grid->verticalHeader()->hide();
    grid->setEditTriggers(QAbstractItemView::NoEditTriggers);
    grid->setSelectionMode(QAbstractItemView::NoSelection);
    for (int row = 0; const TPrintCopy& copy : copies) {
        for (int column = 0; const QString& text : {QString(), copy.Names.join(u'\n'), copy.DisplayNames.join(u'\n')})
            grid->setItem(row, column++, new QTableWidgetItem(text));
        grid->item(row++, 0)->setTextAlignment(Qt::AlignCenter);
    }
    grid->resizeColumnsToContents();
    grid->setColumnWidth(0, 37);
    grid->resizeRowsToContents();
}

void TGraphSelectForm::Mark(int first, int count, bool on) {
    for (int row = first; row < first + count; ++row) {
        marks[size_t(row)] = on;
        grid->item(row, 0)->setText(on ? u"●"_s : u"○"_s);
    }
    const size_t marked = Marked().size();
    markAll->setEnabled(marked < copies.size());
    markNone->setEnabled(marked > 0);
    PrintButton->setEnabled(marked > 0);
}

std::vector<const TPrintCopy*> TGraphSelectForm::Marked() const {
    std::vector<const TPrintCopy*> marked;
    for (size_t i = 0; i < copies.size(); ++i)
        if (marks[i]) marked.push_back(&copies[i]);
    return marked;
}

QString TGraphSelectForm::DocumentTitle() const {
    const auto marked = Marked();
    return marked.size() == 1 ? u"График "_s + marked[0]->DisplayNames.first() : Format(u"%d графиков", marked.size());
}

void TGraphSelectForm::DrawPage(TChartPainter& painter, const QRect& area, double inches) const {
    double heights = 0;
    for (const TPrintCopy* copy : Marked()) heights += copy->ScreenSize.height();
    for (int top = area.top(); const TPrintCopy* copy : Marked()) {
        const int height = Round<int>(copy->ScreenSize.height() / heights * area.height());
        copy->Draw(painter, {area.left(), top, area.width(), height}, inches, Chosen.IsColor());
        top += height;
    }
}
