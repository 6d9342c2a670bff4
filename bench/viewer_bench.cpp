// The archive viewer on an hour of the demo plant with a million events: from opening to the painted list, and a sort
// by each column. Run it from the repository's root.
#include <benchmark/benchmark.h>
#include <random>
#include <sys/resource.h>

#include <QApplication>

#include "base/folders.h"
#include "bench_application.h"
#include "blocks/register.h"
#include "exchange/plant_settings.h"
#include "plant/plant_text.h"
#include "runner/archive_viewer/archive_viewer.h"
#include "support/made_archive.h"

namespace {

constexpr int eventCount = 1'000'000, eventsInCycle = 50;

TMadeHour BusyHour() {
    TProject project;
    const TProjectScope bound(&project);
    LoadPlant(project, u"demo/demo.plant"_s);
    TMadeHour hour{.FirstTime = ArcTime(7), .LastTime = ArcTime(7, 59, 59), .Project = project.Save()};
    std::vector<std::pair<TFB*, quint8>> fields;
    project.ForEachFB([&](TFB& fb) {
        for (int n = 1; n <= fb.FieldCount(); ++n)
            if (fb.FieldArchiveFlag(n)) fields.emplace_back(&fb, n);
    });
    hour.Slice.AddField({fields[0].first->GlobalId(), fields[0].second}, {fdtLong}, hour.FirstTime);
    const quint8 shownTypes[] = {evAlarm, evCommand, evDiscreteStatus, evNumericStatus, evSetPoint};
    std::mt19937 random;
    for (int i = 0; i < eventCount; ++i) {
        if (i % eventsInCycle == 0) hour.Mark(hour.FirstTime + (hour.LastTime - hour.FirstTime) * i / eventCount);
        const auto [fb, n] = fields[random() % fields.size()];
        const TFieldValue value{fb->FieldStorageKind(n), quint32(random() % 2)};
        hour.Record(fb->GlobalId(), n, value.ToBytes(), shownTypes[random() % std::size(shownTypes)]);
    }
    return hour;
}

TFormArchGrid& OpenViewer() {
    TFormArchGrid& viewer = ShowArchiveViewer();
    while (viewer.Busy()) QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    viewer.repaint();
    return viewer;
}

void Open(benchmark::State& state) {
    for (auto _ : state) {
        state.counters["rows"] = OpenViewer().ArchGrid->Items.RowCount();
        CloseArchiveViewer();
    }
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    state.counters["peak MB"] = double(usage.ru_maxrss) / 1024;
}
BENCHMARK(Open)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

// Each sort comes after one by another column, which then decides between equal values.
void Sort(benchmark::State& state) {
    TFormArchGrid& viewer = OpenViewer();
    TItemOrder& list = viewer.ArchGrid->Items;
    TColumnData& column = list.Column(int(state.range()));
    state.SetLabel(column.Ident.toStdString());
    for (auto _ : state) {
        state.PauseTiming();
        list.SortByColumn(*list.FindColumn(column.Ident == u"ColumnFB" ? u"ColumnFld" : u"ColumnFB"), true);
        state.ResumeTiming();
        list.SortByColumn(column, false);
        viewer.repaint();
    }
    list.ClearSort(false);
    CloseArchiveViewer();
}
BENCHMARK(Sort)->DenseRange(0, 6)->Iterations(2)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    const QApplication app = BenchApplication(argc, argv);
    RegisterBlocks();
    const TMadeArchive archive;
    archive.Put(BusyHour());
    SetSettingsFolder(archive.Root());
    PlantSettings.ArcPath = archive.Root();
    benchmark::RunSpecifiedBenchmarks();
}
