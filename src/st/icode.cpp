#include "st/icode.h"

#include "base/format.h"
#include "base/text.h"

const TICOperand ICOperands[ICOpCount] = {
#define ST_OPCODE(name, operand) operand,
    ST_OPCODES(ST_OPCODE)
#undef ST_OPCODE
};

const char* const ICNames[ICOpCount] = {
#define ST_OPCODE(name, operand) #name,
    ST_OPCODES(ST_OPCODE)
#undef ST_OPCODE
};

void TICode::Put(TICOp op, TICOperand operand) {
    Assert(op < ICOpCount && ICOperands[op] == operand, u"wrong operand of an intermediate instruction"_s);
    code.U8(op);
}

void TICode::Op(TICOp op) {
    Put(op, ioNone);
}

void TICode::Op(TICOp op, quint8 operand) {
    Put(op, op < ICOpCount && ICOperands[op] == ioCount ? ioCount : ioParam);
    code.U8(operand);
}

void TICode::Op(TICOp op, quint8 first, quint8 second) {
    Put(op, ioTwo);
    code.U8(first);
    code.U8(second);
}

void TICode::LongConst(qint32 v) {
    Put(icLoadLongConst, ioLong);
    code.I32(v);
}

void TICode::FloatConst(float v) {
    Put(icLoadFloatConst, ioFloat);
    code.Put<float>(v);
}

void TICode::StrConst(QByteArrayView text) {
    Assert(text.size() <= 255);
    Put(icLoadStrConst, ioString);
    code.U8(quint8(text.size()));
    code.Bytes(text);
}

int TICode::Jump(TICOp op) {
    Assert(op == icJumpIfFalse || op == icJump);
    Put(op, ioJump);
    code.U16(0);
    return Pos() - 2;
}

bool TICode::Land(int jump, int target) {
    const int distance = target - (jump + 2);
    Assert(distance >= 0);
    if (distance > 0xFFFF) return false;
    code.PutAt<quint16>(jump, quint16(distance));
    return true;
}

bool TICode::JumpBack(int target) {
    Put(icJumpBack, ioJump);
    const int distance = Pos() + 2 - target;
    code.U16(quint16(distance));
    return distance <= 0xFFFF;
}

void TICode::Cut(int pos) {
    Assert(pos >= 0 && pos <= Pos());
    code.Cut(pos);
}

TICInstr ReadICInstr(QByteArrayView code, int pos) {
    TByteReader in(code);
    in.Seek(pos);
    TICInstr r;
    r.Pos = pos;
    r.Op = TICOp(in.U8());
    Assert(r.Op < ICOpCount, u"unknown intermediate instruction"_s);
    switch (ICOperands[r.Op]) {
        case ioNone: break;
        case ioParam:
        case ioCount: r.A = in.U8(); break;
        case ioTwo:
            r.A = in.U8();
            r.B = in.U8();
            break;
        case ioJump: r.Distance = in.U16(); break;
        case ioLong:
        case ioFloat: r.Long = in.I32(); break;
        case ioString: r.Str = in.ShortBytes(); break;
    }
    r.End = int(in.Pos());
    return r;
}

QString ICodeText(QByteArrayView code) {
    QString text;
    for (int pos = 0; pos < code.size();) {
        const TICInstr i = ReadICInstr(code, pos);
        text += QString::fromLatin1(ICNames[i.Op]);
        switch (ICOperands[i.Op]) {
            case ioNone: break;
            case ioParam:
            case ioCount: text += Format(u" %d", i.A); break;
            case ioTwo: text += Format(u" %d %d", i.A, i.B); break;
            case ioJump: text += Format(u" %d", i.Distance); break;
            case ioLong: text += Format(u" %d", i.Long); break;
            case ioFloat: text += Format(u" %.6g", std::bit_cast<float>(i.Long)); break;
            case ioString: text += u" '"_s + From1251(i.Str) + u'\''; break;
        }
        text += u'\n';
        pos = i.End;
    }
    return text;
}
