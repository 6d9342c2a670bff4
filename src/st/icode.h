// The code between the language and the machines: one compiled program as instructions of an abstract stack machine
// with stacks for integers (I), floats (F), strings (S), call arguments (A) and values put aside (H). The front end
// writes it, both code generators read it; it lives for one compilation and is never stored.
#pragma once

#include <QByteArray>

#include "base/bytes.h"

// The type of a parameter, of a value, or of a whole program's result. The numbers stand in stored
// calculators.
enum TSTType : quint8 {
    stNone,
    stFloat,
    stBoolean,
    stFB,  // as a program: a list of statements without a result
    stLong,
    stInt,
    stWord,
    stByte,
    stString,
    stRelayList,
    stSetBit,
    stFloatVector,
    stIntVector,
    stLongBit,
    stBoolVector,
    stStringVector,
    stFBVector,
    stOtherVector,
    stFloatVectors,
    stIntVectors,
    stBoolVectors,
    stStringVectors,
    stStringChar,
};

// The operand that follows an opcode.
enum TICOperand : quint8 {
    ioNone,
    ioParam,   // u8: parameter number, 0 the result
    ioCount,   // u8: loop level or flag
    ioTwo,     // u8, u8: icDrop count flag, icArgElemAddr kind parameter, icCall count slot
    ioJump,    // u16: distance
    ioLong,    // i32
    ioFloat,   // 4 bytes
    ioString,  // u8 length and its 1251 bytes
};

