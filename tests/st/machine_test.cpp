// What a program must not do, whether an engineer wrote it by mistake or somebody else on purpose.
#include "st/machine.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "st/judges.h"
#include "st/random_program.h"
#include "st/run_watch.h"
#include "st/st_support.h"
#include "st/test_vector.h"

namespace {

TTestVector first(fdtInt, 2), second(fdtInt, 2);

void RunAgain(TStCall&) {
    static const TMachineCode made = GenerateCode32(ICodeOf("icCallBegin; icCall 0 41; icEnd"), stFB, false);
    static const auto code = TLinkedCode::Link(made.Code, made.Links, false);
    RunProgram(*code, {});
}

class Machine : public testing::Test {
protected:
    Machine() {
        RegisterSt(WorldProcedures());
        RegisterSt({{.Slot = 40,
                     .Name = u"Find"_s,
                     .Module = u"QXSTTest/"_s,
                     .Result = rkFB,
                     .Params = {{.Kind = rkInt, .Mode = pmValue}},
                     .Run = [](TStCall& c) { c.RetFB({c.Int(1) == 1 ? &first : &second}); }},
                    {.Slot = 41, .Name = u"Again"_s, .Module = u"QXSTTest/"_s, .Run = RunAgain},
                    {.Slot = 42,
                     .Name = u"PutWord"_s,
                     .Module = u"QXSTTest"_s,
                     .Params = {{.Kind = rkByte}},
                     .Run = [](TStCall& c) { c.SetBytes(1, 2, 0x3231); }}});
        MaxRunTime = std::chrono::milliseconds(10);
    }
    ~Machine() override { MaxRunTime = before; }

