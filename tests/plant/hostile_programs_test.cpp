// No program that compiles harms the process. A calculator is added to the plant of every scenario; it calls each
// procedure of the library on whatever blocks that takes and writes wild values into their fields. The sanitizers
// judge.
#include <gtest/gtest.h>

#include <QDirIterator>
#include <QRandomGenerator>

#include "base/format.h"
#include "base/log.h"
#include "base/scoped.h"
#include "blocks/register.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"
#include "st/calc.h"
#include "st/procedures.h"
#include "st/project_compiler.h"
#include "st/run_watch.h"
#include "support/paths.h"
#include "support/scene.h"

namespace {

const char hostileAggregate[] = R"(
  aggregate Hostile
    Calc : PSCV upper
    Own : PFBData upper
      @field Byte Byte Вычисляемое
      @field Word Word Вычисляемое
      @field Int Int Вычисляемое
      @field Long Long Вычисляемое
      @field Str Str Вычисляемое
    Blocks : PFBRefVector upper
      @elements FB 1
      >1 = Hostile.Own
)";

class THostileProgrammer {
public:
    THostileProgrammer(TFB& calc, quint32 seed) : calc(calc), random(seed) {
        calc.Device()->ForEachFB([this](TFB& fb) { blocks.push_back(&fb); });
    }

    // Tries arguments until the call compiles; without a row, an assignment.
    bool Write(const TStRow* row) {
        for (int attempt = 0; attempt < 12; ++attempt) {
            calc.GetCalc()->Text = row ? Call(*row) : Assignment();
            if (CompileFB(calc).Errors.isEmpty()) return true;
        }
        return false;
    }

private:
    template <class List>
    auto OneOf(const List& list) {
        return list.begin()[random.bounded(int(list.size()))];
    }
    QString OneOfWords(const char16_t* words) { return OneOf(QString::fromUtf16(words).split(u' ')); }

    QString Value(TRefKind kind) {
        switch (kind) {
            case rkBool: return OneOfWords(u"True False");
            case rkFloat: return OneOfWords(u"0 1 -1 0.5 100 3e38 -3e38 1e-38 1/0 0/0");
            case rkStr: return OneOfWords(u"'' 'a' '%d%s' '%1000.1000f' '%9:s' '%0:.0e' '%' Own.Str");
            default: return OneOfWords(u"0 1 1 2 2 3 4 5 7 9 17 33 200 255 256 32767 65535 0-1 $7FFFFFFF $80000000");
        }
    }
    QString Field(const TFB& fb, int n) const { return fb.Device()->RefToText(fb.AddrAs({}, n)); }
    int AnyField(const TFB& fb) { return 1 + random.bounded(std::max(fb.FieldCount(), 1)); }

    QString Assignment() {
        const TFB& fb = *OneOf(blocks);
        const int n = AnyField(fb);
        return Field(fb, n) + u" := "_s + Value(RefKindOf(fb.FieldStorageKind(n)));
    }

    QString Call(const TStRow& row) {
        QStringList arguments;
        QString before;
        const TFB* fb = OneOf(blocks);
        for (const TStParam& p : row.Params) {
            if (p.Mode != pmRef) {
                arguments << Value(p.Kind);
            } else if (p.Kind == rkFB) {
                if (random.bounded(2)) fb = OneOf(blocks);
                arguments << (random.bounded(20) ? Field(*fb, 0) : u"Blocks[1]"_s);
            } else if (p.Kind == rkAny || p.Kind == rkCalc) {
                arguments << Field(*fb, AnyField(*fb));
            } else {
                static const QHash<int, QString> variables{
                    {rkByte, u"Own.Byte"_s}, {rkWord, u"Own.Word"_s}, {rkInt, u"Own.Int"_s}, {rkLong, u"Own.Long"_s}};
                arguments << variables.value(p.Kind, u"Own.Str"_s);
                before += arguments.last() + u" := "_s + Value(p.Kind) + u"; "_s;
            }
        }
        const QString call = row.Name + u'(' + arguments.join(u", "_s) + u')';
        if (row.Result == rkNone) return before + call;
        if (row.Result == rkStr) return before + u"Own.Str := "_s + call;
        return before + Format(u"IF %s%s THEN EXIT", call, row.Result == rkBool ? QString() : u" = "_s + call);
    }

