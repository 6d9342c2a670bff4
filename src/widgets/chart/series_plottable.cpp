#include "widgets/chart/series_plottable.h"

#include <span>

namespace {

// Where times and values of a series lie in the plot. Heights far outside are brought near before they become integers.
class TPlotMapping {
public:
    TPlotMapping(const QCPAbstractPlottable& plottable, const TChartSeries& series)
        : Area(plottable.keyAxis()->axisRect()->rect()), times(plottable.keyAxis()->range()) {
        const QCPRange values = plottable.valueAxis()->range();
        const double perUnit = Area.height() / values.size();
        slope = -perUnit * series.Scale;
        zero = Area.bottom() - perUnit * (series.Offset - values.lower);
    }
    TDateTime TimeOfColumn(int column) const { return times.lower + times.size() * column / Area.width(); }
    double X(TDateTime time) const { return Area.left() + (time - times.lower) / times.size() * Area.width(); }
    double Y(double value) const {
        constexpr double far = 2000;
        return std::max(Area.top() - far, std::min(Area.bottom() + far, zero + slope * value));
    }

    const QRect Area;

private:
    const QCPRange times;
    double slope, zero;
};

// The points of one column of pixels, and the line's height where it comes in and goes out.
struct TPixelColumn {
    int X;
    size_t Begin, End;
    double In, Out;
};

template <class Fn>
void ForEachPixelColumn(const TSeriesPoints& points, const TPlotMapping& map, Fn&& take) {
    size_t begin = points.FirstFrom(map.TimeOfColumn(0));
    double in = points.Between(begin, map.TimeOfColumn(0));
    for (int column = 0; column <= map.Area.width(); ++column) {
        const TDateTime border = map.TimeOfColumn(column + 1);
        const size_t end = points.FirstFrom(border, begin);
        const double out = points.Between(end, border);
        take(TPixelColumn{map.Area.left() + column, begin, end, in, out});
        begin = end, in = out;
    }
}

// A narrow rectangle costs as much for each of its rows as a wide one. The rows that neighbouring bars have in common,
// as in noise or a level line, are therefore filled once for all of them.
void FillBars(QPainter& painter, std::span<const QRect> bars, const QColor& color) {
    int top = bars.front().top(), bottom = bars.front().bottom();
    for (const QRect& bar : bars) top = std::max(top, bar.top()), bottom = std::min(bottom, bar.bottom());
    if (top > bottom) {
        for (const QRect& bar : bars) painter.fillRect(bar, color);
        return;
    }
    painter.fillRect(QRect(QPoint(bars.front().left(), top), QPoint(bars.back().right(), bottom)), color);
    for (const QRect& bar : bars) {
        if (bar.top() < top) painter.fillRect(bar.left(), bar.top(), bar.width(), top - bar.top(), color);
        if (bar.bottom() > bottom) painter.fillRect(bar.left(), bottom + 1, bar.width(), bar.bottom() - bottom, color);
    }
}

}  // namespace

void TSeriesPlottable::draw(QCPPainter* painter) {
    if (Series.Hidden || keyAxis()->axisRect()->rect().isEmpty()) return;
    painter->setAntialiasing(false);
    if (Series.Cursor) {
        if (!keyAxis()->range().contains(*Series.Cursor)) return;
        const TPlotMapping map(*this, Series);
        const double x = std::floor(map.X(*Series.Cursor));
        painter->QPainter::setPen(Pen(*painter));
        painter->drawLine(QLineF(x, map.Area.top(), x, map.Area.bottom()));
    } else if (Series.Points) {
        onPaper ? StrokeOutline(*painter) : FillColumns(*painter);
    }
}

void TSeriesPlottable::FillColumns(QPainter& painter) const {
    constexpr size_t barsAtOnce = 16;
    const TPlotMapping map(*this, Series);
    const int width = Series.Width, half = width / 2;
    std::vector<QRect> bars;  // of columns that follow each other
    const auto flush = [&] {
        if (!bars.empty()) FillBars(painter, bars, Series.Color);
        bars.clear();
    };
    ForEachPixelColumn(*Series.Points, map, [&](const TPixelColumn& column) {
        TValueSpan span = Series.Points->Span(column.Begin, column.End);
        span.Take(column.In);
        span.Take(column.Out);
        if (span.Empty() || bars.size() == barsAtOnce) flush();
        if (span.Empty()) return;
        const auto [top, bottom] = std::minmax({qRound(map.Y(span.Min)), qRound(map.Y(span.Max))});
        bars.emplace_back(column.X - half, top - half, width, bottom - top + width);
    });
    flush();
}

// Dashes need a polyline. It goes through the first, the least, the greatest and the last value of each column.
void TSeriesPlottable::StrokeOutline(QPainter& painter) const {
    constexpr size_t fewPoints = 8;
    const TPlotMapping map(*this, Series);
    const TSeriesPoints& points = *Series.Points;
    painter.setPen(Pen(painter));
    QPolygonF line;
    const auto add = [&](double x, double value) {
        if (std::isfinite(value)) {
            line << QPointF(x, map.Y(value));
        } else if (!line.isEmpty()) {
            painter.drawPolyline(line);
            line.clear();
        }
    };
    ForEachPixelColumn(points, map, [&](const TPixelColumn& column) {
        if (column.X == map.Area.left()) add(column.X, column.In);
        if (column.End - column.Begin <= fewPoints) {
            for (size_t i = column.Begin; i < column.End; ++i) add(map.X(points.Time(i)), points.Value(i));
        } else {
            const TValueSpan span = points.Span(column.Begin, column.End);
            const double first = points.Value(column.Begin), last = points.Value(column.End - 1);
            const bool falls = last < first;  // a line that runs back over itself would fill its dashes
            for (double value : {first, falls ? span.Max : span.Min, falls ? span.Min : span.Max, last})
                add(column.X + 0.5, value);
        }
        if (column.X > map.Area.right()) add(column.X + 1, column.Out);
    });
    add(0, SeriesGap);
}

// A preview takes the hairline: a wider pen is slow on a screen.
QPen TSeriesPlottable::Pen(const QPainter& painter) const {
    const bool printed = painter.device()->devType() == QInternal::Printer;
    QPen pen(Series.Color, printed ? Series.Width * 0.6 : 0, Series.Style, Qt::FlatCap, Qt::BevelJoin);
    QList<qreal> dashes = pen.dashPattern();
    for (qreal& length : dashes) length *= 2;  // the usual ones cannot be told apart on a line with small steps
    if (!dashes.isEmpty()) pen.setDashPattern(dashes);
    return pen;
}

void TSeriesPlottable::drawLegendIcon(QCPPainter* painter, const QRectF& rect) const {
    if (Series.Hidden) return;
    const double middle = std::floor(rect.center().y());
    if (onPaper) {
        painter->QPainter::setPen(Pen(*painter));
        painter->drawLine(QLineF(rect.left(), middle, rect.right(), middle));
    } else {
        painter->fillRect(QRectF(rect.left(), middle - Series.Width + 1, rect.width(), Series.Width * 2), Series.Color);
    }
}
