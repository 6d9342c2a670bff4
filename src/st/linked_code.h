// One calculator's 32-bit code, linked and decoded once, ready to be run any number of times and by several threads: it
// never changes. The block may come from a damaged or hostile project, so every link is checked; code that no generator
// would write is no error here, it becomes a fault when a run comes to it.
#pragma once

#include <memory>
#include <vector>

#include <QByteArray>
#include <QString>

#include "base/errors.h"

// What an instruction does. Of a triple the first works on bytes, the second on 16 and the third on 32 bits. "r" is the
// register operand, "m" the other one.
enum TStInstrKind : quint8 {
    ikFault,  // bytes that no generator writes
    ikLoad,
    ikLoad2,
    ikLoad4,  // r := m
    ikStore,
    ikStore2,
    ikStore4,  // m := r
    ikStoreConst,
    ikStoreConst2,
    ikStoreConst4,
    ikArith,
    ikArith2,
    ikArith4,  // r := r Sub m
    ikArithTo,
    ikArithTo2,
    ikArithTo4,  // m := m Sub r
    ikArithConst,
    ikArithConst2,
    ikArithConst4,
    ikTest,
    ikTest2,
    ikTest4,  // m and r
    ikIncrease,
    ikIncrease2,
    ikIncrease4,  // m := m + constant, which is 1 or -1
    ikZeroExtend,
    ikZeroExtend2,  // r := m, 32 bits of it
    ikSignExtend,
    ikSignExtend2,
    ikElement,  // r := r + m, the place of an element from that of its vector and an index
    ikNot,
    ikShiftLeft,
    ikMultiply,
    ikDivide,
    ikExtendSign,
    ikPush,
    ikPushConst,
    ikPop,
    ikMoveStack,
    ikJump,
    ikJumpIf,
    ikCall,
    ikReturn,
    ikSetIf,
    ikTestBit,
    ikSetBit,
    ikClearBit,
    ikFloatLoad,
    ikFloatLoadInt,
    ikFloatLoadInt2,
    ikFloatStore,
    ikFloatStorePop,
    ikFloatArith,     // top := top Sub m
    ikFloatArithPop,  // the one below := it Sub top; pop
    ikFloatCompare,
    ikFloatComparePop,
    ikFloatCompareBoth,
    ikFloatFree,
    ikFloatStatus,
    ikFlagsFromStatus,
    // The first instruction of a frequent chain does the work of the whole chain. The others stay behind it: they hold
    // their operands, and a jump into the chain finds them as they were.
    ikBranch,       // setcc al; test al, al; jz
    ikFloatBranch,  // fld a; fcomp b; fnstsw ax; sahf; and a branch
    ikFloatCopy,    // fld a; fstp b
};

enum TArith : quint8 { arAdd, arOr, arAddCarry, arSubBorrow, arAnd, arSub, arXor, arCompare };

// With its operand in one form: a register, or a place in memory.
struct TStInstr {
    TStInstrKind Kind = ikFault;
    quint8 Reg = 0;    // r, as byte offset in the register file
    quint8 Sub = 0;    // which arithmetic, condition or procedure
    bool Mem = false;  // m: memory at Disp + Base + (Index << Scale), else the register at Disp
    quint8 Base = 0, Index = 0, Scale = 0;
    qint32 Disp = 0;
    qint32 Imm = 0;  // constant, or the instruction that a jump goes to
};
constexpr quint8 NoRegister = 8;  // as Base or Index: reads as 0

class TLinkedCode {
public:
    // Throws EAssert for a malformed block.
    static std::shared_ptr<const TLinkedCode> Link(const QByteArray& code, const QByteArray& links, bool relative);

    std::vector<TStInstr> Instrs;
    QByteArray Image;                // the linked block
    quint32 CodeSize = 0;            // executable part
    quint32 SlotBytes = 0;           // data slots behind it
    std::vector<QString> SlotTexts;  // by slot: the text constants
    std::vector<quint8> Params;      // those that the code addresses directly
    bool Calls = false;              // native procedures, which may change anything
    bool Loops = false;              // it has a jump back

private:
    void Decode();
};
