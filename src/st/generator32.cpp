// 32-bit code. The top of the integer stack is in EAX (a Boolean in AL), what lies deeper on the machine stack; floats
// are on the x87 stack. EDI holds the table of parameters in the relative form, ESI the address just taken from it.
#include <algorithm>

#include "base/format.h"
#include "base/text.h"
#include "st/procedures.h"
#include "st/template_generator.h"

namespace {

class TGenerator32 : public TTemplateGenerator {
public:
    explicit TGenerator32(bool relative) : TTemplateGenerator(relative, 4, "Слишком длинный переход для WIN32") {
        Use(Table());
    }

private:
    // Further words: "/3" the parameter as memory operand with 3 in the register field; "address" where the parameter
    // lies, in the relative form where the table says so; "elem2" the place of an element in ECX, its index shifted by
    // 2; "char" and "charw" that of a character to be read or written; "set94" the condition as a Boolean.
    static const TTable& Table() {
        static const TTable table = {
            {icLoadBool, "spill p 8A /0 +I"},
            {icLoadFloat, "p D9 /0 +F"},
            {icLoadFloatConst, "const D905 L +F"},
            {icStoreFloat, "p D9 /2"},
            {icStoreFloatPop, "p D9 /3 -F"},
            {icDropFloat, "DDC0 -F"},
            {icLoadFloatElem, "elem2 D901 +F back"},
            {icStoreFloatElem, "elem2 D911 back"},
            {icStoreFloatElemPop, "elem2 D919 -F back"},
            {icFAdd, "DEC1 -F", "p D8 /0", "const D805 L"},
            {icFSub, "DEE9 -F", "p D8 /4", "const D825 L"},
            {icFMul, "DEC9 -F", "p D8 /1", "const D80D L"},
            {icFDiv, "DEF9 -F", "p D8 /6", "const D835 L"},
            {icAnd, "59 21C8 -I", "p 22 /0"},
            {icOr, "59 09C8 -I", "p 0A /0"},
            {icNot, "83F001"},
            {icXor, "59 31C8 -I", "p 32 /0"},
            {icIAnd, "59 23C1 -I", "p 23 /0", "25 K"},
            {icIOr, "59 0BC1 -I", "p 0B /0", "0D K"},
            {icINot, "F7D0"},
            {icIXor, "59 33C1 -I", "p 33 /0", "35 K"},
            // The operands lie the other way round on the x87 stack than one fused with memory.
            {icFEq, "spill DED9 -F -F +I DFE09E set94", "spill p D8 /3 -F +I DFE09E set94",
             "spill const D81D L -F +I DFE09E set94"},
            {icFNe, "spill DED9 -F -F +I DFE09E set95", "spill p D8 /3 -F +I DFE09E set95",
             "spill const D81D L -F +I DFE09E set95"},
            {icFGt, "spill DED9 -F -F +I DFE09E set92", "spill p D8 /3 -F +I DFE09E set97",
             "spill const D81D L -F +I DFE09E set97"},
            {icFGe, "spill DED9 -F -F +I DFE09E set96", "spill p D8 /3 -F +I DFE09E set93",
             "spill const D81D L -F +I DFE09E set93"},
            {icFLt, "spill DED9 -F -F +I DFE09E set97", "spill p D8 /3 -F +I DFE09E set92",
             "spill const D81D L -F +I DFE09E set92"},
            {icFLe, "spill DED9 -F -F +I DFE09E set93", "spill p D8 /3 -F +I DFE09E set96",
             "spill const D81D L -F +I DFE09E set96"},
            {icJumpIfFalse, "-I 84C0 back 0F84 jump"},
            {icMergeInt, "-I"},
            {icMergeFloat, "-F"},
            {icArgParamAddr, "68|FFB7 address +A"},
            {icArgInt, "50 -I +A"},
            {icArgFloat, "51 D91C24 -F +A"},
            {icArgFloatReg, "+A"},
            {icArgBool, "50 -I +A"},
            {icArgStr, "50 -I +A"},
            {icFBResultToInt, "-A +I"},
            {icLoadLongAsFloat, "p DB /0 +F"},
            {icLoadWordAsFloat, "p 0FB7 /1 51 DB0424 59 +F"},
            {icLoadIntAsFloat, "p DF /0 +F"},
            {icLoadByteAsFloat, "p 0FB6 /1 51 DB0424 59 +F"},
            {icOpenSlot, "spill +I"},
            {icStoreBool, "p 88 /0"},
            {icDropBool, "-I back"},
            {icLoadBoolInto, "p 8A /0 +I?"},
            {icFalse, "spill 33C0 +I"},
            {icTrue, "spill 33C0 40 +I"},
            {icLoadLongBit, "48 p 0FA3 /0 set92"},
            {icLoadLongBitInto, "48 p 0FA3 /0 set92 fill"},
            {icStoreLongBit, "p 48 8BC8 58 84C0 740C|7408 0FAB /1 E907000000|E903000000 0FB3 /1 -I"},
            {icLoadBoolElem, "elem0 8A01 +I"},
            {icLoadBoolElemInto, "elem0 8A01 +I fill"},
            {icStoreBoolElem, "elem0 58 8801"},
            {icStoreSetBit, "p 8B /1 22CD 22C8 8AE8 8AC1 6689 /1"},
            {icLoadStr, "spill p 8B /0 +I"},
            {icLoadStrElem, "elem2 8B01 +I"},
            {icStoreStr, "8BD0 B8|8B87 address E8 X67 -I back"},
            {icStoreStrElem, "elem2 5A 8BC1 E8 X67 -I back"},
            {icConcat, "-I 8BC8 5A temp B8 L C70000000000 E8 X68 A1 L"},
            {icStoreStrKeep, "50 8BD0 B8|8B87 address E8 X67 58"},
            {icStoreStrElemKeep, "elem2 8B1424 8BC1 E8 X67 58"},
            {icLoadLong, "spill p 8B /0 +I"},
            {icLoadWord, "spill p 0FB7 /0 +I"},
            {icLoadInt, "spill p 0FBF /0 +I"},
            {icLoadByte, "spill p 0FB6 /0 +I"},
            {icLoadLongConst, "spill B8 K +I"},
            {icStoreLong, "p 89 /0"},
            {icStoreInt, "p 6689 /0"},
            {icStoreWord, "p 6689 /0"},
            {icStoreByte, "p 88 /0"},
            {icLoadIntElem, "elem1 0FBF01 +I"},
            {icStoreIntElem, "elem1 58 668901"},
            {icLoadStrChar, "char 0FB601 +I"},
            {icStoreStrChar, "charw 58 8801"},
            {icIAdd, "59 03C1 -I", "p 03 /0", "05 K"},
            {icISub, "59 2BC8 8BC1 -I", "p 2B /0", "2D K"},
            {icIMul, "59 F7E9 -I", "p F7 /5", "B9 K F7E9"},
            {icIDiv, "8BC8 58 99 F7F9 -I", "99 p F7 /7", "99 B9 K F7F9"},
            {icIMod, "8BC8 58 99 F7F9 8BC2 -I", "99 p F7 /7 8BC2", "99 B9 K F7F9 8BC2"},
            {icIntToFloat, "50 DB0424 59 +F -I back"},
            {icFloatCmpBegin, ""},
            {icIEq, "59 3BC8 -I set94", "p 3B /0 set94", "3D K set94"},
            {icINe, "59 3BC8 -I set95", "p 3B /0 set95", "3D K set95"},
            {icIGt, "59 3BC8 -I set9F", "p 3B /0 set9F", "3D K set9F"},
            {icIGe, "59 3BC8 -I set9D", "p 3B /0 set9D", "3D K set9D"},
            {icILt, "59 3BC8 -I set9C", "p 3B /0 set9C", "3D K set9C"},
            {icILe, "59 3BC8 -I set9E", "p 3B /0 set9E", "3D K set9E"},
            {icLoopStep, "continue spill p 66FF /0 0FBF /0 +I"},
            {icHide, "-I 50 +H"},
            {icDropHidden, "58 -H"},
        };
        return table;
    }

