// A chart that is given its values as they come, and shows the last stretch of time. While the user has zoomed or
// dragged it, it leaves the axes alone.
#pragma once

#include "widgets/chart/chart.h"

class TLiveChart final : public TChart {
public:
    TLiveChart(const QString& title, std::initializer_list<QColor> curves);

    void Follow(TDateTime band, const TValueSpan& values);            // also undoes the zoom
    void Append(TDateTime now, std::initializer_list<float> values);  // one for each curve
    void Interrupt();                                                 // no line joins the last point with the next

    QSize sizeHint() const override { return {520, 190}; }
    QSize minimumSizeHint() const override { return {320, 130}; }

private:
    void Slide();

    std::vector<std::shared_ptr<TSeriesPoints>> curves;
    TDateTime band = 0;
    bool zoomed = false;
};
