// A frame of a thousand live labels: opening it, a refresh pass in which nothing changed, and one in which all did.
// The same two passes over a table of 50 × 20 bound cells, all in view.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QTemporaryDir>

#include "bench_application.h"
#include "frames/elements/cell_table.h"
#include "frames/kernel/forms.h"
#include "frames/kernel/streaming.h"
#include "frames/window/frame_window.h"
#include "labels_plant.h"

namespace {

TLabelsPlant& Plant() {
    static TLabelsPlant plant;
    return plant;
}

void OpenFrame(benchmark::State& state) {
    const QTemporaryDir folder;
    QFile file(folder.filePath(u"labels.dk"_s));
    if (!file.open(QFile::WriteOnly)) return;
    file.write(Plant().file);
    file.close();
    for (auto _ : state) {
        TForm_TechKadr* window = LoadTechKadr(file.fileName(), true);
        window->Frame().Widget()->repaint();
        state.PauseTiming();
        delete window;
        state.ResumeTiming();
    }
}
BENCHMARK(OpenFrame)->Unit(benchmark::kMillisecond);

struct TOpen {
    explicit TOpen(const QByteArray& file) {
        Plant();
        auto frame = New<TFrame>();
        ReadTree(*frame, ReadTextForm(file));
        window = new TForm_TechKadr(std::move(frame), {});
        window->show();
        QCoreApplication::processEvents();
    }
    ~TOpen() { delete window; }
    TForm_TechKadr* window;
};

QByteArray Labels() {
    return Plant().file;
}

QByteArray Cells() {
    constexpr int rows = 50, cols = 20;
    TTableText table{std::vector(cols, 60), std::vector(rows, 18), u"Width = 1280 Height = 1000"_s};
    for (int i = 0; i < rows * cols; ++i)
        table.Cell(i / cols, i % cols,
                   Format(u"TSimpleVOLQCellInfo Interpretor.DataType = fdtFloat Field.FieldName = 'K1.Line%d.P%d.XI'",
                          i / members + 1, i % members + 1));
    return table.Frame(u"ClientWidth = 1280 ClientHeight = 1000"_s);
}

void NothingChanged(benchmark::State& state, QByteArray (*file)()) {
    const TOpen open(file());
    for (auto _ : state) open.window->RefreshTimer();
}
BENCHMARK_CAPTURE(NothingChanged, labels, Labels)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(NothingChanged, cells, Cells)->Unit(benchmark::kMillisecond);

void AllChanged(benchmark::State& state, QByteArray (*file)()) {
    const TOpen open(file());
    for (auto _ : state) {
        state.PauseTiming();
        Plant().Step();
        state.ResumeTiming();
        open.window->RefreshTimer();
        QCoreApplication::processEvents();  // paints
    }
}
BENCHMARK_CAPTURE(AllChanged, labels, Labels)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(AllChanged, cells, Cells)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    const QApplication app = BenchApplication(argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