// In the order of their numbers: name, operand. The comment shows the stacks before -> after, top on the right.
#define ST_OPCODES(X)                                                                                \
    X(icEnd, ioNone)                                                                                 \
    X(icLoadBool, ioParam)          /* I: -> b */                                                    \
    X(icLoadFloat, ioParam)         /* F: -> x */                                                    \
    X(icLoadFloatConst, ioFloat)    /* F: -> x */                                                    \
    X(icStoreFloat, ioParam)        /* F: x -> x */                                                  \
    X(icStoreFloatPop, ioParam)     /* F: x -> */                                                    \
    X(icDropFloat, ioNone)          /* F: x -> */                                                    \
    X(icLoadFloatElem, ioParam)     /* I: i -> ; F: -> x */                                          \
    X(icStoreFloatElem, ioParam)    /* I: i -> ; F: x -> x */                                        \
    X(icStoreFloatElemPop, ioParam) /* I: i -> ; F: x -> */                                          \
    X(icFAdd, ioNone)               /* F: a b -> a+b */                                              \
    X(icFSub, ioNone)                                                                                \
    X(icFMul, ioNone)                                                                                \
    X(icFDiv, ioNone)                                                                                \
    X(icAnd, ioNone) /* I: a b -> a and b */                                                         \
    X(icOr, ioNone)                                                                                  \
    X(icNot, ioNone) /* I: a -> not a */                                                             \
    X(icXor, ioNone)                                                                                 \
    X(icIAnd, ioNone) /* I: a b -> a and b, bit by bit */                                            \
    X(icIOr, ioNone)                                                                                 \
    X(icINot, ioNone)                                                                                \
    X(icIXor, ioNone)                                                                                \
    X(icFEq, ioNone) /* F: a b -> ; I: -> a=b */                                                     \
    X(icFNe, ioNone)                                                                                 \
    X(icFGt, ioNone)                                                                                 \
    X(icFGe, ioNone)                                                                                 \
    X(icFLt, ioNone)                                                                                 \
    X(icFLe, ioNone)                                                                                 \
    X(icJumpIfFalse, ioJump) /* I: b -> */                                                           \
    X(icJump, ioJump)        /* lands the last open forward jump behind itself */                    \
    X(icJumpBack, ioJump)                                                                            \
    X(icMergeInt, ioNone)         /* I: v ->      the first arm of a conditional value ends */       \
    X(icMergeFloat, ioNone)       /* F: v -> */                                                      \
    X(icLabel, ioNone)            /* the last open forward jump lands here */                        \
    X(icCallBegin, ioNone)        /* I: ... -> (saved) */                                            \
    X(icArgParamAddr, ioParam)    /* A: -> addr */                                                   \
    X(icArgElemAddr, ioTwo)       /* I: i -> ; A: -> addr    by TSTElemKind */                       \
    X(icCall, ioTwo)              /* A: n args -> ; result by the procedure's row */                 \
    X(icArgInt, ioNone)           /* I: v -> ; A: -> v */                                            \
    X(icArgFloat, ioNone)         /* F: x -> ; A: -> x */                                            \
    X(icArgFloatReg, ioNone)      /* counts an argument that stays on F */                           \
    X(icArgBool, ioNone)          /* I: b -> ; A: -> b */                                            \
    X(icArgStr, ioNone)           /* S: s -> ; A: -> s */                                            \
    X(icFBResultToInt, ioNone)    /* A: r -> ; I: -> r */                                            \
    X(icLoadLongAsFloat, ioParam) /* F: -> x */                                                      \
    X(icLoadWordAsFloat, ioParam)                                                                    \
    X(icLoadIntAsFloat, ioParam)                                                                     \
    X(icLoadByteAsFloat, ioParam)                                                                    \
    X(icOpenSlot, ioNone)          /* I: -> (slot) */                                                \
    X(icStoreBool, ioParam)        /* I: b -> b */                                                   \
    X(icDropBool, ioNone)          /* I: v -> */                                                     \
    X(icLoadBoolInto, ioParam)     /* I: (slot) -> b    pushes when I is empty */                    \
    X(icFalse, ioNone)             /* I: -> 0 */                                                     \
    X(icTrue, ioNone)              /* I: -> 1 */                                                     \
    X(icLoadLongBit, ioParam)      /* I: n -> b    bits count from 1 */                              \
    X(icLoadLongBitInto, ioParam)  /* I: (slot) n -> b */                                            \
    X(icStoreLongBit, ioParam)     /* I: b n -> b */                                                 \
    X(icLoadBoolElem, ioParam)     /* I: i -> b    elements count from 1 */                          \
    X(icLoadBoolElemInto, ioParam) /* I: (slot) i -> b */                                            \
    X(icStoreBoolElem, ioParam)    /* I: b i -> b */                                                 \
    X(icStoreSetBit, ioParam)      /* I: b -> b'   byte 0 := byte 0 and byte 1 and b; byte 1 := b */ \
    X(icLoadStr, ioParam)          /* S: -> s */                                                     \
    X(icLoadStrElem, ioParam)      /* I: i -> ; S: -> s */                                           \
    X(icLoadStrConst, ioString)    /* S: -> s */                                                     \
    X(icStoreStr, ioParam)         /* S: s -> */                                                     \
    X(icStoreStrElem, ioParam)     /* S: s -> ; I: i -> */                                           \
    X(icConcat, ioNone)            /* S: a b -> a+b    into a temporary string */                    \
    X(icStoreStrKeep, ioParam)     /* S: s -> s */                                                   \
    X(icStoreStrElemKeep, ioParam) /* S: s -> s ; I: i -> */                                         \
    X(icFreeTempStrs, ioNone)                                                                        \
    X(icLoadLong, ioParam) /* I: -> v */                                                             \
    X(icLoadWord, ioParam)                                                                           \
    X(icLoadInt, ioParam)                                                                            \
    X(icLoadByte, ioParam)                                                                           \
    X(icLoadLongConst, ioLong)                                                                       \
    X(icStoreLong, ioParam) /* I: v -> v */                                                          \
    X(icStoreInt, ioParam)                                                                           \
    X(icStoreWord, ioParam)                                                                          \
    X(icStoreByte, ioParam)                                                                          \
    X(icDrop, ioTwo)           /* I: n values ->    flag set: only the code for n values of H */     \
    X(icLoadIntElem, ioParam)  /* I: i -> v */                                                       \
    X(icStoreIntElem, ioParam) /* I: v i -> v */                                                     \
    X(icLoadStrChar, ioParam)  /* I: i -> c */                                                       \
    X(icStoreStrChar, ioParam) /* I: c i -> c */                                                     \
    X(icIAdd, ioNone)          /* I: a b -> a+b */                                                   \
    X(icISub, ioNone)                                                                                \
    X(icIMul, ioNone)                                                                                \
    X(icIDiv, ioNone)                                                                                \
    X(icIMod, ioNone)                                                                                \
    X(icIntToFloat, ioNone)    /* I: v -> ; F: -> x */                                               \
    X(icFloatCmpBegin, ioNone) /* a float comparison follows: the integer top must survive it */     \
    X(icIEq, ioNone)           /* I: a b -> a=b */                                                   \
    X(icINe, ioNone)                                                                                 \
    X(icIGt, ioNone)                                                                                 \
    X(icIGe, ioNone)                                                                                 \
    X(icILt, ioNone)                                                                                 \
    X(icILe, ioNone)                                                                                 \
    X(icLoopBegin, ioNone)                                                                           \
    X(icLoopStep, ioParam) /* I: -> v    CONTINUE lands here; v := v + 1 */                          \
    X(icLoopEnd, ioNone)   /* BREAK lands here */                                                    \
    X(icBreak, ioCount)    /* loop level, 0 the outermost */                                         \
    X(icContinue, ioCount)                                                                           \
    X(icExit, ioNone)                                                                                \
    X(icHide, ioNone)        /* I: v -> ; H: -> v */                                                 \
    X(icPeekHidden, ioCount) /* I: -> v    flag set: the accumulator still holds it */               \
    X(icDropHidden, ioNone)  /* H: v -> */

