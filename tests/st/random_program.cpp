#include "st/random_program.h"

QByteArray TRandomProgram::Make(TSTType kind) {
    code.Clear();
    switch (kind) {
        case stFloat: Float(4); break;
        case stBoolean: Bool(4); break;
        case stRelayList: Chain(3, false); break;
        default:
            for (int n = 1 + Any(4); n > 0; --n) Statement(3);
    }
    code.Op(icEnd);
    return code.Bytes();
}

// Always inside the vector: a constant, or the low bits of anything.
void TRandomProgram::Index(int depth) {
    if (depth <= 0 || Chance(50)) {
        code.LongConst(1 + Any(ElementCount));
        return;
    }
    Int(depth - 1);
    code.LongConst(ElementCount - 1);
    code.Op(icIAnd);
    code.LongConst(1);
    code.Op(icIAdd);
}

int TRandomProgram::Element(int vector, int vectors, int depth) {
    Index(depth - 1);
    if (vectors == 0 || Chance(60)) return vector;
    Index(depth - 1);
    code.Op(icArgElemAddr, ekVector, quint8(vectors));
    return PushedVector;
}

void TRandomProgram::Choice(int depth, void (TRandomProgram::*value)(int), TICOp merge) {
    Bool(depth - 1);
    const int otherwise = code.Jump(icJumpIfFalse);
    (this->*value)(depth - 1);
    code.Op(merge);
    const int end = code.Jump(icJump);
    (void)code.Land(otherwise);
    (this->*value)(depth - 1);
    code.Op(icLabel);
    (void)code.Land(end);
}

void TRandomProgram::FloatCompare(int depth) {
    code.Op(icFloatCmpBegin);
    Float(depth - 1);
    Float(depth - 1);
    code.Op(TICOp(icFEq + Any(6)));
}

void TRandomProgram::Bool(int depth) {
    if (depth <= 0) {
        Chance(80) ? code.Op(icLoadBool, quint8(vBool1 + Any(3))) : code.Op(Any(2) ? icTrue : icFalse);
        return;
    }
    switch (Any(13)) {
        case 0:
        case 1:
        case 2:
            Bool(depth - 1);
            Bool(depth - 1);
            code.Op(TICOp(OneOf(icAnd, icOr, icXor)));
            break;
        case 3:
            Bool(depth - 1);
            code.Op(icNot);
            break;
        case 4:
        case 5:
            Int(depth - 1);
            Int(depth - 1);
            code.Op(TICOp(icIEq + Any(6)));
            break;
        case 6:
        case 7: FloatCompare(depth); break;
        case 8: code.Op(icLoadBoolElem, quint8(Element(vBools, 0, depth))); break;
        case 9:
            code.LongConst(1 + Any(form.Narrow ? 16 : 32));
            code.Op(icLoadLongBit, quint8(OneOf(vLong1, vLong2)));
            break;
        case 10:
            Bool(depth - 1);
            switch (Any(4)) {
                case 0: code.Op(icStoreSetBit, vPair); break;
                case 1:
                    Index(depth - 1);
                    code.Op(icStoreBoolElem, vBools);
                    break;
                case 2:
                    code.LongConst(1 + Any(form.Narrow ? 16 : 32));
                    code.Op(icStoreLongBit, vLong1);
                    break;
                default: code.Op(icStoreBool, quint8(vBool1 + Any(3)));
            }
            break;
        case 11: Call(tsEqual, depth); break;
        default: Bool(depth - 1);
    }
}