    static QString Outcome(const TMachineCode& made, TSTType kind, bool relative, TWorld& world) {
        try {
            RunOnMachine(made, kind, relative, world);
        } catch (const EError& e) {
            return e.Message;
        }
        return {};
    }

private:
    TStTableScope table;
    const std::chrono::milliseconds before = MaxRunTime;
};

TEST_F(Machine, KnowsBlocksByTheirIdentity) {
    for (int other : {1, 2}) {
        const std::string source =
            "icCallBegin; icLoadLongConst 1; icArgInt; icCall 1 40; icFBResultToInt; icCallBegin;"
            "icLoadLongConst " +
            std::to_string(other) + "; icArgInt; icCall 1 40; icFBResultToInt; icIEq; icEnd";
        TWorld world = MakeWorld(1);
        RunOnMachine(GenerateCode32(ICodeOf(source.c_str()), stBoolean, false), stBoolean, false, world);
        EXPECT_EQ(world[vResult].Int, other == 1);
    }
}

// The store of a set's element reaches the result and, in its own field, whether the timer is wanted.
TEST_F(Machine, StartsATimerThroughItsResult) {
    struct TTimer : TFBType<TTimer, TFB> {
        TBool Active, XT;  // the wrong way round, so that the second byte is not simply the next one
        static TTypeDesc Describe() {
            return {kyControlTimer,
                    fbNoFlags,
                    {F<&TTimer::XT>(u"XT"_s, {}, dtComputed), F<&TTimer::Active>(u"Active"_s, {}, dtValueDirective)}};
        }
    } timer;
    timer.Construct(nullptr, {}, TTimer::StaticInfo());
    TFieldInfo info;
    info.Number = 1;
    TBool on = true;
    const TTarget params[] = {{},
                              {.FB = &timer, .Info = &info, .Value = timer.FieldAddr(1), .Storage = fdtBool},
                              {.Value = &on, .Storage = fdtBool}};
    const TMachineCode made = GenerateCode32(ICodeOf("icLoadBool 2; icStoreSetBit 1; icDropBool; icEnd"), stFB, false);
    const auto code = TLinkedCode::Link(made.Code, made.Links, false);
    const auto state = [&] { return std::pair(bool(timer.XT), bool(timer.Active)); };
    RunProgram(*code, params);
    EXPECT_EQ(state(), std::pair(false, true));
    timer.XT = true;  // its time has come
    RunProgram(*code, params);
    EXPECT_EQ(state(), std::pair(true, true));
    on = false;
    RunProgram(*code, params);
    EXPECT_EQ(state(), std::pair(false, false));
}

TEST_F(Machine, EndsAFaultyProgram) {
    const char16_t *const index = u"Индекс за пределами", *const outside = u"Обращение за пределы";
    const struct {
        const char* Source;
        const char16_t* Fault;
    } cases[] = {
        {"icLoadLongConst 0; icLoadIntElem 21", index},
        {"icLoadLongConst 5; icLoadIntElem 21", index},
        {"icLoadLongConst 131073; icLoadIntElem 21", index},       // the first element of the next vector, almost
        {"icLoadLongConst -2147483647; icLoadIntElem 21", index},  // doubled it would be 2
        {"icLoadLongConst 7; icLoadLongConst 5; icStoreIntElem 21", index},
        {"icLoadLongConst 0; icLoadStrChar 15", index},
        {"icLoadLongConst 100; icLoadStrChar 15", index},
        {"icLoadLongConst 65; icLoadLongConst 100; icStoreStrChar 15", index},
        {"icLoadLongConst 0; icLoadLongBit 10", outside},
        {"icLoadLongConst 33; icLoadLongBit 10", outside},
        {"icTrue; icLoadLongConst 33; icStoreLongBit 10", outside},
        {"icLoadLongConst 1; icLoadLongConst 0; icIDiv", u"Деление на ноль"},
        {"icLoadLongConst -2147483648; icLoadLongConst -1; icIMod", u"Переполнение"},
        // A loop whose end runs away; a program that calls itself.
        {"icLoadLongConst 1; icStoreInt 17; icLoopBegin; icLoadInt 17; icILe; icJumpIfFalse 0; icLoopStep 17;"
         "icJumpBack 11; icDrop 1 0; icLabel; icLoopEnd; icFalse",
         u"выполняется слишком долго"},
        {"icCallBegin; icCall 0 41; icFalse", u"Слишком глубокая вложенность"},
        {"icLoadStrConst ab; icStoreStr 15; icCallBegin; icLoadLongConst 2; icArgElemAddr 4 15; icCall 1 42; icFalse",
         index},
    };
    for (const auto& c : cases)
        for (bool relative : {false, true}) {
            TWorld world = MakeWorld(1);
            const QByteArray code = ICodeOf((std::string(c.Source) + "; icDropBool; icEnd").c_str());
            const QString fault = Outcome(GenerateCode32(code, stFB, relative), stFB, relative, world);
            EXPECT_TRUE(fault.contains(QStringView(c.Fault))) << c.Source << ": " << qPrintable(fault);
        }
}

// Blocks as a damaged or hostile project may hold them: whatever they do stays inside, or the sanitizers end this test.
TEST_F(Machine, SurvivesAnyCodeAndLinks) {
    std::mt19937 random(1);
    int refused = 0, ended = 0, finished = 0;
    for (quint32 n = 1; n <= 4000; ++n) {
        const TSTType kind = n % 2 ? stFB : stBoolean;
        TMachineCode made = GenerateCode32(TRandomProgram(n % 200, {}).Make(kind), kind, n % 3 == 0);
        for (int changes = 1 + int(random() % 6); changes > 0; --changes) {
            QByteArray& block = random() % 4 ? made.Code : made.Links;
            block[qsizetype(random() % quint32(block.size()))] = char(random() % 3 ? random() : random() & 0x87);
        }
        TWorld world = MakeWorld(n);
        try {
            TLinkedCode::Link(made.Code, made.Links, n % 3 == 0);
        } catch (const EError&) {
            ++refused;
            continue;
        }
        Outcome(made, kind, n % 3 == 0, world).isEmpty() ? ++finished : ++ended;
    }
    EXPECT_TRUE(refused > 100 && ended > 100 && finished > 100) << refused << ' ' << ended << ' ' << finished;
}

}  // namespace
