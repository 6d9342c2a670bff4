// What ports cost a cycle while their peers are absent (under 1 ms for 100), and a megabyte through the transport
// channel on a line that loses one packet in twenty.
#include <benchmark/benchmark.h>

#include "ports/transfer.h"

namespace {

void AbsentPeers(benchmark::State& state) {
    const QString kinds[] = {u"PComPort\n      .COMPort = 9%d"_s, u"PTCPPort\n      .IPAddr = \"127.77.0.%d\""_s,
                             u"PTCP7188Port\n      .IPAddr = \"127.77.0.%d\""_s,
                             u"PTCPServerPort\n      .IPAddr = \"127.77.0.%d\""_s,
                             u"PUDPPort\n      .IPAddr = \"127.77.1.1 127.77.0.%d\""_s};
    QString members;
    for (int n = 1; n <= 100; ++n)
        members += Format(u"\n    P%d : %s\n    E%d : PFBEcho\n      >Port = A.P%d", n, Format(kinds[n % 5], n), n, n);
    TLinePlant plant(members);
    for (auto _ : state) plant.Step(10);
}
BENCHMARK(AbsentPeers)->Unit(benchmark::kMillisecond);

void Megabyte(benchmark::State& state) {
    quint32 seed = 0;
    for (auto _ : state) {
        const TTransferResult result = RunTransfer({1 << 20, ++seed});
        if (!result.Intact) return state.SkipWithError("a byte is wrong or missing");
        state.counters["plant seconds"] = result.Ticks / 100.0;
        state.counters["resends"] = result.Resends;
    }
}
BENCHMARK(Megabyte)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