void TRandomProgram::Int(int depth) {
    if (depth <= 0) {
        switch (Any(6)) {
            case 0: code.Op(icLoadLong, quint8(OneOf(vLong1, vLong2))); break;
            case 1: code.Op(icLoadWord, vWord); break;
            case 2: code.Op(icLoadByte, vByte); break;
            case 3: code.LongConst(Any(200) - 100); break;
            default: code.Op(icLoadInt, quint8(vInt1 + Any(3)));
        }
        return;
    }
    switch (Any(11)) {
        case 0:
        case 1:
        case 2:
            Int(depth - 1);
            Int(depth - 1);
            code.Op(TICOp(OneOf(icIAdd, icISub, icIMul, icIAnd, icIOr, icIXor)));
            break;
        case 3: {
            const TICOp op = TICOp(OneOf(icIDiv, icIMod));
            Int(depth - 1);
            if (Any(2)) {
                code.LongConst(1 + Any(20));
            } else {
                Int(depth - 1);  // 1 ... 8 whatever it is
                code.LongConst(7);
                code.Op(icIAnd);
                code.LongConst(1);
                code.Op(icIAdd);
            }
            code.Op(op);
            break;
        }
        case 4:
            Int(depth - 1);
            code.Op(icINot);
            break;
        case 5: code.Op(icLoadIntElem, quint8(Element(vInts, vIntVectors, depth))); break;
        case 6:
            Index(depth - 1);
            code.Op(icLoadStrChar, quint8(OneOf(vText1, vText2)));
            break;
        case 7: Choice(depth, &TRandomProgram::Int, icMergeInt); break;
        case 8: Call(tsMix, depth); break;
        case 9:
            Int(depth - 1);
            switch (texts > 0 && form.Narrow ? 1 + Any(5) : Any(6)) {
                case 0:
                    Index(depth - 1);
                    code.Op(icStoreStrChar, vText1);
                    break;
                case 1: code.Op(icStoreIntElem, quint8(Element(vInts, vIntVectors, depth))); break;
                case 2: code.Op(icStoreLong, vLong2); break;
                case 3: code.Op(icStoreWord, vWord); break;
                case 4: code.Op(icStoreByte, vByte); break;
                default: code.Op(icStoreInt, quint8(vInt1 + Any(3)));
            }
            break;
        default: Int(depth - 1);
    }
}

void TRandomProgram::Float(int depth) {
    if (depth <= 0) {
        switch (Any(8)) {
            case 0: code.Op(icLoadLongAsFloat, vLong1); break;
            case 1: code.Op(icLoadWordAsFloat, vWord); break;
            case 2: code.Op(icLoadIntAsFloat, vInt1); break;
            case 3: code.Op(icLoadByteAsFloat, vByte); break;
            case 4: code.FloatConst(float(Any(80) - 40) / 8); break;
            default: code.Op(icLoadFloat, quint8(vFloat1 + Any(3)));
        }
        return;
    }
    switch (Any(10)) {
        case 0:
        case 1:
        case 2:
        case 3:
            Float(depth - 1);
            Float(depth - 1);
            // The 6-byte floats know no infinity.
            code.Op(TICOp(form.Real48 ? OneOf(icFAdd, icFSub, icFMul) : icFAdd + Any(4)));
            if (form.Real48 && Any(4) == 0) {
                code.FloatConst(3);
                code.Op(icFDiv);
            }
            break;
        case 4:
            Int(depth - 1);
            code.Op(icIntToFloat);
            break;
        case 5:
            if (form.Real48)
                code.Op(icLoadFloat, vFloat1);
            else
                code.Op(icLoadFloatElem, quint8(Element(vFloats, vFloatVectors, depth)));
            break;
        case 6: Choice(depth, &TRandomProgram::Float, icMergeFloat); break;
        case 7: Call(form.Real48 || Any(2) ? tsShare : form.Narrow || Any(2) ? tsScale : tsRoot, depth); break;
        case 8:
            Float(depth - 1);
            if (!form.Real48 && Any(2)) {
                code.Op(icStoreFloatElem, quint8(Element(vFloats, vFloatVectors, depth)));
            } else {
                code.Op(icStoreFloat, quint8(vFloat1 + Any(3)));
            }
            break;
        default: Float(depth - 1);
    }
}

