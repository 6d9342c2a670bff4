// A chart as it was when the operator asked to print it. The trend goes on meanwhile, and may lose the chart.
#pragma once

#include "widgets/chart/chart_content.h"

class TChartPainter;
class TTrendChart;

struct TPrintCopy {
    TChartContent Content;
    QSize ScreenSize;
    QStringList Names, DisplayNames;  // of its channels

    // The target is so many inches wide. Detail from 0 to 100 lays the chart out as on an ever wider screen.
    void Draw(TChartPainter& painter, const QRect& target, double inches, bool inColor, int detail = 0) const;
};

TPrintCopy MakePrintCopy(const TTrendChart& chart);

// White becomes black. Without colour every line is black, and the channels differ by their dashes.
TChartContent AdaptColours(TChartContent content, bool inColor);

// What margins in percent leave of a page.
QRect PrintArea(QSize page, QMargins percent);
