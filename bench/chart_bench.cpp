// A redraw of a chart of 1,600 by 300 pixels with a million points, beside the library's own graph at its best.
#include <benchmark/benchmark.h>
#include <random>

#include "bench_application.h"
#include "widgets/chart/chart_plot.h"

namespace {

enum TCurve { cvWalk, cvNoise };

TChartContent MillionPoints(TCurve curve) {
    constexpr int count = 1'000'000;
    const auto points = std::make_shared<TSeriesPoints>();
    std::mt19937 random(1);
    std::uniform_real_distribution step(-1.0, 1.0);
    double value = 0;
    for (int i = 0; i < count; ++i)
        points->Append(39522 + double(i) / count, value = step(random) + (curve == cvWalk ? value : 0));
    TChartContent content;
    content.Series = {{points, QStringLiteral("Загрузка мельницы(XT) = 61.20 %"), Qt::red}};
    content.Time = {39522, 39523};
    content.Values = points->Span(0, count);
    return content;
}

void Replot(benchmark::State& state, TChartPlot& plot, const TChartContent& content) {
    plot.resize(1600, 300);
    plot.setViewport(plot.rect());
    plot.Take(content, plot.size());
    for (auto _ : state) plot.replot(QCustomPlot::rpQueuedRefresh);
}

void OurSeries(benchmark::State& state, TCurve curve) {
    TChartPlot plot(nullptr, false);
    Replot(state, plot, MillionPoints(curve));
}

// A pen of one pixel, since one of two takes seconds.
void LibraryGraph(benchmark::State& state, TCurve curve) {
    TChartContent content = MillionPoints(curve);
    const auto points = std::exchange(content.Series[0].Points, nullptr);
    TChartPlot plot(nullptr, false);
    plot.Take(content, {1600, 300});
    plot.setPlottingHint(QCP::phFastPolylines);
    QCPGraph* graph = plot.addGraph();
    graph->setPen(QPen(Qt::red, 0));
    for (size_t i = 0; i < points->Count(); ++i) graph->addData(points->Time(i), points->Value(i));
    Replot(state, plot, content);
}

}  // namespace

BENCHMARK_CAPTURE(OurSeries, walk, cvWalk)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OurSeries, noise, cvNoise)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LibraryGraph, walk, cvWalk)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LibraryGraph, noise, cvNoise)->Unit(benchmark::kMillisecond);

int main(int argc, char** argv) {
    const QApplication app = BenchApplication(argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