enum TICOp : quint8 {
#define ST_OPCODE(name, operand) name,
    ST_OPCODES(ST_OPCODE)
#undef ST_OPCODE
        ICOpCount,
};
static_assert(icDropHidden == 105);

extern const TICOperand ICOperands[ICOpCount];
extern const char* const ICNames[ICOpCount];

// First operand of icArgElemAddr. ekVector pushes the address that the element holds: an inner vector, a block.
enum TSTElemKind : quint8 { ekByte, ekInt, ekLong, ekVector, ekChar };

// As the parameter of an element opcode: the vector whose address ekVector has just pushed.
constexpr quint8 PushedVector = 255;

// A program being written. An attempt that fails is taken back by cutting the code to where the attempt began.
class TICode {
public:
    void Op(TICOp op);                  // without operand
    void Op(TICOp op, quint8 operand);  // parameter, level or flag
    void Op(TICOp op, quint8 first, quint8 second);
    void LongConst(qint32 v);
    void FloatConst(float v);
    void StrConst(QByteArrayView text);  // at most 255 characters

    // Writes icJumpIfFalse or icJump with an open distance and returns the place of that distance for Land.
    int Jump(TICOp op);
    // The jump lands at the current end, or at "target". False when that is farther than a distance can say.
    [[nodiscard]] bool Land(int jump) { return Land(jump, Pos()); }
    [[nodiscard]] bool Land(int jump, int target);
    [[nodiscard]] bool JumpBack(int target);

    void Append(QByteArrayView instructions) { code.Bytes(instructions); }

    int Pos() const { return int(code.Pos()); }
    void Cut(int pos);
    void Clear() { Cut(0); }
    const QByteArray& Bytes() const { return code.Data(); }

private:
    void Put(TICOp op, TICOperand operand);

    TByteWriter code;
};

// One instruction as the generators see it.
struct TICInstr {
    TICOp Op = icEnd;
    quint8 A = 0, B = 0;  // ioParam and ioCount: A; ioTwo: both in their order
    quint16 Distance = 0;
    qint32 Long = 0;  // also the bits of a float constant
    QByteArrayView Str = {};
    int Pos = 0, End = 0;  // where it begins, where the next one begins
};
TICInstr ReadICInstr(QByteArrayView code, int pos);

QString ICodeText(QByteArrayView code);  // one instruction a line, for tests and fault finding
