#include "trends/print/print_copy.h"

#include "trends/trend_chart.h"

namespace {

// The points between these times, and one more at either end.
std::shared_ptr<const TSeriesPoints> PointsInView(const TSeriesPoints& points, TDateRange time) {
    const auto copy = std::make_shared<TSeriesPoints>();
    for (size_t i = std::max<size_t>(points.FirstFrom(time.From), 1) - 1; i < points.Count(); ++i) {
        copy->Append(points.Time(i), points.Value(i));
        if (points.Time(i) > time.To) break;
    }
    return copy;
}

}  // namespace

TPrintCopy MakePrintCopy(const TTrendChart& chart) {
    TPrintCopy copy{chart.View.Content, chart.View.size(), {}, {}};
    for (size_t i = 0; i < chart.Channels.size(); ++i) {
        const TGraphDataList& channel = chart.Channels[i];
        copy.Names << channel.Name;
        copy.DisplayNames << channel.DisplayName();
        // Points of the archive never change, and may be millions.
        if (channel.TagIndex >= 0) copy.Content.Series[i].Points = PointsInView(*channel.Points, copy.Content.Time);
    }
    return copy;
}

TChartContent AdaptColours(TChartContent content, bool inColor) {
    static constexpr Qt::PenStyle dashes[ChannelsInChart] = {Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine,
                                                             Qt::DashDotDotLine};
    const auto adapt = [inColor](QColor& color) {
        if (!inColor || color == Qt::white) color = Qt::black;
    };
    adapt(content.ValueLabelColor);
    for (size_t i = 0; i < content.Series.size(); ++i) {
        TChartSeries& series = content.Series[i];
        adapt(series.Color);
        if (!inColor && !series.Cursor) series.Style = dashes[i % ChannelsInChart];
    }
    return content;
}

void TPrintCopy::Draw(TChartPainter& painter, const QRect& target, double inches, bool inColor, int detail) const {
    constexpr int pixelsAnInch = 130;  // with more of a wide screen, the letters could not be read
    const int width = std::min(ScreenSize.width(), qRound(inches * pixelsAnInch));
    painter.Draw(AdaptColours(Content, inColor), target, width * (100 + detail) / 100);
}

QRect PrintArea(QSize page, QMargins percent) {
    const int w = page.width(), h = page.height();
    return {QPoint(w * percent.left() / 100, h * percent.top() / 100),
            QPoint(w - w * percent.right() / 100 - 1, h - h * percent.bottom() / 100 - 1)};
}
