// 16-bit real-mode code for the lower-level controllers. The top of the integer stack is in AX, the current string's
// address in ES:DI. A parameter's far address is loaded into ES:DI just before its use. Floats are on the x87 stack or,
// on controllers without one, 6-byte numbers on the machine stack that routines of the controller compute (slots 0 to
// 5).
#include <algorithm>

#include "base/text.h"
#include "st/procedures.h"
#include "st/template_generator.h"

namespace {

class TGenerator16 : public TTemplateGenerator {
public:
    TGenerator16(bool relative, bool real48)
        : TTemplateGenerator(relative, 2, "Слишком длинный переход для MS-DOS"), real48(real48) {
        if (real48) floatsInRegisters = false;
        Use(Common());
        Use(real48 ? Real48() : X87());
        std::ranges::fill(paramSlots, -1);
    }
    QStringList Imports;

private:
    // Further words: "elem2" the place of an element in ES:DI, its index shifted by 2, "char" that of a character;
    // "set94" the condition as a Boolean; "strspill" saves the current string when there is one; "copy" copies a string
    // from DS:SI to ES:DI; "X12" a far address. Operators read the parameter at ES:DI.
    static const TTable& Common() {
        static const TTable table = {
            {icLoadBool, "spill p 268A05 +I"},
            {icAnd, "59 23C1 -I", "p 262205"},
            {icOr, "59 0BC1 -I", "p 260A05"},
            {icNot, "3401"},
            {icXor, "59 33C1 -I", "p 263305"},
            {icIAnd, "59 23C1 -I", "p 262305", "25 K"},
            {icIOr, "59 0BC1 -I", "p 260B05", "0D K"},
            {icINot, "F7D0"},
            {icIXor, "59 33C1 -I", "p 263305", "35 K"},
            {icJumpIfFalse, "-I 84C0 back 7503 E9 jump"},
            {icMergeInt, "-I"},
            {icMergeFloat, "-F"},
            {icArgParamAddr, "p 0657 +A"},
            {icArgInt, "50 -I +A"},
            {icArgBool, "50 -I +A"},
            {icArgStr, "0657 -S +A"},
            {icOpenSlot, "spill +I"},
            {icStoreBool, "p 268805"},
            {icDropBool, "-I back"},
            {icLoadBoolInto, "p 268A05 +I?"},
            {icFalse, "spill 33C0 +I"},
            {icTrue, "spill 33C0 40 +I"},
            {icLoadLongBit, "48 8BC8 B80100 D3E0 p 268505 set95"},
            {icLoadLongBitInto, "48 8BC8 B80100 D3E0 p 268505 set95 fill"},
            {icStoreLongBit, "48 8BC8 B80100 D3E0 8BC8 58 p 84C0 7406 26090D E90500 F7D1 26210D -I"},
            {icLoadBoolElem, "elem0 268A05 +I"},
            {icLoadBoolElemInto, "elem0 268A05 +I fill"},
            {icStoreBoolElem, "elem0 58 268805"},
            {icStoreSetBit, "p 268B0D 22CD 22C8 8AE8 8AC1 26890D"},
            {icLoadStr, "strspill p +S"},
            {icStoreStr, "spill 1E 8BF7 06 p 1F copy 1F -S back"},
            {icStoreStrKeep, "0657 spill 1E 8BF7 06 p 1F copy 1F back 5F07"},
            {icFreeTempStrs, ""},
            {icLoadLong, "spill p 268B05 +I"},
            {icLoadWord, "spill p 268B05 +I"},
            {icLoadInt, "spill p 268B05 +I"},
            {icLoadByte, "spill 33C0 p 268A05 +I"},
            {icLoadLongConst, "spill B8 K +I"},
            {icStoreLong, "p 268905 99 26895502"},
            {icStoreInt, "p 268905"},
            {icStoreWord, "p 268905"},
            {icStoreByte, "p 268805"},
            {icLoadIntElem, "elem1 268B05 +I"},
            {icStoreIntElem, "elem1 58 268905"},
            {icLoadStrChar, "char 33C0 268A05 +I"},
            {icStoreStrChar, "char 58 268805"},
            {icIAdd, "59 03C1 -I", "p 260305", "05 K"},
            {icISub, "59 2BC8 8BC1 -I", "p 262B05", "2D K"},
            {icIMul, "59 F7E9 -I", "p 26F72D", "B9 K F7E9"},
            {icIDiv, "8BC8 58 99 F7F9 -I", "p 99 26F73D", "B9 K 99 F7F9"},
            {icIMod, "8BC8 58 99 F7F9 8BC2 -I", "p 99 26F73D 8BC2", "B9 K 99 F7F9 8BC2"},
            {icIEq, "59 3BC8 -I set94", "p 263B05 set94", "3D K set94"},
            {icINe, "59 3BC8 -I set95", "p 263B05 set95", "3D K set95"},
            {icIGt, "59 3BC8 -I set9F", "p 263B05 set9F", "3D K set9F"},
            {icIGe, "59 3BC8 -I set9D", "p 263B05 set9D", "3D K set9D"},
            {icILt, "59 3BC8 -I set9C", "p 263B05 set9C", "3D K set9C"},
            {icILe, "59 3BC8 -I set9E", "p 263B05 set9E", "3D K set9E"},
            {icLoopStep, "continue p 26FF05 268B05 +I"},
            {icHide, "-I 50 +H"},
            {icDropHidden, "58 -H"},
        };
        return table;
    }