void TRandomProgram::Text(int depth) {
    if (depth <= 0 || form.Narrow) {
        Any(3) ? code.Op(icLoadStr, quint8(OneOf(vText1, vText2)))
               : code.StrConst(QByteArray("abcdefghij").left(4 + Any(6)));
        return;
    }
    switch (Any(6)) {
        case 0:
            Text(depth - 1);
            Text(depth - 1);
            code.Op(icConcat);
            break;
        case 3:
            ShortText(depth - 1);
            if (Any(2)) {
                Index(depth - 1);
                code.Op(icStoreStrElemKeep, vTexts);
            } else {
                code.Op(icStoreStrKeep, vText2);
            }
            break;
        case 1: Call(tsJoin, depth); break;
        case 2:
            Index(depth - 1);
            code.Op(icLoadStrElem, vTexts);
            break;
        default: Text(depth - 1);
    }
}

// What is stored stays short, or a loop would double it without end.
void TRandomProgram::ShortText(int depth) {
    if (form.Narrow) {
        Text(0);
    } else if (Any(2)) {
        Call(tsJoin, depth);
    } else {
        code.StrConst("abcd");
        code.StrConst("efg");
        code.Op(icConcat);
    }
}

// A list of operators: the first operand fills the place that a nested list opened.
void TRandomProgram::Chain(int depth, bool inner) {
    const auto operand = [&] {
        if (depth > 0 && Chance(30)) {
            code.Op(icOpenSlot);
            Chain(depth - 1, true);
        } else if (Chance(30)) {
            code.LongConst(1 + Any(16));
            code.Op(icLoadLongBit, vLong1);
        } else {
            code.Op(icLoadBool, quint8(vBool1 + Any(3)));
        }
        if (Chance(30)) code.Op(icNot);
    };
    (void)inner;
    switch (Any(3)) {
        case 0:
            code.LongConst(1 + Any(16));
            code.Op(icLoadLongBitInto, vLong2);
            break;
        case 1:
            code.LongConst(1 + Any(ElementCount));
            code.Op(icLoadBoolElemInto, vBools);
            break;
        default: code.Op(icLoadBoolInto, quint8(vBool1 + Any(3)));
    }
    for (int n = Any(5); n > 0; --n) {
        if (Chance(20)) {
            code.Op(icStoreBool, quint8(vBool1 + Any(3)));
            continue;
        }
        operand();
        code.Op(Any(2) ? icAnd : icOr);
    }
}

void TRandomProgram::Call(int slot, int depth) {
    const TStRow& row = *FindStSlot(slot);
    const bool withText = slot == tsEqual || slot == tsJoin;
    texts += withText;
    code.Op(icCallBegin);
    for (const TStParam& p : row.Params) {
        if (p.Mode == pmRef) {
            switch (p.Kind) {
                case rkByte:
                    Index(depth - 1);
                    code.Op(icArgElemAddr, ekChar, vText2);
                    break;
                case rkLong: code.Op(icArgParamAddr, vLong2); break;
                default:
                    if (Any(2)) {
                        code.Op(icArgParamAddr, quint8(vInt1 + Any(3)));
                    } else {
                        const int vector = Element(vInts, vIntVectors, depth);
                        code.Op(icArgElemAddr, ekInt, quint8(vector));
                    }
            }
        } else if (p.Kind == rkFloat) {
            Float(depth - 1);
            code.Op(p.Mode == pmFloatReg ? icArgFloatReg : icArgFloat);
        } else if (p.Kind == rkStr) {
            Text(depth - 1);
            code.Op(icArgStr);
        } else {
            p.Kind == rkBool ? Bool(depth - 1) : Int(depth - 1);
            code.Op(p.Kind == rkBool ? icArgBool : icArgInt);
        }
    }
    code.Op(icCall, quint8(row.Params.size()), quint8(slot));
    texts -= withText;
}

