// Loading a project as large as the format allows, finding its blocks, and one cycle over them.
#include <benchmark/benchmark.h>

#include "engine/catalogue.h"
#include "engine/project.h"
#include "engine/registry.h"

namespace {

constexpr int aggregates = 60, members = 1000;

// Six stored fields and two references: what an average block of a plant has.
class TBenchBlock final : public TFBType<TBenchBlock, TFB> {
public:
    float Low = 0, High = 100, Scale = 1;
    qint32 Delay = 0;
    quint16 Mode = 0;
    TBool Inverse;
    TIn<float> Input, Limit;

    static TTypeDesc Describe() {
        return {{250, 1},
                fbNoFlags,
                {F<&TBenchBlock::Low>(u"Low"_s, u"Нижний предел"_s, dtEditor),
                 F<&TBenchBlock::High>(u"High"_s, u"Верхний предел"_s, dtEditor),
                 F<&TBenchBlock::Scale>(u"Scale"_s, u"Масштаб"_s, dtEditor),
                 F<&TBenchBlock::Delay>(u"Delay"_s, u"Задержка"_s, dtTuning),
                 F<&TBenchBlock::Mode>(u"Mode"_s, u"Режим"_s, dtTuning),
                 F<&TBenchBlock::Inverse>(u"Inverse"_s, u"Инверсия"_s, dtEditor)},
                {R<&TBenchBlock::Input>(rkFloat, u"Input"_s, u"Вход"_s, acRequired),
                 R<&TBenchBlock::Limit>(rkFloat, u"Limit"_s, u"Предел"_s, acOptional)}};
    }
};

const TCatalogueEntry entries[] = {{{250, 1}, u"PBenchBlock", u"Блок измерения", u"Bench"}};

const QByteArray& Image() {
    static const QByteArray image = [] {
        RegisterFBType<TAgr>();
        RegisterFBType<TBenchBlock>();
        RegisterCatalogue(entries);
        TProject project;
        TDevice& dev = project.AddDevice(1);
        for (int a = 1; a <= aggregates; ++a) {
            auto* agr = static_cast<TAgr*>(CreateRegisteredFB(dev, {a, 0}, {fkAggregate, 1}).release());
            dev.SetAgr(a, TFBOwner<TAgr>(agr));
            agr->InitFields();
            agr->SetName(u"Line"_s + QString::number(a));
            for (int m = 1; m <= members; ++m) {
                TFB& fb = *agr->AddMember(CreateRegisteredFB(dev, {a, m}, {250, 1}));
                fb.InitFields();
                fb.SetName(u"Block"_s + QString::number(m));
                fb.Refs = {TFBAddr(a, m % members + 1, 1), TFBAddr(a % aggregates + 1, m, 2)};
            }
        }
        return project.Save();
    }();
    return image;
}

void LoadImage(benchmark::State& state) {
    for (auto _ : state) {
        TProject project;
        project.Load(Image());
        state.PauseTiming();
        project.Clear();
        state.ResumeTiming();
    }
}
BENCHMARK(LoadImage)->Unit(benchmark::kMillisecond);

void IdleCycle(benchmark::State& state) {
    TProject project;
    project.Load(Image());
    project.SimulateOnSU = true;
    project.Start();
    project.Dev(1)->Serve();
    for (auto _ : state) project.Dev(1)->Serve();
}
BENCHMARK(IdleCycle)->Unit(benchmark::kMillisecond);

void FindByName(benchmark::State& state) {
    TProject project;
    project.Load(Image());
    for (auto _ : state) benchmark::DoNotOptimize(project.FindFBByPath(u"Dev1.Line60.Block999"));
}
BENCHMARK(FindByName);

}  // namespace

BENCHMARK_MAIN();
