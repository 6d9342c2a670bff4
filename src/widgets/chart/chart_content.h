// What a chart shows, as a plain value: its owner changes it and asks for a redraw, and a copy of it goes to paper.
#pragma once

#include <memory>
#include <optional>

#include <QColor>

#include "widgets/chart/series_points.h"

struct TChartSeries {
    std::shared_ptr<const TSeriesPoints> Points = {};  // read in place at every redraw
    QString Title = {};
    QColor Color = Qt::black;
    int Width = 2;
    Qt::PenStyle Style = Qt::SolidLine;    // dashes show on paper only
    bool Hidden = false;                   // it keeps its entry in the legend
    double Scale = 1, Offset = 0;          // a point stands on the value axis at its value * Scale + Offset
    std::optional<TDateTime> Cursor = {};  // in place of points: an upright line at this time
};

struct TChartContent {
    QString Title;
    std::vector<TChartSeries> Series;
    TDateRange Time{0, 1};
    TValueSpan Values{0, 1};
    QColor ValueLabelColor = Qt::black;
    bool Legend = true;
};

// An axis for these limits with so much of their span to spare at both ends. Equal limits give the value ± 1.
inline TValueSpan AxisAround(double a, double b, double spare = 0) {
    if (a == b) return {a - 1, a + 1};
    const double extra = std::abs(b - a) * spare;
    return {std::min(a, b) - extra, std::max(a, b) + extra};
}
