// A frame of a thousand live labels in the designer: opening it for editing, selecting, and one step of a drag.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QMouseEvent>
#include <QTemporaryDir>

#include "base/disk_file.h"
#include "base/folders.h"
#include "bench_application.h"
#include "labels_plant.h"
#include "screenwright/main_window.h"
#include "support/mouse.h"

namespace {

struct TDrawingDesk {
    TDrawingDesk() {
        SetSettingsFolder(Folder.path());
        WriteWholeFile(Folder.filePath(u"machine.conf"_s),
                       "[SOFTWARE\\Velkor\\QMV\\Unserved]\nDefaultPrj=1\nSearchAddress=127.0.0.1\n");
        Main.StartWork();
        WriteWholeFile(File, Plant.emplace().file);
    }
    ~TDrawingDesk() { Main.Workspace().DiscardAll(); }

    TSelectionSheet& Open() {
        TForm_ProtoTechKadr* window = Main.Workspace().OpenFrame(File);
        QCoreApplication::processEvents();  // paints
        return window->Sheet();
    }

    const QTemporaryDir Folder;
    const QString File = Folder.filePath(u"labels.dk"_s);
    TForm_MainGen Main;
    std::optional<TLabelsPlant> Plant;
};

void OpenForEditing(benchmark::State& state) {
    TDrawingDesk desk;
    for (auto _ : state) {
        desk.Open();
        state.PauseTiming();
        desk.Main.Workspace().DiscardAll();
        state.ResumeTiming();
    }
}
BENCHMARK(OpenForEditing)->Unit(benchmark::kMillisecond);

void SelectAnElement(benchmark::State& state) {
    TDrawingDesk desk;
    TSelectionSheet& sheet = desk.Open();
    for (int i = 0; auto _ : state) {
        ClickMouse(sheet, {10, 5 + i++ % 2 * 100});
        QCoreApplication::processEvents();
    }
}
BENCHMARK(SelectAnElement)->Unit(benchmark::kMillisecond);

void DragAStep(benchmark::State& state) {
    TDrawingDesk desk;
    TSelectionSheet& sheet = desk.Open();
    const auto send = [&](QEvent::Type type, QPoint at, Qt::MouseButton button) {
        QMouseEvent e(type, at, sheet.mapToGlobal(at), button, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&sheet, &e);
        QCoreApplication::processEvents();
    };
    send(QEvent::MouseButtonPress, {10, 5}, Qt::LeftButton);
    for (int i = 0; auto _ : state) send(QEvent::MouseMove, QPoint(7, 5) * (3 + i++ % 50), Qt::NoButton);
    if (!desk.Main.Workspace().Current()->Document().IsModified()) state.SkipWithError("Nothing was dragged");
}
BENCHMARK(DragAStep)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    const QApplication app = BenchApplication(argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
