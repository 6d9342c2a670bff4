#include "st/evaluator.h"

#include <cmath>

#include "base/text.h"

long double RoundTo48(long double v) {
    int exponent = 0;
    const long double mantissa = std::frexp(v, &exponent);
    if (v != 0 && std::abs(exponent) >= 120) throw ERangeError(u"no number of 6 bytes"_s);
    return std::ldexp(std::trunc(std::ldexp(mantissa, 40)), exponent - 40);
}

template <class T>
T TICEvaluator::Pop(std::vector<T>& stack) {
    Assert(!stack.empty(), u"empty stack"_s);
    T v = std::move(stack.back());
    stack.pop_back();
    return v;
}

TTestParam& TICEvaluator::Param(int number) {
    Assert(number < int(params.size()), u"no such parameter"_s);
    return params[number];
}

TTestParam& TICEvaluator::Element(int number) {
    TTestParam& vector = number == PushedVector ? *Pop(args).Ref : Param(number);
    const int index = Pop(I);
    Assert(index >= 1 && index <= int(vector.Items.size()), u"index out of range"_s);
    return vector.Items[index - 1];
}

char& TICEvaluator::Character(int number) {
    QByteArray& s = Param(number).Str;
    const int index = Pop(I);
    Assert(index >= 1 && index <= s.size(), u"no such character"_s);
    return s.data()[index - 1];
}

TICEvaluator::TLoop TICEvaluator::FindLoop(QByteArrayView code, int pos) const {
    TLoop loop;
    for (int depth = 0;;) {
        const TICInstr i = ReadICInstr(code, pos);
        if (i.Op == icLoopBegin) ++depth;
        if (i.Op == icLoopStep && depth == 1) loop.Step = pos;
        if (i.Op == icLoopEnd && --depth == 0) {
            loop.End = pos;
            return loop;
        }
        pos = i.End;
    }
}

void TICEvaluator::Compare(int sign, int order) {
    const bool results[] = {order == 0, order != 0, order > 0, order >= 0, order < 0, order <= 0};
    I.push_back(results[sign]);
}

void TICEvaluator::Run(QByteArrayView code, TSTType kind) {
    std::vector<TLoop> loops;
    for (int pos = 0;;) {
        Assert(--Limit >= 0, u"endless"_s);
        const TICInstr i = ReadICInstr(code, pos);
        pos = i.End;
        switch (i.Op) {
            case icJumpIfFalse:
                if (!(Pop(I) & 0xFF)) pos += i.Distance;
                break;
            case icJump: pos += i.Distance; break;
            case icJumpBack: pos -= i.Distance; break;
            case icLoopBegin: loops.push_back(FindLoop(code, i.Pos)); break;
            case icLoopEnd: Pop(loops); break;
            case icBreak:
            case icContinue:
                Assert(i.A < loops.size());
                loops.resize(i.A + 1);
                pos = i.Op == icBreak ? loops.back().End : loops.back().Step;
                break;
            case icExit:
            case icEnd:
                if (i.Op == icExit) Assert(hidden.empty());
                if (kind == stFloat) Param(0).Float = Stored(Pop(F));
                if (kind == stBoolean || kind == stInt) Param(0).Int = Pop(I);
                if (kind == stString) Param(0).Str = Pop(S);
                if (kind != stRelayList) Assert(I.empty());
                Assert(F.empty() && S.empty() && args.empty() && saved.empty(), u"something left on a stack"_s);
                return;
            default: Step(i);
        }
        before = i.Op;
        if (Form.Narrow && !I.empty()) I.back() = qint16(I.back());
        if (Form.Real48 && !F.empty()) F.back() = RoundTo48(F.back());
    }
}

