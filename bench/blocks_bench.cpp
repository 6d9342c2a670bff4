// One cycle of a plant of 10,000 blocks: motors that start and stop, valves on their simulated actuators, measured
// values, regulators, logic, counters, operator blocks. A controller serves it ten times a second; it should take less
// than 5 ms.
#include <benchmark/benchmark.h>

#include "base/scoped.h"
#include "blocks/analog/sensor_simulator.h"
#include "blocks/analog/set_point.h"
#include "blocks/register.h"
#include "engine/image.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"

namespace {

constexpr int aggregates = 50, linesEach = 5, blocksEach = 40;

// A line of forty blocks; # is its number.
const QString line =
    uR"(
    Io# : PFBData
      @field Run Bool
      @field Mode Byte Уставка
      @field Doors Long Уставка
      @field Level Word
      @field T Float Уставка
      @field Fuel Float
    Hours# : PPls
      .Tm0 = 300
      .Tm1 = 500
      .ShowStatus = True
      >ADir = True
    M# : PMotor
      .CTm = 50
      >DO0 = @.Io#.Run
      >S1 = @.Io#.Run
      >IL1 = @.Hours#.Status
    Fan# : PMtr2
      >IL1 = @.Hours#.Status
    Press# : PMtr3
    Gate# : PVLV2
      >IL1 = @.Hours#.Status
    Duty# : PABP
      >LU1 = @.Fan#
      >LU2 = @.Press#
    Valve# : PIVC
      .TM = 3000
      .kToff = 4
      >DO0 = @.Drive#.Close
      >DO1 = @.Drive#.Open
      >S0 = @.Drive#.S0
      >S100 = @.Drive#.S1
      >FB = @.Drive#.FB
    Drive# : PIvcI
      .TM = 3000
      .FB0 = 6554
      .FB100 = 58982
    Sensor# : PSimAP
      .Dev = 1
      >AIACP = @.Io#.Level
    Level# : PIAPoint
      .FilterType = 2
      .MidPts = 5
      .XdBH = 20
      >AIACP = @.Io#.Level
    Mean# : PSAPoint
      .CfXI = 0.1
      .XdBH = 20
      >AIACP = @.Io#.Level
    Slope# : PDerAP
      .Treg = 100
      >PArg = @.Level#.XI
    Ramp# : PAsp
    Out# : PIAOut
      .XBmax = 100
      .TM = 1000
      >SP = @.Level#.XI
      >AO = @.Ramp#.PV
    Sum# : PAIntegr
      .nAVS = 20
      >New = @.Io#.Run
      >AVsrc = @.Level#
    Regulator# : PPID
      .KP = 0.02
      .KPP = 1
      .TI = 20
      .TS = 1
      .HL_OP = 100
      .HL_SP = 100
      >AIXI = @.Level#.XI
      >AOOutPut = @.Io#.Fuel
    Small# : PPIDLow
      .SP = 50
      >PPV = @.Level#.XI
    Oil# : PDPoint
      >DI = @.Hours#.Status
    Any# : POR
      >1 = @.Oil#.XI
      >2 = @.M#.Alm
    All# : PAND
      >1 = @.Oil#.XI
      >2 = @.Any#.State
    Group# : PGroupMode
      >1 = @.M#
      >2 = @.Gate#
      >3 = @.Valve#
    Latch# : PSetD
      .TImp = 200
      >DISet = @.Oil#.XI
    Delay# : PFBCtrlTimer
    SetPoint# : PFBInpFP
      .XBH = 100
    Count# : PFBInpInt
      .XBH = 100
    Button# : PFBBtn
    Menu# : PFBMenuSt
    Pulse# : PTOn
      >1 = @.Oil#.XI
    Total# : POnTime
      >1 = @.Io#.Run
    Switches# : PLCnt
      >1 = @.Io#.Run
    Edges# : PCnt2
      >1 = @.Oil#.XI
    Quiet# : PFltr
      >1 = @.Io#.Run
    Opposite# : PInvE
      >1 = @.Oil#.XI
    Bad# : PEnumOR
      >1 = @.Io#.Mode
    Doors# : PSetAND
      >1 = @.Io#.Doors
    Band# : PMinMax
      >1 = @.Io#.T
    Code# : PW2I
      >1 = @.Io#.Level
    Copy# : PFBCopy
      >2 = @.Level#.XI
      >3 = @.Io#.T
    Entry# : PFBDataInp
)"_s;

QStringList Plant() {
    QStringList text{u"project Bench"_s, u"controller K1 upper"_s};
    for (int a = 1; a <= aggregates; ++a) {
        const QString agr = u"Line%1"_s.arg(a);
        text << u"  aggregate "_s + agr;
        for (int n = 1; n <= linesEach; ++n)
            text << QString(line).replace(u'#', QString::number(n)).replace(u"@."_s, agr + u'.').split(u'\n');
    }
    return text;
}

void Cycle(benchmark::State& state) {
    RegisterBlocks();
    TProject project;
    BuildPlant(project, Plant(), u"bench"_s);
    int blocks = 0;
    project.ForEachFB([&blocks](TFB& fb) {
        blocks += fb.Kind != fkController && fb.Index != 0;
        // A project does not keep these.
        if (auto* sensor = dynamic_cast<TSimAP*>(&fb)) sensor->XT = 60;
        if (auto* ramp = dynamic_cast<TAsp*>(&fb)) ramp->SP = 30000;
    });
    if (blocks != aggregates * linesEach * blocksEach) return state.SkipWithError("not the blocks that were meant");

    project.SimulateOnSU = true;
    const TSteppedClock clock;
    TPlantCycle cycle(project);
    const auto step = [&] {
        TSteppedClock::Tick += 10;
        cycle.Step();
    };
    for (int warm = 0; warm < 100; ++warm) step();
    for (auto _ : state) step();
    const TFB* last = project.FindFBByPath(u"K1.Line%1.Total%2"_s.arg(aggregates).arg(linesEach));
    if (!last || last->IsFieldZero(1)) return state.SkipWithError("the last motor has not run");
    state.counters["blocks"] = blocks;
}
BENCHMARK(Cycle)->Unit(benchmark::kMillisecond);

// What an entry costs the cycle in which its settings are written. The disk has a thread of its own.
void KeptValues(benchmark::State& state) {
    RegisterBlocks();
    TProject project;
    BuildPlant(project, Plant(), u"bench"_s);
    project.SimulateOnSU = true;
    project.NodeRole = nrServer;
    const TSteppedClock clock;
    const TPlantCycle cycle(project);
    qsizetype size = 0;
    for (auto _ : state) size = WriteSettingsImage(project, true).size();
    state.counters["bytes"] = double(size);
}
BENCHMARK(KeptValues)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
