// One second of a live trend with 20 channels in four charts and a full window: sampling and drawing. Ten milliseconds
// are one percent of a core.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <QApplication>

#include "base/format.h"
#include "bench_application.h"
#include "blocks/register.h"
#include "frames/plant_source.h"
#include "plant/plant_text.h"
#include "trends/live_trend.h"

namespace {

void LiveTrendSecond(benchmark::State& state) {
    QStringList text{u"project Works"_s, u"controller K upper"_s, u"  aggregate A"_s}, names;
    for (int i = 0; i < 20; ++i) {
        text << Format(u"    L%d : PIAPoint", i);
        names << Format(u"K.A.L%d.XT", i);
    }
    const auto project = std::make_shared<TProject>();
    const TProjectScope bound(project.get());
    LoadPlantText(*project, text, u"works"_s);
    const auto session = std::make_shared<TTagSession>(project);
    TPlantSource source(session);
    const TDataSourceScope scope(&source);

    const auto trend = New<TRTTrend>();
    trend->Width = 1600, trend->Height = 1000, trend->BandWidth = 60, trend->TimerResolution = 0;
    trend->NamesList = {names.join(u' ')};
    trend->Open(nullptr);
    trend->Widget()->show();
    ServerTime = Now();
    trend->Bind();
    const auto sample = [&] {
        for (int level = 0; const QString& name : names)
            TFieldValue::Of(fdtFloat, level++ % 5 * 18 + rand() % 1000 / 50.0)
                .Write(session->Info(session->Find(name)).Address);
        session->Refresh(ServerTime = ServerTime + 1.0 / 86400, [](int) {});
        trend->TimerTick();
    };
    const auto memoryAfterHours = [&](int hours) {
        for (int i = 0; i < hours * 3600; ++i) sample();
        QApplication::processEvents();
        return double(mallinfo2().uordblks + mallinfo2().hblkhd);
    };
    const double full = memoryAfterHours(12);
    state.counters["bytes grown in 24 h"] = memoryAfterHours(24) - full;
    for (auto _ : state) {
        sample();
        QApplication::processEvents();
    }
}

}  // namespace

BENCHMARK(LiveTrendSecond)->Unit(benchmark::kMillisecond)->Iterations(200);

int main(int argc, char** argv) {
    const QApplication app = BenchApplication(argc, argv);
    RegisterBlocks();
    benchmark::RunSpecifiedBenchmarks();
}
