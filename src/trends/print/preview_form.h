// One chart on a page, as it will be printed. The margins can be dragged there.
#pragma once

#include "trends/print/print_form.h"

class TGraphPreviewForm final : public TGraphPrintForm {
public:
    TGraphPreviewForm(QWidget* parent, TPrintCopy copy, const QString& settingsKey);

private:
    class TPage;

    QString DocumentTitle() const override;
    void DrawPage(TChartPainter& painter, const QRect& area, double inches) const override;
    void PageChanged() override;

    const TPrintCopy copy;
    TPage* const page;
    int detail = 0;
};
