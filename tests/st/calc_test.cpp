#include "st/calc.h"

#include <gtest/gtest.h>

#include "base/log.h"
#include "engine/image.h"
#include "st/procedures.h"
#include "st/st_support.h"

namespace {

TMachineCode Made(const char* source, TSTType kind) {
    return GenerateCode32(ICodeOf(source), kind, false);
}

struct TFixture {
    TCalc Calc;
    TBool Result, A = true, B = true;

    TFixture() {
        Calc.Store(u"A AND B"_s, stBoolean, Made("icLoadBool 1; icLoadBool 2; icAnd; icEnd", stBoolean), {});
        Calc.SetParamCount(2);
        Bind();
    }
    void Bind() {
        TBool* places[] = {&Result, &A, &B};
        for (int i = 0; i < 3; ++i) Calc.Params[size_t(i)] = {.Value = places[i], .Storage = fdtBool};
    }
};

TEST(Calc, RunsOnceItsOwnerHasLinkedItAndNewCodeFromTheNextRunOn) {
    TFixture f;
    f.Calc.Exec();
    EXPECT_FALSE(f.Result);
    f.Calc.Link();
    f.Calc.Exec();
    EXPECT_TRUE(f.Result);

    f.Calc.Store(u"NOT A"_s, stBoolean, Made("icLoadBool 1; icNot; icEnd", stBoolean), {});
    f.Calc.Exec();
    EXPECT_FALSE(f.Result);

    f.Result = true;
    f.Calc.Flags |= cfNoExec;
    f.Calc.Exec();
    EXPECT_TRUE(f.Result);
}

TEST(Calc, AFaultSwitchesItOffUntilItIsCompiledAgain) {
    TFixture f;
    const TMachineCode broken = Made("icLoadLongConst 1; icLoadLongConst 0; icIDiv; icDrop 1 0; icEnd", stFB);
    f.Calc.Store(u"1 DIV 0"_s, stFB, broken, {});
    f.Calc.Link();
    EXPECT_THROW(f.Calc.Exec(), EStFault);
    EXPECT_EQ(f.Calc.State, 0);
    EXPECT_NO_THROW(f.Calc.Exec());

    QString shown;
    const TMessageScope messages([&](const QString& text) { shown = text; });
    f.Calc.Store(u"A AND B"_s, stBoolean, Made("icLoadBool 1; icLoadBool 9; icAnd; icEnd", stBoolean), {});
    f.Calc.Link();
    EXPECT_EQ(shown, u"Params[9]=Nil Expr=A AND B"_s);
    EXPECT_EQ(f.Calc.State, 0);
}

TEST(Calc, AProcedureMayChangeTheRunningCalculator) {
    static TFixture* f;
    TStTableScope table;
    RegisterSt({{.Slot = StSlotCount - 1, .Name = u"Rebuild"_s, .Module = u"Test"_s, .Run = [](TStCall&) {
                     f->Calc.SetParamCount(200);
                     f->Calc.ClearCode();
                     f->Calc.Link();
                 }}});
    TFixture own;
    f = &own;
    own.Calc.Store(u"Rebuild; R := A"_s, stFB,
                   Made("icCallBegin; icCall 0 127; icLoadBool 1; icStoreBool 0; icDropBool; icEnd", stFB), {});
    own.Calc.Link();
    own.Calc.Exec();
    EXPECT_TRUE(own.Result);
    own.Result = false;
    own.Calc.Exec();
    EXPECT_FALSE(own.Result);
}

TEST(Calc, BothStoredFormsComeBack) {
    TFixture f;
    f.Calc.Code16 = "sixteen", f.Calc.Links16 = "links";
    f.Calc.ParamKinds[2] = true;
    f.Calc.AreaMode = 2;
    f.Calc.Flags = cfOnline;
    TByteWriter full, compact, none;
    f.Calc.Save(full, sfNames);
    f.Calc.Save(compact, 0);
    f.Calc.Save(none, sfNames | sfDesignData);
    EXPECT_EQ(full.Data().toHex(),
              "fc02"
              "0700" +
                  QByteArray("A AND B").toHex() + "04" + QByteArray(62, '0') +
                  "02010000"
                  "1100a00000000022050000000"
                  "0a200000000c3"
                  "0e001100010001000200070000000c00"
                  "07007369787465656e05006c696e6b73");
    EXPECT_EQ(compact.Data().toHex(), "020107007369787465656e05006c696e6b73");
    EXPECT_EQ(none.Pos(), 0);

    // Stored code runs without being compiled again; saving a linked calculator stores it unlinked.
    TByteReader in(full.Data());
    f.Calc.Clear();
    f.Calc.Load(in, sfNames);
    EXPECT_TRUE(in.AtEnd());
    f.Calc.SetParamCount(2);
    f.Bind();
    f.Calc.Link();
    f.Calc.Exec();
    EXPECT_TRUE(f.Result);
    f.Calc.ParamKinds[2] = true;
    TByteWriter again;
    f.Calc.Save(again, sfNames);
    EXPECT_EQ(again.Data(), full.Data());

    TByteReader small(compact.Data());
    f.Calc.Load(small, 0);
    EXPECT_EQ(f.Calc.State, 0);
    EXPECT_EQ(f.Calc.Code16, "sixteen");
}

TEST(Calc, OlderRecordsLackWhatCameLater) {
    const QByteArray kinds = "04" + QByteArray(62, '0');
    const struct {
        QByteArray Head;
        int State, Flags, Area;
    } cases[] = {{"02010061", 2, 0, 0}, {"fd02010061" + kinds + "01", 2, 1, 0}, {"fe0201006101", 2, 1, 0}};
    for (const auto& c : cases) {
        TCalc calc;
        const QByteArray record = HexBytes(c.Head) + HexBytes("0200 ffff 0000 0000 0000 0000");
        TByteReader in(record);
        calc.Load(in, sfNames);
        EXPECT_TRUE(in.AtEnd() && calc.State == c.State && calc.Flags == c.Flags && calc.AreaMode == c.Area)
            << c.Head.constData();
        EXPECT_EQ(calc.Text, u"a"_s);
    }
}

}  // namespace
