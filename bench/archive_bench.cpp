// What a trend waits for: five channels out of a day of 24 million events, which the system has in its page cache.
#include <benchmark/benchmark.h>

#include "archive/arc_reader.h"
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

}  // namespace

BENCHMARK(FiveChannelsOfADay)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime()->Iterations(10);
BENCHMARK_MAIN();