void TRandomProgram::Assignment(int depth) {
    switch (Any(9)) {
        case 0:
        case 1:
            Float(depth);
            if (!form.Real48 && Any(2))
                code.Op(icStoreFloatElemPop, quint8(Element(vFloats, vFloatVectors, depth)));
            else
                code.Op(icStoreFloatPop, quint8(vFloat1 + Any(3)));
            break;
        case 2:
        case 3:
            Bool(depth);
            code.Op(icStoreBool, quint8(vBool1 + Any(3)));
            code.Op(icDropBool);
            break;
        case 4:
        case 5:
            ShortText(depth);
            if (form.Narrow && Any(3) == 0) code.Op(icStoreStrKeep, vText1);
            if (!form.Narrow && Any(3) == 0) {
                Index(depth);
                code.Op(icStoreStrElem, vTexts);
            } else {
                code.Op(icStoreStr, quint8(OneOf(vText1, vText2)));
            }
            break;
        case 6: Call(OneOf(tsFive, tsBump), depth); break;
        default:
            Int(depth);
            if (Any(2))
                code.Op(icStoreIntElem, quint8(Element(vInts, vIntVectors, depth)));
            else
                code.Op(icStoreInt, quint8(vInt1 + Any(3)));
            code.Op(icDrop, 1, 0);
    }
}

void TRandomProgram::If(int depth) {
    Bool(depth);
    const int otherwise = code.Jump(icJumpIfFalse);
    Statement(depth - 1);
    if (Any(2)) {
        const int end = code.Jump(icJump);
        (void)code.Land(otherwise);
        Statement(depth - 1);
        code.Op(icLabel);
        (void)code.Land(end);
    } else {
        code.Op(icLabel);
        (void)code.Land(otherwise);
    }
}

void TRandomProgram::For(int depth) {
    const quint8 variable = quint8(vLoop1 + int(loopCases.size()));
    code.LongConst(Any(3));
    code.Op(icStoreInt, variable);
    code.Op(icLoopBegin);
    const int top = code.Pos();
    code.LongConst(Any(6));
    code.Op(icILe);
    const int out = code.Jump(icJumpIfFalse);
    loopCases.push_back(cases);
    for (int n = 1 + Any(2); n > 0; --n) Statement(depth - 1);
    loopCases.pop_back();
    code.Op(icLoopStep, variable);
    (void)code.JumpBack(top);
    code.Op(icDrop, 1, 0);
    code.Op(icLabel);
    (void)code.Land(out);
    code.Op(icLoopEnd);
}

void TRandomProgram::Case(int depth) {
    Int(depth);
    code.Op(icHide);
    ++cases;
    std::vector<int> ends;
    for (int n = 1 + Any(3); n > 0; --n) {
        code.Op(icPeekHidden, ends.empty());
        Int(depth - 1);
        code.Op(TICOp(icIEq + Any(6)));
        const int next = code.Jump(icJumpIfFalse);
        Statement(depth - 1);
        ends.push_back(code.Jump(icJump));
        (void)code.Land(next);
    }
    if (Any(2)) Statement(depth - 1);
    // The last branch lands behind the first label.
    for (; !ends.empty(); ends.pop_back()) {
        code.Op(icLabel);
        (void)code.Land(ends.back());
    }
    --cases;
    code.Op(icDropHidden);
}

void TRandomProgram::LeaveLoop() {
    const int level = loopCases.empty() || Chance(20) ? -1 : Any(int(loopCases.size()));
    const int drop = cases - (level < 0 ? 0 : loopCases[size_t(level)]);
    if (drop > 0) code.Op(icDrop, quint8(drop), 1);
    if (level < 0)
        code.Op(icExit);
    else
        code.Op(Any(2) ? icBreak : icContinue, quint8(level));
}

void TRandomProgram::Statement(int depth) {
    const int what = depth > 0 ? Any(10) : 9;
    if (what < 2)
        If(depth);
    else if (what == 2 && loopCases.size() < 3)
        For(depth);
    else if (what == 3)
        Case(depth);
    else if (Chance(loopCases.empty() ? 2 : 10))
        LeaveLoop();
    else
        Assignment(depth);
    code.Op(icFreeTempStrs);
}
