// The library's plot, laid out as all our charts are: a title, the curves over a time axis, a legend below. Only the
// sources of this folder include it, which spares everybody else the library's large header.
#pragma once

#include "widgets/chart/series_plottable.h"

class TChartPlot : public QCustomPlot {
public:
    TChartPlot(QWidget* parent, bool onPaper);

    void Take(const TChartContent& content, QSize size);  // what the next replot draws
    int LegendEntryAt(QPoint point) const;                // -1: none

private:
    void Arrange(const TChartContent& content);

    const bool onPaper;
    QCPTextElement* title = nullptr;
    std::vector<TSeriesPlottable*> lines;
};