    TFB& calc;
    QRandomGenerator random;
    std::vector<const TFB*> blocks;
};

// Runs one program after the other in the plant. Returns how many compiled.
int Attack(const QString& scenario, quint32 seed) {
    QStringList lines = ReadLines(scenario);
    lines = lines.first(lines.indexOf(u"---"_s)) + QString::fromUtf8(hostileAggregate).split(u'\n');
    const TSteppedClock clock;
    TProject project;
    project.NodeRole = nrRunner;
    project.SimulateOnSU = true;
    LoadPlantText(project, lines, scenario);
    const TProjectScope bound(&project);
    TPlantCycle plant(project);
    TFB* calc = nullptr;
    for (int n = 1; project.Dev(n); ++n) calc = project.Dev(n)->FindByPath(u"Hostile.Calc");

    THostileProgrammer programmer(*calc, seed);
    int compiled = 0;
    const auto survive = [](auto step) { Guarded(u"Test", nullptr, step); };
    const auto run = [&](const TStRow* row) {
        if (!programmer.Write(row)) return;
        ++compiled;
        if (qEnvironmentVariableIsSet("HOSTILE_SEEDS"))
            qInfo("%s %u: %s", qPrintable(scenario), seed, qPrintable(calc->GetCalc()->Text));
        calc->Serve();  // also when an earlier program has stopped the controller
        TSteppedClock::Tick += 50;
        plant.Step();
    };
    for (const TStRow* row : StProcs()) run(row), run(nullptr);
    // What changes the shape of the plant is tried more often, and what it leaves is shown and bound anew.
    for (int round = 1; round <= 20; ++round) {
        for (const char16_t* name : {u"SetRef", u"SetRef", u"SetRef", u"AddRef", u"VSetLen", u"VFlush", u"Initialize"})
            run(FindStProc(name));
        project.ForEachFB([&](TFB& fb) {
            for (int n = 1; n <= fb.FieldCount(); ++n) survive([&] { fb.FieldValueText(n); });
        });
        if (round % 4 == 0) survive([&] { project.InitAllRefs(); });
    }
    plant.Step();
    survive([&] { project.Save(); });
    return compiled;
}

}  // namespace

// HOSTILE_SEEDS=100 searches for longer and prints each program before it runs.
TEST(HostilePrograms, AreSurvived) {
    RegisterBlocks();
    const TMessageScope unheard([](const QString&) {});
    const TInstalled<SetLogSink> unlogged([](const QString&, quint8) {});
    const TScoped brief(MaxRunTime, std::chrono::milliseconds(20));
    int plants = 0, programs = 0;
    QDirIterator files(SourcePath(u"tests/blocks"_s), {u"*.scn"_s}, QDir::Files, QDirIterator::Subdirectories);
    for (; files.hasNext(); ++plants) {
        const QString scenario = files.next();
        for (int n = std::max(qEnvironmentVariableIntValue("HOSTILE_SEEDS"), 1); n > 0; --n)
            programs += Attack(scenario, quint32(n) << 16 | qChecksum(files.fileName().toUtf8()));
    }
    EXPECT_GT(programs, plants * 100);
}

TEST(HostilePrograms, CannotFloodTheMessages) {
    RegisterBlocks();
    const char text[] =
        "controller K1\n  aggregate A\n    Calc : PFBDataCalc upper\n      @field I Int Вычисляемое\n"
        "      @program\n        FOR I := 1 TO 32767 DO DebugStr('x')";
    TProject project;
    LoadPlantText(project, QString::fromUtf8(text).split(u'\n'), u"test"_s);
    QStringList shown;
    const TMessageScope heard([&](const QString& message) { shown << message; });
    project.FindFBByPath(u"K1.A.Calc")->Serve();
    ASSERT_EQ(shown.size(), MaxRunMessages + 2);
    EXPECT_TRUE(shown.last().contains(u"слишком долго"));
}
