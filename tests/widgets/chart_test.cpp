#include "widgets/chart/chart.h"

#include <gtest/gtest.h>
#include <random>

#include "support/mouse.h"

namespace {

constexpr TDateTime someDay = 39522;

struct Chart : testing::Test {
    Chart() {
        chart.Content.Series = {{.Points = points, .Color = Qt::red, .Width = 1}};
        chart.Content.Time = {someDay, someDay + 1};
        chart.Content.Values = {-100, 100};
        chart.resize(500, 260);
        chart.show();
    }
    // The rows that are red in each column of the plot.
    std::vector<TValueSpan> DrawnColumns() {
        chart.Redraw();
        const QImage image = chart.grab().toImage();
        const QRect plot = chart.PlotRect();
        std::vector<TValueSpan> columns(size_t(plot.width()));
        for (int x = 0; x < plot.width(); ++x)
            for (int y = plot.top(); y <= plot.bottom(); ++y)
                if (image.pixelColor(plot.left() + x, y) == Qt::red) columns[size_t(x)].Take(y);
        return columns;
    }

    std::shared_ptr<TSeriesPoints> points = std::make_shared<TSeriesPoints>();
    TChart chart;
};

}  // namespace

TEST(SeriesPoints, SummariesHoldWhilePointsComeAndGo) {
    std::mt19937 random(1);
    TSeriesPoints points;
    std::deque<double> all;
    for (int i = 0; i < 3000; ++i) {
        all.push_back(i % 50 == 0 ? INFINITY : i % 51 == 0 ? SeriesGap : double(random() % 10000));
        points.Append(i % 100 == 99 ? i - 50 : i, all.back());
        if (all.size() > 300) {
            const size_t count = random() % 70;
            points.DropFirst(count);
            all.erase(all.begin(), all.begin() + ptrdiff_t(count));
        }
        ASSERT_EQ(points.Count(), all.size());
        ASSERT_EQ(points.LastTime(), i % 100 == 99 ? i - 1 : i);
        const size_t begin = random() % all.size(), end = begin + random() % (all.size() - begin + 1);
        TValueSpan scanned;
        for (size_t k = begin; k < end; ++k) scanned.Take(all[k]);
        ASSERT_EQ(points.Span(begin, end), scanned);
        const size_t found = points.FirstFrom(points.Time(begin));
        ASSERT_TRUE(points.Time(found) == points.Time(begin) &&
                    (found == 0 || points.Time(found - 1) < points.Time(begin)));
    }
}

TEST_F(Chart, ThePictureIsThatOfAFullScanAtEveryZoom) {
    constexpr int count = 50'000;
    std::mt19937 random(2);
    double value = 0;
    for (int i = 0; i < count; ++i) {
        value = std::clamp(value + int(random() % 3) - 1, -50.0, 50.0);
        const bool gap = (i > 25'100 && i < 25'400) || i == 24'990;
        points->Append(someDay + (i + 0.37) / count, gap ? SeriesGap : i % 4999 == 0 ? 95 : value);
    }
    for (const double width : {1.3, 0.21, 0.013, 0.0007}) {
        const TDateTime from = someDay + 0.5 - width / 2;
        chart.Content.Time = {from, from + width};
        const std::vector<TValueSpan> drawn = DrawnColumns();
        const QRect plot = chart.PlotRect();
        const auto x = [&](size_t i) {
            return (points->Time(i) - from) / (chart.Content.Time.To - from) * plot.width();
        };
        std::vector<TValueSpan> scanned(drawn.size());
        const auto take = [&](double column, double v) {
            if (column >= 0 && column < plot.width())
                scanned[size_t(column)].Take(std::floor(plot.bottom() - (v + 100) * (plot.height() / 200.0) + 0.5));
        };
        for (size_t i = 0; i < count; ++i) {
            take(x(i), points->Value(i));
            for (double border = std::ceil(x(i)); i + 1 < count && border < x(i + 1); ++border) {
                const double v = std::lerp(points->Value(i), points->Value(i + 1), (border - x(i)) / (x(i + 1) - x(i)));
                if (std::isfinite(points->Value(i) + points->Value(i + 1))) take(border - 1, v), take(border, v);
            }
        }
        for (size_t column = 1; column < drawn.size(); ++column)  // the axis covers the first
            ASSERT_EQ(std::pair(drawn[column].Min, drawn[column].Max),
                      std::pair(scanned[column].Min, scanned[column].Max))
                << "width " << width << ", column " << column;
    }
}

TEST_F(Chart, ValuesFarOutsideAreDrawnToTheEdge) {
    for (const auto& [part, value] : {std::pair(0.25, 0.0), {0.5, 0.0}, {0.5, 3e38}, {0.75, 3e38}, {0.75, -1e308}})
        points->Append(someDay + part, value);
    const std::vector<TValueSpan> drawn = DrawnColumns();
    EXPECT_TRUE(drawn[drawn.size() * 5 / 8].Empty());
    EXPECT_EQ(std::ranges::count(drawn, chart.PlotRect().top(), &TValueSpan::Min), 2);
}

TEST_F(Chart, TheMouseClicksPansAndZooms) {
    QStringList told;
    TDateTime clicked = 0;
    chart.OnClick = [&](TDateTime time) { told << "click", clicked = time; };
    chart.OnZoomOrPan = [&] { told << "axes"; };
    chart.OnUndoZoom = [&] { told << "undo"; };
    chart.OnLegendClick = [&](int series, Qt::KeyboardModifiers) { told << QString::number(series); };
    chart.Content.Series.resize(3);
    chart.Redraw();
    const QRect plot = chart.PlotRect();
    const QPoint middle = plot.center(), quarter(plot.width() / 4, plot.height() / 4);

    DragMouse(chart, middle, middle + QPoint(1, 1));
    EXPECT_NEAR(clicked, someDay + 0.5, 0.01);
    DragMouse(chart, middle, middle + QPoint(quarter.x(), 0));
    EXPECT_NEAR(chart.Content.Time.From, someDay - 0.25, 0.01);
    DragMouse(chart, middle, middle + quarter, Qt::ShiftModifier);
    EXPECT_NEAR(chart.Content.Time.From, someDay + 0.25, 0.01);
    EXPECT_NEAR(chart.Content.Time.To, someDay + 0.5, 0.01);
    EXPECT_NEAR(chart.Content.Values.Min, -50, 3);
    DragMouse(chart, middle, middle - quarter, Qt::ShiftModifier);
    ClickMouse(chart, chart.LegendEntryRect(2).center());
    EXPECT_EQ(told.join(' '), "click axes axes undo 2");
}

TEST_F(Chart, ALowOneKeepsItsLegendWhole) {
    chart.Content.Series.resize(3);
    chart.resize(500, 3 * ChartLegendLine() + 50);
    chart.Redraw();
    const QRect last = chart.LegendEntryRect(2);
    EXPECT_GE(last.height(), QFontMetrics(ChartFont()).height()) << "whatever the font";
    EXPECT_LT(last.bottom(), chart.height());
}
