// Draws one series of a chart. The library's own graph would copy the points and stroke a polyline, which takes seconds
// for noise with a pen of two pixels; this one reads them in place and fills a rectangle for each column of pixels.
#pragma once

// Two templates of the library use a keyword of Qt that our build switches off.
#define foreach(variable, container) for (variable : container)
#include <qcustomplot.h>
#undef foreach

#include "widgets/chart/chart_content.h"

class TSeriesPlottable final : public QCPAbstractPlottable {
public:
    TSeriesPlottable(QCustomPlot& plot, bool onPaper)
        : QCPAbstractPlottable(plot.xAxis, plot.yAxis), onPaper(onPaper) {}

    TChartSeries Series;

    // Nothing is selected, and the owner sets the axes.
    double selectTest(const QPointF&, bool, QVariant*) const override { return -1; }
    QCPRange getKeyRange(bool& found, QCP::SignDomain) const override { return found = false, QCPRange(); }
    QCPRange getValueRange(bool& found, QCP::SignDomain, const QCPRange&) const override {
        return found = false, QCPRange();
    }

protected:
    void draw(QCPPainter* painter) override;
    void drawLegendIcon(QCPPainter* painter, const QRectF& rect) const override;

private:
    void FillColumns(QPainter& painter) const;
    void StrokeOutline(QPainter& painter) const;
    QPen Pen(const QPainter& painter) const;

    const bool onPaper;
};
