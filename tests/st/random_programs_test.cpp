// Random programs must end alike wherever they run: in the plain evaluator, in the machine and on an independent
// processor, in every form of the code.
#include <gtest/gtest.h>

#include "st/judges.h"
#include "st/random_program.h"

namespace {

constexpr quint32 Programs = 700;  // a target
constexpr TSTType Kinds[] = {stFB, stFB, stFB, stBoolean, stFloat, stRelayList};

class RandomPrograms : public testing::Test {
protected:
    RandomPrograms() { RegisterSt(WorldProcedures()); }

    // Makes a program and its result by definition; false for the few whose numbers leave the 6-byte format.
    bool Make(quint32 n, TTestForm form) {
        seed = n;
        Kind = Kinds[n % std::size(Kinds)];
        Code = TRandomProgram(n, form).Make(Kind);
        for (int pos = 0; pos < Code.size(); pos = ReadICInstr(Code, pos).End) seen[quint8(Code[pos])] = true;
        start = expected = MakeWorld(n);
        TICEvaluator evaluator(expected, CallProcedure);
        evaluator.Form = form;
        try {
            evaluator.Run(Code, Kind);
        } catch (const ERangeError&) {
            return false;
        }
        if (Kind == stRelayList) expected[vResult].Int = evaluator.I.back();
        ++ran;
        return true;
    }

    template <class Fn>
    void Run(const char* where, Fn&& run) {
        TWorld world = start;
        QString state;
        try {
            run(world);
            if (world == expected) return;
            state = StateText(world);
        } catch (const EError& e) {
            state = e.Message;
        }
        EXPECT_EQ(state, StateText(expected)) << where << ", seed " << seed << "\n" << qPrintable(ICodeText(Code));
    }

    // Nothing is proven by programs that were not run or instructions that they lack.
    void CheckCoverage(std::vector<TICOp> lacking) {
        EXPECT_GT(ran, int(Programs) * 9 / 10);
        for (int op = 0; op < ICOpCount; ++op)
            EXPECT_NE(seen[op], std::ranges::count(lacking, TICOp(op)) > 0) << ICNames[op];
    }

    TSTType Kind = stFB;
    QByteArray Code;

private:
    TStTableScope table;
    quint32 seed = 0;
    TWorld start, expected;
    bool seen[ICOpCount] = {};
    int ran = 0;
};

TEST_F(RandomPrograms, OnThePcLevel) {
    for (quint32 n = 1; n <= Programs && !HasFailure(); ++n) {
        if (!Make(n, {})) continue;
        for (bool relative : {false, true}) {
            const TMachineCode made = GenerateCode32(Code, Kind, relative);
            Run("machine", [&](TWorld& world) { RunOnMachine(made, Kind, relative, world); });
            Run("judge", [&](TWorld& world) { RunOnJudge32(made, Kind, world); });
        }
    }
    CheckCoverage({icDropFloat, icFBResultToInt});
}

TEST_F(RandomPrograms, OnControllersWithX87) {
    for (quint32 n = 1; n <= Programs && !HasFailure(); ++n) {
        if (!Make(n, {.Narrow = true})) continue;
        for (bool relative : {false, true}) {
            const TMachineCode made = GenerateCode16(Code, Kind, relative, false);
            Run("judge", [&](TWorld& world) { RunOnJudge16(made, Kind, false, world); });
        }
    }
    CheckCoverage(
        {icDropFloat, icFBResultToInt, icArgFloatReg, icConcat, icLoadStrElem, icStoreStrElem, icStoreStrElemKeep});
}

TEST_F(RandomPrograms, OnControllersWithoutX87) {
    for (quint32 n = 1; n <= Programs && !HasFailure(); ++n) {
        if (!Make(n, {.Narrow = true, .Real48 = true})) continue;
        for (bool relative : {false, true}) {
            const TMachineCode made = GenerateCode16(Code, Kind, relative, true);
            Run("judge", [&](TWorld& world) { RunOnJudge16(made, Kind, true, world); });
        }
    }
    CheckCoverage({icDropFloat, icFBResultToInt, icArgFloat, icArgFloatReg, icConcat, icLoadStrElem, icStoreStrElem,
                   icStoreStrElemKeep, icLoadFloatElem, icStoreFloatElem, icStoreFloatElemPop});
}

}  // namespace
