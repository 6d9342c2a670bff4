// What a trend waits for: five channels out of a day of 24 million events, and out of two days of a large plant, also
// when one of them is quiet and only the hours' projects tell whether it was archived. The system has the files in its
// page cache.
#include <benchmark/benchmark.h>

#include "archive/arc_reader.h"
#include "archive/archive_project.h"
#include "base/format.h"
#include "support/built_image.h"
#include "support/made_archive.h"

namespace {

void FiveChannelsOfADay(benchmark::State& state) {
    constexpr int blocks = 2500, marksAnHour = 3600, eventsAMark = 278;
    const TMadeArchive archive;
    for (int hour = 0, n = 0; hour < 24; ++hour) {
        TMadeHour made{ArcTime(hour), ArcTime(hour, 59, 59)};
        for (int second = 0; second < marksAnHour; ++second) {
            made.Mark(ArcTime(hour, second / 60, second % 60));
            for (int i = 0; i < eventsAMark; ++i, ++n) made.Record(quint16(n % blocks), quint8(n % 3), "1234", 6);
        }
        archive.Put(std::move(made));
    }
    TArcReadFilter filter;
    for (quint16 block : {7, 300, 301, 1500, 2400}) filter.Add(block, 1);
    for (auto _ : state) {
        TArcReadData data;
        TDateTime initTime;
        if (!TArcReader(archive.Root()).ReadData(data, &filter, ArcTime(0), ArcTime(24), initTime))
            state.SkipWithError("failed");
        state.counters["events"] = double(data.Events.size());
    }
}

// The last of the channels has no event when it is quiet.
void TrendOfALargePlant(benchmark::State& state) {
    constexpr int blocks = 9000, hours = 48, marksAnHour = 3600, eventsAMark = 50;
    const quint16 last = state.range(0) ? blocks : 2400;
    QString text = u"project Works\ncontroller K1\n"_s;
    for (int i = 0; i < blocks; ++i) {
        if (i % 200 == 0) text += Format(u"  aggregate A%d\n", i / 200);
        text += Format(u"    P%d : PIAPoint\n", i);
    }
    const QByteArray image = BuiltImage(text);
    const TMadeArchive archive;
    for (int hour = 0, n = 0; hour < hours; ++hour) {
        TMadeHour made{.FirstTime = ArcTime(hour), .LastTime = ArcTime(hour, 59, 59), .Project = image};
        for (int second = 0; second < marksAnHour; ++second) {
            made.Mark(ArcTime(hour, second / 60, second % 60));
            for (int i = 0; i < eventsAMark; ++i, ++n) made.Record(quint16(100 + n % 2500), 1, "1234", 6);
        }
        archive.Put(std::move(made));
    }
    const auto live = LoadProjectFromArchive(TInitSection{image, TFieldsDataBuff().Pack()}.Write());
    TArcReadFilter filter;
    for (const quint16 block : {quint16(107), quint16(300), quint16(301), quint16(1500), last}) filter.Add(block, 1);
    for (auto _ : state) {
        TArcReader reader(archive.Root());
        reader.TellsUnarchived = true;
        reader.Project = live;
        TArcReadData data;
        TDateTime initTime;
        if (!reader.ReadData(data, &filter, ArcTime(0), ArcTime(hours), initTime)) state.SkipWithError("failed");
        state.counters["events"] = double(data.Events.size());
    }
}

}  // namespace

BENCHMARK(FiveChannelsOfADay)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime()->Iterations(10);
BENCHMARK(TrendOfALargePlant)
    ->ArgName("quiet")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Iterations(10);
BENCHMARK_MAIN();
