#include "st/generator.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "st/procedures.h"
#include "st/st_support.h"

namespace {

void Nothing(TStCall&) {}

struct TBlock {
    const char* Name;
    const char* Source;
    TSTType Kind;
    bool Relative;
    const char* Code;  // links are left as zeros
    std::vector<int> Links;
};

// Written down from the definition of the code, not from the generator.
const TBlock Blocks32[] = {
    {"and",
     "icLoadBool 1; icLoadBool 2; icAnd; icEnd",
     stBoolean,
     false,
     "A000000000 220500000000 A200000000 C3",
     {17, 1, 1, 2, 7, 0, 12}},
    {"and, relative",
     "icLoadBool 1; icLoadBool 2; icAnd; icEnd",
     stBoolean,
     true,
     "57568BF8 8BB7040000008A06 8BB7080000002206 8BB7000000008806 5E5FC3",
     {31}},
    {"comparison with a constant",
     "icLoadFloat 1; icLoadFloatConst 1.5; icFGt; icEnd",
     stBoolean,
     false,
     "D90500000000 D81D00000000 DFE09E 0F97C0 A200000000 C3 0000C03F",
     {24, 1, 2, -1, 8, 0, 19}},
    {"text",
     "icLoadStrConst ab; icStoreStr 1; icFreeTempStrs; icEnd",
     stFB,
     false,
     "A100000000 8BD0B800000000E800000000 C3 00000000 026162",
     {18, -1, 1, 1, 8, 323, 13, -256, 22}},
    {"temporary text",
     "icLoadStr 1; icLoadStr 2; icConcat; icStoreStr 3; icFreeTempStrs; icEnd",
     stFB,
     true,
     "57568BF8 8BB7040000008B06 508BB7080000008B06 8BC85AB800000000C70000000000E800000000A100000000"
     "8BD08B870C000000E800000000 B800000000E800000000 5E5FC3 00000000",
     {71, -1, 25, 324, 36, -1, 41, 323, 54, -1, 59, 325, 64}},
    {"element of an inner vector",
     "icLoadInt 2; icLoadInt 3; icArgElemAddr 3 1; icLoadFloatElem 255; icStoreFloatPop 4; icEnd",
     stFB,
     false,
     "0FBF0500000000 500FBF0500000000 B90000000081C1000000008B0948C1E00203C8FF31"
     "595881C1000000008B0948C1E00203C8D901 D91D00000000 C3",
     {61, 2, 3, 3, 11, 1, 16, 277, 22, 277, 40, 4, 56}},
    {"bit of a Long",
     "icLoadBool 1; icLoadLongConst 5; icStoreLongBit 2; icDropBool; icEnd",
     stFB,
     false,
     "A000000000 50B805000000 488BC85884C0740C0FAB0D00000000E9070000000FB30D00000000 C3",
     {39, 1, 1, 2, 22, 2, 34}},
    {"loop",
     "icLoadLongConst 1; icStoreInt 1; icLoopBegin; icLoadInt 2; icILe; icJumpIfFalse 0; icLoopStep 1;"
     "icJumpBack 11; icDrop 1 0; icLabel; icLoopEnd; icEnd",
     stFB,
     false,
     "B801000000 66A300000000 500FBF0500000000593BC80F9EC0 84C00F8413000000 66FF05000000000FBF0500000000"
     "E9D7FFFFFF C3",
     {53, 1, 7, 2, 15, 1, 36, 1, 43}},
    {"four arguments",
     "icCallBegin; icArgParamAddr 1; icArgParamAddr 2; icArgParamAddr 3; icArgParamAddr 4; icCall 4 90;"
     "icEnd",
     stFB,
     false,
     "6800000000 6800000000 6800000000 6800000000 8B4C2404 8B542408 8B44240C E800000000 595959 C3",
     {41, 1, 1, 2, 6, 3, 11, 4, 16, 346, 33}},
    {"text function",
     "icCallBegin; icLoadFloat 1; icArgFloat; icLoadStr 2; icArgStr; icCall 2 79; icStoreStr 3;"
     "icFreeTempStrs; icEnd",
     stFB,
     false,
     "D90500000000 51D91C24 A100000000 50 58 BA00000000C70200000000 E800000000 A100000000"
     "8BD0B800000000E800000000 B800000000E800000000 C3 00000000",
     {61, 1, 2, 2, 11, -1, 18, 335, 29, -1, 34, 3, 41, 323, 46, -1, 51, 325, 56}},
};

const TBlock Blocks16[] = {
    {"and",
     "icLoadBool 1; icLoadBool 2; icAnd; icEnd",
     stBoolean,
     false,
     "551E2E8C1E0000 8CC88ED8 C43E0000268A05 C43E0000262205 C43E0000268805 1F5DCB 00000000000000000000000000000000",
     {35, -1, 5, 1, 4, -2, 13, 2, 8, -3, 20, 0, 12, -4, 27}},
    {"text",
     "icLoadStrConst abc; icStoreStr 1; icEnd",
     stFB,
     true,
     "551E2E8C1E0000 8BE88CC88ED8 8BDABF0000892D895D02 E8050003616263005F1E07"
     "1E8BF706 8EC38BFD26C4BD0400 1F 9CFCACAA8AC832EDD1E9F3A57301A49D 1F 1F5DCB 0000000000000000",
     {68, -1, 5, -2, 16}},
};
const TBlock BlocksReal48[] = {
    {"sum",
     "icLoadFloat 1; icLoadFloatConst 2; icFAdd; icEnd",
     stFloat,
     true,
     "551E2E8C1E0000 8BE88CC88ED8 8BDABF0000892D895D02 8EC326C43E0800 26FF750426FF750226FF35"
     "BF0000FF7504FF7502FF35 9A00000000 C42E00008CC326C43E0400 268F05268F4502268F4504 1F5DCB"
     "000000000000 000000000000 820000000000",
     {82, -1, 5, -2, 16, -3, 42, 257, 53, -2, 59}},
};

void Check(const TBlock& block, const TMachineCode& code) {
    EXPECT_EQ(code.Code.toHex(' ').toUpper(), HexBytes(block.Code).toHex(' ').toUpper()) << block.Name;
    EXPECT_EQ(LinkWords(code.Links), block.Links) << block.Name;
}

std::vector<TStRow> TestProcedures() {
    const TStParam fb{.Kind = rkFB, .Name = u"FB"_s}, text{.Kind = rkStr, .Mode = pmValue};
    return {{.Slot = 90, .Name = u"Four"_s, .Module = u"QXSTTest"_s, .Params = {fb, fb, fb, fb}, .Run = Nothing},
            {.Slot = 79,
             .Name = u"Format"_s,
             .Module = u"QXSTTest/"_s,
             .Result = rkStr,
             .Params = {{.Kind = rkFloat, .Mode = pmValue}, text},
             .Run = Nothing}};
}

TEST(StGenerators, WriteTheSameBytesForEver) {
    TStTableScope table;
    RegisterSt(TestProcedures());
    for (const TBlock& b : Blocks32) Check(b, GenerateCode32(ICodeOf(b.Source), b.Kind, b.Relative));
    for (const TBlock& b : Blocks16) Check(b, GenerateCode16(ICodeOf(b.Source), b.Kind, b.Relative, false));
    for (const TBlock& b : BlocksReal48) Check(b, GenerateCode16(ICodeOf(b.Source), b.Kind, b.Relative, true));
}

TEST(StGenerators, RefuseWhatATargetCannotDo) {
    TStTableScope table;
    RegisterSt(TestProcedures());
    RegisterSt({{.Slot = 78, .Name = u"Find"_s, .Module = u"QXSTTest/"_s, .Result = rkFB, .Run = Nothing}});
    const struct {
        const char* Source;
        bool Real48;
        const char16_t* Message;
    } cases[] = {
        {"icLoadStr 1; icLoadStr 2; icConcat", false, u"TQXComp16.ConCat не реализовано"},
        {"icLoadLongConst 1; icLoadStrElem 1", false, u"строковый вектор"},
        {"icCallBegin; icCall 0 78", false, u"Функции, выдающие ФБ, для НУ не реализованы"},
        {"icCallBegin; icLoadFloat 1; icArgFloat", true, u"STPrepareFlt для Real48"},
        {"icLoadLongConst 2; icLoadFloatElem 1", true, u"вещественного вектора на НУ без сопроцессора"},
        {"icCallBegin; icLoadLongConst 2; icArgElemAddr 2 1", true, u"вещественного вектора на НУ без сопроцессора"},
        {"icCallBegin; icLoadFloat 1; icArgFloat; icLoadStr 2; icArgStr; icCall 2 79", false, u"с результатом строка"},
    };
    const auto refusal = [](auto&& generate) {
        try {
            generate();
        } catch (const EError& e) {
            return e.Message;
        }
        return QString();
    };
    for (const auto& c : cases) {
        const QByteArray code = ICodeOf(c.Source) + char(icEnd);
        EXPECT_TRUE(refusal([&] { GenerateCode16(code, stFB, false, c.Real48); }).contains(QStringView(c.Message)))
            << c.Source;
    }
    // Each constant has a slot, and links have numbers for 255 of them.
    TICode code;
    for (int n = 0; n < 256; ++n) {
        if (n == 255) {
            EXPECT_EQ(refusal([&] { GenerateCode32(code.Bytes() + char(icEnd), stFB, false); }), QString());
        }
        code.FloatConst(float(n));
        code.Op(icStoreFloatPop, 1);
    }
    code.Op(icEnd);
    EXPECT_TRUE(refusal([&] { GenerateCode32(code.Bytes(), stFB, false); }).contains(u"Слишком много констант"));
}

TEST(StGenerators, NameTheModulesThatAControllerNeeds) {
    TStTableScope table;
    RegisterSt(TestProcedures());
    const QByteArray code = ICodeOf(
        "icLoadLongConst 1; icLoadFloatElem 2; icLoadFloat 3; icFAdd; icStoreFloatPop 3; icCallBegin;"
        "icArgParamAddr 1; icArgParamAddr 1; icArgParamAddr 1; icArgParamAddr 1; icCall 4 90; icEnd");
    EXPECT_EQ(GenerateCode16(code, stFB, false, false).Imports,
              QStringList({u"//QX71FlOY"_s, u"QXFBPrVc"_s, u"QXSTTest"_s}));
    EXPECT_TRUE(GenerateCode16(ICodeOf("icFalse; icEnd"), stBoolean, false, false).Imports.isEmpty());
}

}  // namespace