void TICEvaluator::Step(const TICInstr& i) {
    const auto binary = [&](auto f) {
        const qint32 b = Pop(I), a = Pop(I);
        I.push_back(f(a, b));
    };
    const auto floats = [&](auto f) {
        const long double b = Pop(F), a = Pop(F);
        F.push_back(f(a, b));
    };
    const auto into = [&](qint32 v) {
        if (I.empty())
            I.push_back(v);
        else
            I.back() = v;
    };
    const auto bit = [&] { return Param(i.A).Int >> (Pop(I) - 1) & 1; };
    switch (i.Op) {
        case icLoadBool: I.push_back(quint8(Param(i.A).Int)); break;
        case icLoadFloat: F.push_back(Param(i.A).Float); break;
        case icLoadFloatConst: F.push_back(std::bit_cast<float>(i.Long)); break;
        case icStoreFloat: Param(i.A).Float = Stored(F.back()); break;
        case icStoreFloatPop: Param(i.A).Float = Stored(Pop(F)); break;
        case icDropFloat: Pop(F); break;
        case icLoadFloatElem: F.push_back(Element(i.A).Float); break;
        case icStoreFloatElem: Element(i.A).Float = Stored(F.back()); break;
        case icStoreFloatElemPop: Element(i.A).Float = Stored(F.back()), Pop(F); break;
        case icFAdd: floats([](auto a, auto b) { return a + b; }); break;
        case icFSub: floats([](auto a, auto b) { return a - b; }); break;
        case icFMul: floats([](auto a, auto b) { return a * b; }); break;
        case icFDiv: floats([](auto a, auto b) { return a / b; }); break;
        case icAnd:
        case icIAnd: binary([](auto a, auto b) { return a & b; }); break;
        case icOr:
        case icIOr: binary([](auto a, auto b) { return a | b; }); break;
        case icXor:
        case icIXor: binary([](auto a, auto b) { return a ^ b; }); break;
        case icNot: I.push_back(!(Pop(I) & 0xFF)); break;
        case icINot: I.push_back(~Pop(I)); break;
        case icFEq:
        case icFNe:
        case icFGt:
        case icFGe:
        case icFLt:
        case icFLe: {
            const long double b = Pop(F), a = Pop(F);
            // Without order the processor's answer depends on which operand was on top of its stack; one taken from
            // memory never is.
            static constexpr bool Unordered[2][6] = {{true, false, true, true, false, false},
                                                     {true, false, false, false, true, true}};
            const bool direct = before == icLoadFloat || before == icLoadFloatConst;
            if (std::isnan(a) || std::isnan(b))
                I.push_back(Unordered[direct][i.Op - icFEq]);
            else
                Compare(i.Op - icFEq, a < b ? -1 : a > b);
            break;
        }
        case icMergeInt:
        case icMergeFloat:
        case icLabel:
        case icFreeTempStrs:
        case icFloatCmpBegin: break;
        case icCallBegin: saved.push_back(std::exchange(I, {})); break;
        case icArgParamAddr: args.push_back({&Param(i.A)}); break;
        case icArgElemAddr:
            if (i.A == ekChar)
                args.push_back({&Param(i.B), Pop(I)});
            else
                args.push_back({&Element(i.B)});
            break;
        case icArgInt:
        case icArgBool: args.push_back({nullptr, 0, Pop(I)}); break;
        case icArgFloat:
        case icArgFloatReg: args.push_back({nullptr, 0, 0, float(Pop(F))}); break;
        case icArgStr: args.push_back({nullptr, 0, 0, 0, Pop(S)}); break;
        case icCall: {
            Assert(I.empty() && i.A <= args.size());
            std::vector<TArg> own(args.end() - i.A, args.end());
            args.resize(args.size() - i.A);
            const TResult r = call(i.B, own);
            I = Pop(saved);
            if (r.Kind == rkBool || r.Kind == rkInt) I.push_back(r.Int);
            if (r.Kind == rkFloat) F.push_back(r.Float);
            if (r.Kind == rkStr) S.push_back(r.Str);
            if (r.Kind == rkFB) blockResult = r.Int;
            break;
        }
        case icFBResultToInt: I.push_back(blockResult); break;
        case icLoadLongAsFloat: F.push_back(Param(i.A).Int); break;
        case icLoadWordAsFloat: F.push_back(quint16(Param(i.A).Int)); break;
        case icLoadIntAsFloat: F.push_back(qint16(Param(i.A).Int)); break;
        case icLoadByteAsFloat: F.push_back(quint8(Param(i.A).Int)); break;
        case icOpenSlot: I.push_back(0); break;
        case icStoreBool: Param(i.A).Int = quint8(I.back()); break;
        case icDropBool: Pop(I); break;
        case icLoadBoolInto: into(quint8(Param(i.A).Int)); break;
        case icFalse: I.push_back(0); break;
        case icTrue: I.push_back(1); break;
        case icLoadLongBit: I.push_back(bit()); break;
        case icLoadLongBitInto: into(bit()); break;
        case icStoreLongBit: {
            const quint32 mask = 1u << (Pop(I) - 1);
            quint32 v = quint32(Param(i.A).Int);
            v = I.back() & 0xFF ? v | mask : v & ~mask;
            Param(i.A).Int = qint32(v);
            break;
        }
        case icLoadBoolElem: I.push_back(quint8(Element(i.A).Int)); break;
        case icLoadBoolElemInto: into(quint8(Element(i.A).Int)); break;
        case icStoreBoolElem:
        case icStoreIntElem: {
            TTestParam& element = Element(i.A);  // takes the index off the value
            element.Int = i.Op == icStoreIntElem ? qint16(I.back()) : quint8(I.back());
            break;
        }
        case icStoreSetBit: {
            const qint32 v = Param(i.A).Int, b = quint8(I.back()), low = v & (v >> 8) & b & 0xFF;
            Param(i.A).Int = low | b << 8;
            I.back() = low;
            break;
        }
        case icLoadStr: S.push_back(Param(i.A).Str); break;
        case icLoadStrElem: S.push_back(Element(i.A).Str); break;
        case icLoadStrConst: S.push_back(i.Str.toByteArray()); break;
        case icStoreStr: Param(i.A).Str = Pop(S); break;
        case icStoreStrElem: Element(i.A).Str = Pop(S); break;
        case icConcat: {
            const QByteArray b = Pop(S);
            S.back() += b;
            break;
        }
        case icStoreStrKeep: Param(i.A).Str = S.back(); break;
        case icStoreStrElemKeep: Element(i.A).Str = S.back(); break;
        case icLoadLong: I.push_back(Param(i.A).Int); break;
        case icLoadWord: I.push_back(quint16(Param(i.A).Int)); break;
        case icLoadInt: I.push_back(qint16(Param(i.A).Int)); break;
        case icLoadByte: I.push_back(quint8(Param(i.A).Int)); break;
        case icLoadLongConst: I.push_back(i.Long); break;
        case icStoreLong: Param(i.A).Int = I.back(); break;
        case icStoreInt: Param(i.A).Int = qint16(I.back()); break;
        case icStoreWord: Param(i.A).Int = quint16(I.back()); break;
        case icStoreByte: Param(i.A).Int = quint8(I.back()); break;
        case icDrop:
            for (int n = i.A; n > 0; --n) Pop(i.B ? hidden : I);
            break;
        case icLoadIntElem: I.push_back(qint16(Element(i.A).Int)); break;
        case icLoadStrChar: I.push_back(quint8(Character(i.A))); break;
        case icStoreStrChar: {
            char& c = Character(i.A);
            c = char(I.back());
            break;
        }
        case icIAdd: binary([](quint32 a, quint32 b) { return a + b; }); break;
        case icISub: binary([](quint32 a, quint32 b) { return a - b; }); break;
        case icIMul: binary([](quint32 a, quint32 b) { return a * b; }); break;
        case icIDiv:
        case icIMod: {
            const qint64 b = Pop(I), a = Pop(I);
            Assert(b != 0, u"division by zero"_s);
            I.push_back(qint32(i.Op == icIDiv ? a / b : a % b));
            break;
        }
        case icIntToFloat: F.push_back(Pop(I)); break;
        case icIEq:
        case icINe:
        case icIGt:
        case icIGe:
        case icILt:
        case icILe: {
            const qint32 b = Pop(I), a = Pop(I);
            Compare(i.Op - icIEq, a < b ? -1 : a > b);
            break;
        }
        case icLoopStep:
            Param(i.A).Int = qint16(Param(i.A).Int + 1);
            I.push_back(Param(i.A).Int);
            break;
        case icHide: hidden.push_back(Pop(I)); break;
        case icPeekHidden: I.push_back(hidden.back()); break;
        case icDropHidden: Pop(hidden); break;
        default: throw EAssert(u"%1 is not for Step"_s.arg(QString::fromLatin1(ICNames[i.Op])));
    }
}