    bool Word(std::string_view word, const TICInstr& operand) override;
    void Prologue() override {
        if (relative) Emit("5756 8BF8");
    }
    void Epilogue(TSTType kind) override;
    void Data() override;
    bool Special(TICOp op) override;
    void FreeTemps() override;
    void Call(const TICInstr& call) override;

    void StrConst(QByteArrayView text);
    void Elem(int shift, int vector);
    void Char(bool write, int string);

    std::vector<std::pair<QByteArray, int>> texts;  // each with its slot, in the order of first use
};

bool TGenerator32::Word(std::string_view word, const TICInstr& operand) {
    if (word[0] == '/') {
        const int reg = word[1] - '0';
        quint8& opcode = reinterpret_cast<quint8&>(out.back());
        if (relative) {
            Byte(reg << 3 | 6);
        } else {
            // Moves of the accumulator have an opcode of their own and need no operand byte.
            if (reg == 0 && opcode >= 0x88 && opcode <= 0x8B) {
                opcode = (opcode & 1) | (opcode & 2 ? 0xA0 : 0xA2);
            } else {
                Byte(reg << 3 | 5);
            }
            Link(operand.A, 4);
        }
    } else if (word == "p") {
        if (relative) Emit("8BB7 address", operand);
    } else if (word == "address") {
        relative ? Number(operand.A * 4, 4) : Link(operand.A, 4);
    } else if (word == "elem0" || word == "elem1" || word == "elem2") {
        Elem(word[4] - '0', operand.A);
    } else if (word == "char" || word == "charw") {
        Char(word == "charw", operand.A);
    } else if (word.starts_with("set")) {
        Byte(0x0F);
        Emit(std::string(word.substr(3)).c_str());
        Byte(0xC0);
    } else if (word[0] == 'X') {
        Link(256 + std::stoi(std::string(word.substr(1))), 4);
    } else {
        return false;
    }
    return true;
}

void TGenerator32::Elem(int shift, int vector) {
    const TICInstr operand{.A = quint8(vector)};
    Emit("-I");
    vector == PushedVector ? Emit("-A 59 58") : Emit("B9|8B8F address", operand);
    Emit("81C1 X21 8B09 48");
    if (shift == 1) Emit("D1E0");
    if (shift > 1) Emit("C1E0"), Byte(shift);
    Emit("03C8");
}

void TGenerator32::Char(bool write, int string) {
    const TICInstr operand{.A = quint8(string)};
    Emit("-I");
    if (write) {
        string == PushedVector ? Emit("-A 58") : Emit("50 B8|8B87 address", operand);
        Emit("E8 X70 5949");
    } else {
        string == PushedVector ? Emit("-A 59 58") : Emit("B9|8B8F address", operand);
        Emit("8B09 48");
    }
    Emit("03C8");
}

void TGenerator32::StrConst(QByteArrayView text) {
    if (text.isEmpty()) {
        Emit("spill B800000000 +I");
        return;
    }
    auto known = std::ranges::find(texts, text, &std::pair<QByteArray, int>::first);
    if (known == texts.end()) known = texts.insert(known, {text.toByteArray(), NewSlot(0)});
    slot = known->second;
    Emit("spill A1 L +I");
}

bool TGenerator32::Special(TICOp op) {
    switch (op) {
        case icLoadStrConst: StrConst(at.Str); return true;
        case icArgElemAddr:
            at.A == ekChar ? Char(true, at.B) : Elem(at.A == ekVector ? 2 : at.A, at.B);
            Emit(at.A == ekVector ? "FF31 +A" : "51 +A");
            return true;
        default: return false;
    }
}

void TGenerator32::FreeTemps() {
    if (tempsInUse.empty()) return;
    Emit("spill");  // the result of an expression program is still in the accumulator
    for (int temp : tempsInUse) {
        slot = temp;
        Emit("B8 L E8 X69");
    }
    Emit("back");
}

void TGenerator32::Call(const TICInstr& call) {
    const TStRow& row = *FindStSlot(call.B);
    const int n = call.A;
    // EAX, EDX and ECX take the first three arguments that are not floats by value.
    int places[3] = {1, 2, 3};
    for (int i = 1; i <= n; ++i)
        if (row.Params[size_t(i - 1)].IsFloatValue())
            for (int& place : places) place += place >= i;

    static const char* const Pop[3] = {"58", "5A", "59"};
    static const char* const Peek[3] = {"8B4424", "8B5424", "8B4C24"};
    int pushed = n, buried = 0;
    for (int r = 2; r >= 0; --r) {
        if (places[r] == pushed) {
            Emit(Pop[r]);
            --pushed;
        } else if (places[r] < pushed) {
            if (r == 2 && places[r] != 3)
                throw EError(Format(u"Вещественный параметр в процедуре %s нужно передавать по ссылке", row.Name));
            Emit(Peek[r]);
            Byte(4 * (pushed - places[r]));
            ++buried;
        }
    }
    if (row.Result == rkStr) {
        // The place of the result travels in the next free register.
        static const char* const Result[3] = {"temp B8 L C70000000000", "temp BA L C70200000000",
                                              "temp B9 L C70100000000"};
        Assert(!buried && n - pushed < 3, u"Слишком много параметров у строковой функции"_s);
        Emit(Result[n - pushed]);
    }
    Emit("E8");
    Link(256 + call.B, 4);
    args -= n;
    floats -= int(std::ranges::count(row.Params, pmFloatReg, &TStParam::Mode));
    for (; buried > 0; --buried) Emit("59");
    ints = calls.back();
    calls.pop_back();
    switch (row.Result) {
        case rkNone: Emit("back"); break;
        case rkFloat: Emit("+F back"); break;
        case rkFB: Emit("+A"); break;
        case rkStr: Emit("A1 L +I"); break;
        default: Emit("+I");
    }
}

void TGenerator32::Epilogue(TSTType kind) {
    const TICInstr result{.A = 0};
    if (kind == stFloat) Emit("p D9 /3 9B -F", result);
    if (kind == stBoolean) Emit("p 88 /0 -I", result);
    if (kind == stRelayList) Emit("-I");
    Emit("C3|5E5FC3");
}

void TGenerator32::Data() {
    for (const TSlot& s : dataSlots) Number(qint32(s.Value), 4);
    for (const auto& [text, slot] : texts) {
        LinkAt(-256 - slot, int(out.size()));
        Byte(int(text.size()));
        out.append(text);
    }
}

}  // namespace

TMachineCode GenerateCode32(QByteArrayView code, TSTType kind, bool relative) {
    return TGenerator32(relative).Generate(code, kind);
}
