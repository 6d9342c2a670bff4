#include "forms/regulation/live_chart.h"

TLiveChart::TLiveChart(const QString& title, std::initializer_list<QColor> colors) {
    Content.Title = title;
    Content.Legend = false;
    for (const QColor& color : colors)
        Content.Series.push_back({.Points = curves.emplace_back(std::make_shared<TSeriesPoints>()), .Color = color});
    OnZoomOrPan = [this] { zoomed = true; };
}

void TLiveChart::Follow(TDateTime length, const TValueSpan& values) {
    band = length;
    zoomed = false;
    Content.Values = values;
    Slide();
}

// Twice the band is kept, for whoever drags the picture back.
void TLiveChart::Append(TDateTime now, std::initializer_list<float> values) {
    for (auto curve = curves.begin(); const float value : values) {
        TSeriesPoints& points = **curve++;
        points.Append(now, double(value));
        points.DropFirst(points.FirstFrom(now - 2 * band));
    }
    Slide();
}

void TLiveChart::Interrupt() {
    for (const auto& curve : curves)
        if (curve->Count() > 0) curve->Append(curve->LastTime(), SeriesGap);
}

// The curves first grow from the left edge, then the picture moves.
void TLiveChart::Slide() {
    if (const TSeriesPoints& points = *curves.front(); !zoomed && points.Count() > 0) {
        const TDateTime from = std::max(points.Time(0), points.LastTime() - band);
        Content.Time = {from, from + band};
    }
    Redraw();
}
