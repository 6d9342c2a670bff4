// Several charts of a trend on one page, in the proportions of their heights on the screen.
#pragma once

#include "trends/print/print_form.h"

class QTableWidget;

class TGraphSelectForm final : public TGraphPrintForm {
public:
    TGraphSelectForm(QWidget* parent, std::vector<TPrintCopy> copies);

private:
    QString DocumentTitle() const override;
    void DrawPage(TChartPainter& painter, const QRect& area, double inches) const override;
    void FillGrid();
    void Mark(int first, int count, bool on);
    std::vector<const TPrintCopy*> Marked() const;

    const std::vector<TPrintCopy> copies;
    std::vector<bool> marks;
    QTableWidget* const grid;
    QPushButton *markAll = nullptr, *markNone = nullptr;
};
