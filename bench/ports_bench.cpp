// What ports cost a cycle while their peers are absent (under 1 ms for 100 with 1,000 modules), and a megabyte
// through the transport channel on a line that loses one packet in twenty.
#include <benchmark/benchmark.h>

#include "ports/transfer.h"

namespace {

// The ports P1 to P100, of every kind that can wait for a peer.
QString AbsentPorts() {
    const QString kinds[] = {u"PComPort\n      .COMPort = 9%d"_s, u"PTCPPort\n      .IPAddr = \"127.77.0.%d\""_s,
                             u"PTCP7188Port\n      .IPAddr = \"127.77.0.%d\""_s,
                             u"PTCPServerPort\n      .IPAddr = \"127.77.0.%d\""_s,
                             u"PUDPPort\n      .IPAddr = \"127.77.1.1 127.77.0.%d\""_s};
    QString members;
    for (int n = 1; n <= 100; ++n) members += Format(u"\n    P%d : %s", n, Format(kinds[n % 5], n));
    return members;
}

void AbsentPeers(benchmark::State& state) {
    QString members = AbsentPorts();
    for (int n = 1; n <= 100; ++n) members += Format(u"\n    E%d : PFBEcho\n      >Port = A.P%d", n, n);
    TLinePlant plant(members);
    for (auto _ : state) plant.Step(10);
}
BENCHMARK(AbsentPeers)->Unit(benchmark::kMillisecond);

void AbsentModules(benchmark::State& state) {
    const QStringView kinds[] = {u"PFBIOBoolInp\n      @model 7053", u"PFBIOBoolOut\n      @model 7043",
                                 u"PFBIOFltInp\n      @model 7017", u"PFBIOFltOut\n      @model 7024"};
    QString members = AbsentPorts();
    for (int n = 1; n <= 100; ++n) members += Format(u"\n    B%d : PFBDisp7188\n      >Port = A.P%d", n, n);
    for (int n = 0; n < 1000; ++n)
        members +=
            Format(u"\n    M%d : %s\n      >Disp = A.B%d\n      .UnitNo = %d", n, kinds[n % 4], n / 10 + 1, n % 10 + 1);
    TLinePlant plant(members);
    // Until the buses have given up their first reading, the controller serves no aggregate.
    for (int n = 0; n < 300; ++n) plant.Step(10);
    if (!plant.Project.Dev(1)->Ok) return state.SkipWithError("the controller still waits");
    for (auto _ : state) plant.Step(10);
}
BENCHMARK(AbsentModules)->Unit(benchmark::kMillisecond);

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
