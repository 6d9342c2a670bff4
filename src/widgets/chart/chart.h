// Curves over time, for trends and for the forms of regulators. The owner changes Content and calls Redraw; the chart
// looks when it paints, so one that nobody sees costs nothing.
//
// The left button drags the picture. With Shift it zooms to a rectangle drawn to the right, and one drawn to the left
// asks to undo the zoom.
#pragma once

#include <functional>

#include <QWidget>

#include "widgets/chart/chart_content.h"

class QCPPainter;
class QMouseEvent;

QFont ChartFont();      // of everything that is written in a chart
int ChartLegendLine();  // the height of a series' line in the legend

class TChart : public QWidget {
public:
    explicit TChart(QWidget* parent = nullptr);

    TChartContent Content;
    void Redraw();

    // The mouse. No handler may delete the chart.
    std::function<void(const QMouseEvent&)> OnMouseDown;  // any button, before the chart acts on it
    std::function<void()> OnZoomOrPan;                    // Content has the new axes
    std::function<void()> OnUndoZoom, OnDoubleClick;
    std::function<void(TDateTime)> OnClick;  // on the curves, without dragging
    std::function<void(int series, Qt::KeyboardModifiers)> OnLegendClick;

    // Where things stand in the widget.
    QRect PlotRect();
    QRect LegendEntryRect(int series);

private:
    class TView;
    TView* const view;
};

// Draws charts as they look on paper: white, with a dotted grid and lines that may have dashes.
class TChartPainter {
public:
    explicit TChartPainter(QPaintDevice& device);
    ~TChartPainter();

    QPainter& Painter();  // not active when the device refused
    // The chart is laid out as on a screen of this width and the target's shape, then scaled onto the target.
    void Draw(const TChartContent& content, const QRect& target, int width);

private:
    const std::unique_ptr<QCPPainter> painter;
};
