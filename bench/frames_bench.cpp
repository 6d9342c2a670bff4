// A frame of a thousand live labels: opening it, a refresh pass in which nothing changed, and one in which all did.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QTemporaryDir>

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
    TOpen() {
        auto frame = New<TFrame>();
        ReadTree(*frame, ReadTextForm(Plant().file));
        window = new TForm_TechKadr(std::move(frame), {});
        window->show();
        QCoreApplication::processEvents();
    }
    ~TOpen() { delete window; }
    TForm_TechKadr* window;
};

void NothingChanged(benchmark::State& state) {
    const TOpen open;
    for (auto _ : state) open.window->RefreshTimer();
}
BENCHMARK(NothingChanged)->Unit(benchmark::kMillisecond);

void AllChanged(benchmark::State& state) {
    const TOpen open;
    for (auto _ : state) {
        state.PauseTiming();
        Plant().Step();
        state.ResumeTiming();
        open.window->RefreshTimer();
        QCoreApplication::processEvents();  // paints
    }
}
BENCHMARK(AllChanged)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication app(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
