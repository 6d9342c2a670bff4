// How fast programs compile and run. An alarm program of about 35 instructions should make 4 million runs a second and
// more: every alarm modifier runs its program whenever a screen asks for a watched field.
#include <benchmark/benchmark.h>

#include "base/text.h"
#include "st/calc.h"
#include "st/front_end.h"

namespace {

// x, its limits, the alarm; a value and its range; a loop's variable and its end.
constexpr TSTType Types[] = {stNone, stFloat, stFloat, stFloat, stBoolean, stFloat, stFloat, stFloat, stInt, stInt};

class TNames : public TStParamList {
public:
    bool OnlyNumbers() const override { return false; }
    TSTType Type(int number, TSTType) override { return Types[number]; }
};

QString AlarmText() {
    return u"IF %1 > %2 THEN %4 := True ELSE IF %1 < %3 THEN %4 := False;"
           "IF %5 > %6 THEN %5 := %6; IF %5 < %7 THEN %5 := %7"_s;
}

struct TFixture {
    float Floats[8] = {0, 50, 80, 20, 0, 130, 100, 0};
    qint16 Ints[2] = {0, 10000};
    TBool Alarm;
    TCalc Calc;

    explicit TFixture(const QString& text) {
        TNames names;
        TQXComp compiler(names);
        compiler.Targets = ttUpper;
        if (!compiler.Compile(text, stFB)) throw EError(compiler.Msg);
        Calc.Store(text, stFB, compiler.Code32, {});
        Calc.SetParamCount(9);
        for (size_t p = 1; p <= 9; ++p)
            Calc.Params[p] = p == 4  ? TTarget{.Value = &Alarm, .Storage = fdtBool}
                             : p > 7 ? TTarget{.Value = &Ints[p - 8], .Storage = fdtInt}
                                     : TTarget{.Value = &Floats[p], .Storage = fdtFloat};
        Calc.Link();
    }
};

void RunAlarm(benchmark::State& state) {
    TFixture f(AlarmText());
    for (auto _ : state) {
        f.Floats[1] = f.Floats[1] > 80 ? 10 : f.Floats[1] + 10;
        f.Calc.Exec();
        benchmark::DoNotOptimize(f.Alarm);
    }
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(RunAlarm);

// Ten thousand rounds of one addition: what an instruction costs.
void RunLoop(benchmark::State& state) {
    TFixture f(u"FOR %8 := 1 TO %9 DO %5 := %5 + 1"_s);
    for (auto _ : state) f.Calc.Exec();
    state.SetItemsProcessed(state.iterations() * 10000);
}
BENCHMARK(RunLoop);

void Compile300Lines(benchmark::State& state) {
    QString text;
    for (int line = 0; line < 75; ++line) text += AlarmText() + u";\n"_s;
    TNames names;
    TQXComp compiler(names);
    for (auto _ : state)
        if (!compiler.Compile(text, stFB)) state.SkipWithError(qPrintable(compiler.Msg));
}
BENCHMARK(Compile300Lines)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