    static const TTable& X87() {
        static const TTable table = {
            {icLoadFloat, "p 26D905 +F"},
            {icLoadFloatConst, "const D906 L +F"},
            {icStoreFloat, "p 26D915"},
            {icStoreFloatPop, "p 26D91D -F"},
            {icDropFloat, "DDC0 -F"},
            {icLoadFloatElem, "elem2 26D905 +F back"},
            {icStoreFloatElem, "elem2 26D915 back"},
            {icStoreFloatElemPop, "elem2 26D91D -F back"},
            {icFAdd, "DEC1 -F", "p 26D805", "const D806 L"},
            {icFSub, "DEE9 -F", "p 26D825", "const D826 L"},
            {icFMul, "DEC9 -F", "p 26D80D", "const D80E L"},
            {icFDiv, "DEF9 -F", "p 26D835", "const D836 L"},
            {icFEq, "DED9 -F status set94", "p 26D81D status set94", "const D81E L status set94"},
            {icFNe, "DED9 -F status set95", "p 26D81D status set95", "const D81E L status set95"},
            {icFGt, "DED9 -F status set92", "p 26D81D status set97", "const D81E L status set97"},
            {icFGe, "DED9 -F status set96", "p 26D81D status set93", "const D81E L status set93"},
            {icFLt, "DED9 -F status set97", "p 26D81D status set92", "const D81E L status set92"},
            {icFLe, "DED9 -F status set93", "p 26D81D status set96", "const D81E L status set96"},
            {icArgFloat, "5151 8BFC 36D91D 9B -F +A"},
            {icLoadLongAsFloat, "p 26DB05 +F"},
            {icLoadWordAsFloat, "p 33F6 56 26FF35 8BF4 36DB04 5E5E +F"},
            {icLoadIntAsFloat, "p 26DF05 +F"},
            {icLoadByteAsFloat, "p 33C9 51 268A0D 51 8BF4 36DB04 5E5E +F"},
            {icIntToFloat, "50 8BF4 36DF04 5E -I +F back"},
            {icFloatCmpBegin, "spill"},
        };
        return table;
    }

    static const TTable& Real48() {
        static const TTable table = {
            {icLoadFloat, "p push"},
            {icLoadFloatConst, "const BF L FF7504 FF7502 FF35 +F"},
            {icStoreFloat, "p 8BF4 368B0C 26890D 368B4C02 26894D02 368B4C04 26894D04"},
            {icStoreFloatPop, "p pop"},
            {icDropFloat, "5E5E5E -F"},
            {icFAdd, "9A X1 -F"},
            {icFSub, "9A X2 -F"},
            {icFMul, "9A X3 -F"},
            {icFDiv, "9A X4 -F"},
            {icFEq, "9A X5 09C0 -F -F resume set94"},
            {icFNe, "9A X5 09C0 -F -F resume set95"},
            {icFGt, "9A X5 09C0 -F -F resume set9F"},
            {icFGe, "9A X5 09C0 -F -F resume set9D"},
            {icFLt, "9A X5 09C0 -F -F resume set9C"},
            {icFLe, "9A X5 09C0 -F -F resume set9E"},
            {icLoadLongAsFloat, "p 268B05 50 268B4D02 51 50 9A X0 +F"},
            {icLoadWordAsFloat, "p 268B05 50 33F6 56 50 9A X0 +F"},
            {icLoadIntAsFloat, "p 268B05 50 99 52 50 9A X0 +F"},
            {icLoadByteAsFloat, "p 33C0 268A05 50 33F6 56 50 9A X0 +F"},
            {icIntToFloat, "50 99 52 50 9A X0 -I +F"},
            {icFloatCmpBegin, "spill aside"},
        };
        return table;
    }

