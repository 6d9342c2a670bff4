// One chart of a trend: its channels, the picture of them, and below it the grip by which the operator sets its height.
#pragma once

#include "trends/chart_plan.h"
#include "widgets/chart/chart.h"

class TTrendChart final : public QWidget, public TChartPlan {
public:
    explicit TTrendChart(TChartPlan plan);

    TChart& View;  // series i is channel i; an archive trend's cursor follows them

    TChannelKind Kind() const { return ActiveChannel().Kind; }
    const TGraphDataList& ActiveChannel() const { return Channels[active]; }

    // The value axis shows the scale of the active channel, in its colour; the others are stretched onto it.
    void SelectSeries(size_t index);
    void Rescale();                                          // after the limits were changed
    void SetValueText(size_t channel, const QString& text);  // in the legend; empty: the name alone

    void SetHeight(int chartHeight);
    void FillRest();  // of the trend's height, until the operator drags the grip

private:
    class TGrip;

    void LegendClick(size_t index, Qt::KeyboardModifiers keys);
    int LeastHeight() const;

    size_t active = 0;  // the first that has a curve, until the operator chooses
};