    bool CanFuse(TICOp load, TICOp next) const override {
        if (load == icLoadWord || load == icLoadInt) load = icLoadLong;
        return TTemplateGenerator::CanFuse(load, next) &&
               !(real48 && (load == icLoadFloat || load == icLoadFloatConst));
    }
    bool Word(std::string_view word, const TICInstr& operand) override;
    void Prologue() override;
    void Epilogue(TSTType kind) override;
    void Data() override;
    bool Special(TICOp op) override;
    void Call(const TICInstr& call) override;

    void Param(int p);
    void Elem(int shift, int vector, bool string);
    void Import(int slot);

    bool real48;
    int paramSlots[256];     // where the absolute form keeps the far address of a parameter
    std::vector<int> aside;  // integers below a comparison of 6-byte floats, which lie above them
};

void TGenerator16::Import(int slot) {
    const QString module = StSlotModule(slot);
    const auto at = std::ranges::lower_bound(
        Imports, module, [](const QString& a, const QString& b) { return a.compare(b, Qt::CaseInsensitive) < 0; });
    if (at == Imports.end() || !SameText(*at, module)) Imports.insert(at, module);
}

bool TGenerator16::Word(std::string_view word, const TICInstr& operand) {
    if (word == "p") {
        Param(operand.A);
    } else if (word == "elem0" || word == "elem1" || word == "elem2") {
        Elem(word[4] - '0', operand.A, false);
    } else if (word == "char") {
        Elem(0, operand.A, true);
    } else if (word.starts_with("set")) {
        const int cc = std::stoi(std::string(word.substr(3)), nullptr, 16);
        if (real48) {
            Emit("B000");  // processors without x87 have no setcc: jump over the increment
            Byte((cc - 0x20) ^ 1);
            Emit("0140");
        } else {
            Byte(0x0F);
            Byte(cc);
            Byte(0xC0);
        }
    } else if (word == "status") {
        Emit("-F +I DFE09E");
    } else if (word == "push") {
        Emit("26FF7504 26FF7502 26FF35 +F");
    } else if (word == "pop") {
        Emit("268F05 268F4502 268F4504 -F");
    } else if (word == "aside") {
        aside.push_back(std::exchange(ints, 0));
    } else if (word == "resume") {
        Assert(!aside.empty() && ints == 0);
        ints = aside.back() + 1;
        aside.pop_back();
    } else if (word == "strspill") {
        if (strings > 0) Emit("0657");
    } else if (word == "copy") {
        Emit("9C FC AC AA 8AC8 32ED D1E9 F3A5 7301 A4 9D");
    } else if (word[0] == 'X') {
        const int s = word[1] - '0';
        Link(256 + s, 4);
        Import(s);
        segmentKnown = false;  // the routine may use BX
    } else {
        return false;
    }
    return true;
}

void TGenerator16::Param(int p) {
    if (!relative) {
        if (paramSlots[p] < 0) {
            paramSlots[p] = NewSlot(0);
            LinkAt(p, slot * (real48 ? 6 : 4));
        }
        slot = paramSlots[p];
        Emit("C43E L");
        return;
    }
    if (segmentKnown) {
        Emit("8EC3");
    } else {
        slot = 1;
        Emit("C42E L 8CC3");
        segmentKnown = true;
    }
    if (real48) {
        Emit("26C43E");  // the table of such a controller always lies at offset 4 of its segment
        Number(p * 4 + 4, 2);
    } else {
        Emit("8BFD 26C4BD");
        Number(p * 4, 2);
    }
}

void TGenerator16::Elem(int shift, int vector, bool string) {
    Emit("-I");
    vector == PushedVector ? Emit("-A 5F0758") : Param(vector);
    if (!string) {
        Emit("81C7");
        Link(256 + slElements, 2);
        Import(slElements);
        Emit("26C43D 48");
    }
    for (; shift > 0; --shift) Emit("D1E0");
    Emit("03F8");
}

bool TGenerator16::Special(TICOp op) {
    const auto refuse = [](const QString& why) { throw EError(why); };
    // Nobody has settled how far apart such a controller keeps the elements: 4 bytes or 6.
    const auto refuseElement = [&] {
        refuse(u"НЕЛЬЗЯ использовать элементы вещественного вектора на НУ без сопроцессора."_s);
    };
    if (op >= icFAdd && op <= icFDiv) Import(1 + op - icFAdd);
    if (op >= icFEq && op <= icFLe) Import(5);
    switch (op) {
        case icLoadStrConst:
            Emit("strspill E8");
            Number(int(at.Str.size()) + 2, 2);
            Byte(int(at.Str.size()));
            out.append(at.Str);
            Emit("00 5F1E07 +S");
            return true;
        case icLoadFloatElem:
        case icStoreFloatElem:
        case icStoreFloatElemPop:
            if (real48) refuseElement();
            return false;
        case icArgElemAddr:
            if (real48 && at.A == ekLong) refuseElement();
            at.A == ekChar ? Elem(0, at.B, true) : Elem(at.A == ekVector ? 2 : at.A, at.B, false);
            Emit(at.A == ekVector ? "26C43D 0657 +A" : "0657 +A");
            return true;
        case icArgFloat:
            if (real48) refuse(u"TQXComp16.STPrepareFlt для Real48 не реализовано"_s);
            return false;
        case icArgFloatReg: refuse(u"TQXComp16.STPrepareFltSpec для НУ не реализовано"_s); break;
        case icFBResultToInt: refuse(u"TQXComp16.PtrToInt для НУ не реализовано"_s); break;
        case icConcat: refuse(u"TQXComp16.ConCat не реализовано"_s); break;
        case icLoadStrElem:
        case icStoreStrElem:
        case icStoreStrElemKeep: refuse(u"НЕЛЬЗЯ использовать на НУ строковый вектор."_s); break;
        default: break;
    }
    return false;
}

void TGenerator16::Call(const TICInstr& call) {
    const TStRow& row = *FindStSlot(call.B);
    if (row.Result == rkFB) throw EError(u"Функции, выдающие ФБ, для НУ не реализованы"_s);
    if (row.Result == rkStr) throw EError(u"Вызов функции с результатом строка не реализован"_s);
    slot = 0;
    Emit("2E8E1E L 9A");
    Link(256 + call.B, 4);
    Import(call.B);
    Emit("8CC9 8ED9");
    segmentKnown = false;
    args -= call.A;
    ints = calls.back();
    calls.pop_back();
    if (row.Result == rkFloat) {
        Emit(real48 ? "525350 +F" : "+F");
        Assert(!real48 || ints == 0);
    }
    Emit(row.Result == rkNone || row.Result == rkFloat ? "back" : "+I");
}

void TGenerator16::Prologue() {
    NewSlot(0);  // 0: the caller's DS
    Emit("55 1E 2E8C1E L");
    if (relative) Emit("8BE8");
    Emit("8CC8 8ED8");
    if (relative) {
        NewSlot(0);  // 1: the table of parameters
        Emit("8BDA BF L 892D 895D02");
        segmentKnown = true;
    }
}

void TGenerator16::Epilogue(TSTType kind) {
    const TICInstr result{.A = 0};
    if (kind == stFloat) Emit(real48 ? "p pop" : "p 26D91D 9B -F", result);
    if (kind == stBoolean) Emit("p 268805 -I", result);
    if (kind == stRelayList) Emit("-I");
    Emit("1F5DCB");
}

void TGenerator16::Data() {
    TByteWriter data;
    for (const TSlot& s : dataSlots) {
        if (real48 && s.IsFloat) {
            data.Real48(std::bit_cast<float>(s.Value));
        } else {
            data.U32(s.Value);
            if (real48) data.U16(0);
        }
    }
    out.append(data.Data());
}

}  // namespace

TMachineCode GenerateCode16(QByteArrayView code, TSTType kind, bool relative, bool real48) {
    TGenerator16 generator(relative, real48);
    TMachineCode result = generator.Generate(code, kind);
    result.Imports = generator.Imports;
    return result;
}
