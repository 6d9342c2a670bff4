// Reads x86 code into instructions of one simple form. What the generator writes is a small part of the processor's
// language; operands are read in every form, since stored blocks may come from older generators.
#include <algorithm>
#include <span>

#include "base/bytes.h"
#include "st/address_space.h"
#include "st/linked_code.h"
#include "st/procedures.h"

namespace {

constexpr quint8 StackRegister = 4;

TStInstrKind Sized(TStInstrKind first, int size) {
    return TStInstrKind(first + (size == 4 ? 2 : size - 1));
}

// Place of a register in the register file: AH, CH, DH and BH are the second bytes of the first four.
quint8 RegisterAt(int number, int size) {
    return quint8(size == 1 && number > 3 ? (number - 4) * 4 + 1 : number * 4);
}

class TDecoder {
public:
    TDecoder(const TLinkedCode& program)
        : in(QByteArrayView(program.Image).first(program.CodeSize)), places(program.CodeSize, -1) {}

    bool JumpsBack = false;

    // Decodes everything that can be reached from the entry, each place once.
    std::vector<TStInstr> All() {
        std::vector<quint32> todo{0};
        while (!todo.empty()) {
            quint32 at = todo.back();
            todo.pop_back();
            if (at < places.size() && places[at] >= 0) continue;
            for (bool goesOn = true; goesOn;) {
                if (at >= places.size()) {  // ran off the end
                    out.push_back({});
                    break;
                }
                if (places[at] >= 0) {
                    out.push_back({.Kind = ikJump, .Imm = places[at]});
                    break;
                }
                places[at] = int(out.size());
                const TStInstr instr = One(at);
                at = quint32(in.Pos());
                if (instr.Kind == ikJump || instr.Kind == ikJumpIf) {
                    JumpsBack |= target < at;
                    open.push_back(int(out.size()));
                    if (target < places.size()) todo.push_back(target);
                }
                out.push_back(instr);
                goesOn = instr.Kind != ikJump && instr.Kind != ikReturn && instr.Kind != ikFault;
            }
        }
        for (int jump : open) {
            TStInstr& instr = out[size_t(jump)];
            const quint32 to = quint32(instr.Imm);
            instr.Imm = to < places.size() ? places[to] : int(out.size());
        }
        out.push_back({});  // where jumps out of the code end
        return std::move(out);
    }

private:
    TStInstr One(quint32 at) {
        in.Seek(at);
        instr = {};
        size = 4;
        try {
            if (!Read(in.U8())) instr.Kind = ikFault;
        } catch (const EError&) {  // the block ends in the middle of it
            instr.Kind = ikFault;
        }
        return instr;
    }

    void Is(TStInstrKind kind, int sub = 0) { instr.Kind = kind, instr.Sub = quint8(sub); }
    void UseReg(int number, int bytes) { instr.Reg = RegisterAt(number, bytes); }
    void OtherReg(int number, int bytes) { instr.Disp = RegisterAt(number, bytes); }
    void Const(int bytes) { instr.Imm = bytes == 1 ? in.Get<qint8>() : bytes == 2 ? in.Get<qint16>() : in.I32(); }
    void Absolute() {  // the accumulator's own moves
        instr.Mem = true;
        instr.Base = instr.Index = NoRegister;
        instr.Disp = in.I32();
    }

    // The operand byte and what follows it. Returns the register field.
    int ModRM(int bytes) {
        const int modrm = in.U8(), mod = modrm >> 6, reg = modrm >> 3 & 7;
        int rm = modrm & 7;
        UseReg(reg, bytes);
        if (mod == 3) {
            OtherReg(rm, bytes);
            return reg;
        }
        instr.Mem = true;
        instr.Base = quint8(rm), instr.Index = NoRegister;
        if (rm == 4) {
            const int sib = in.U8();
            rm = sib & 7;
            instr.Base = quint8(rm);
            instr.Scale = quint8(sib >> 6);
            instr.Index = (sib >> 3 & 7) == 4 ? NoRegister : quint8(sib >> 3 & 7);
        }
        if (mod == 0 && rm == 5) {
            instr.Base = NoRegister;
            instr.Disp = in.I32();
        } else if (mod > 0) {
            instr.Disp = mod == 1 ? in.Get<qint8>() : in.I32();
        }
        return reg;
    }

    bool Jump(TStInstrKind kind, qint32 distance, int condition = 0) {
        Is(kind, condition);
        target = quint32(in.Pos()) + quint32(distance);
        instr.Imm = qint32(target);
        return true;
    }

    bool Arith(int op, int form) {
        const int bytes = form & 1 ? size : 1;
        if (op == arAddCarry || op == arSubBorrow) return false;
        if (form < 4) {
            ModRM(bytes);
            Is(Sized(form < 2 ? ikArithTo : ikArith, bytes), op);
            // The generator uses "add ecx, eax" only to address an element, so the machine checks the index there.
            if (instr.Kind == ikArith4 && op == arAdd && !instr.Mem && instr.Reg == 4 && instr.Disp == 0) Is(ikElement);
        } else {
            OtherReg(0, bytes);
            Const(bytes);
            Is(Sized(ikArithConst, bytes), op);
        }
        return KeepsStack();
    }

    // The stack register moves only by push, pop and the addition of a constant.
    bool KeepsStack() const {
        const bool toReg = instr.Kind >= ikLoad && instr.Kind <= ikLoad4;
        const bool arithToReg = instr.Kind >= ikArith && instr.Kind <= ikArith4 && instr.Sub != arCompare;
        if ((toReg || arithToReg || instr.Kind == ikZeroExtend || instr.Kind == ikZeroExtend2 ||
             instr.Kind == ikSignExtend || instr.Kind == ikSignExtend2 || instr.Kind == ikPop) &&
            instr.Reg == StackRegister * 4)
            return false;
        const bool toOther = (instr.Kind >= ikStore && instr.Kind <= ikStoreConst4) ||
                             (instr.Kind >= ikArithTo && instr.Kind <= ikArithConst4 && instr.Sub != arCompare) ||
                             (instr.Kind >= ikIncrease && instr.Kind <= ikIncrease4) || instr.Kind == ikNot ||
                             instr.Kind == ikShiftLeft || instr.Kind == ikSetIf || instr.Kind == ikSetBit ||
                             instr.Kind == ikClearBit;
        return !(toOther && !instr.Mem && instr.Disp == StackRegister * 4);
    }

    bool Read(int code);
    bool ReadSecond(int code);
    bool ReadFloat(int code);

    TByteReader in;
    std::vector<int> places;  // instruction of each code byte
    std::vector<TStInstr> out;
    std::vector<int> open;  // jumps whose target is still a place in the code
    TStInstr instr;
    int size = 4;
    quint32 target = 0;
};

bool TDecoder::Read(int code) {
    if (code == 0x66) {
        size = 2;
        code = in.U8();
    }
    const int bytes = code & 1 ? size : 1;  // of most instructions
    if (code < 0x40 && (code & 7) < 6) return Arith(code >> 3, code & 7);
    if (code >= 0x40 && code < 0x50) {
        OtherReg(code & 7, size);
        instr.Imm = code < 0x48 ? 1 : -1;
        Is(Sized(ikIncrease, size));
        return KeepsStack();
    }
    if (code >= 0x50 && code < 0x60) {
        if (size != 4) return false;
        code < 0x58 ? OtherReg(code & 7, 4) : UseReg(code & 7, 4);
        Is(code < 0x58 ? ikPush : ikPop);
        return KeepsStack();
    }
    if (code >= 0x70 && code < 0x80) return Jump(ikJumpIf, in.Get<qint8>(), code & 15);
    if (code >= 0xB0 && code < 0xC0) {
        const int width = code < 0xB8 ? 1 : size;
        OtherReg(code & 7, width);
        Const(width);
        Is(Sized(ikStoreConst, width));
        return KeepsStack();
    }
    switch (code) {
        case 0x0F: return ReadSecond(in.U8());
        case 0x68:
            Const(4);
            Is(ikPushConst);
            return size == 4;
        case 0x80:
        case 0x81:
        case 0x83: {
            const int op = ModRM(bytes);
            Const(code == 0x83 ? 1 : bytes);
            if (op == arAddCarry || op == arSubBorrow) return false;
            if (op == arAdd && size == 4 && !instr.Mem && instr.Disp == StackRegister * 4 && code != 0x80) {
                Is(ikMoveStack);
                return true;
            }
            Is(Sized(ikArithConst, bytes), op);
            return KeepsStack();
        }
        case 0x84:
        case 0x85:
            ModRM(bytes);
            Is(Sized(ikTest, bytes));
            return true;
        case 0x88:
        case 0x89:
        case 0x8A:
        case 0x8B:
            ModRM(bytes);
            Is(Sized(code < 0x8A ? ikStore : ikLoad, bytes));
            return KeepsStack();
        case 0x99: Is(ikExtendSign); return size == 4;
        case 0x9B: Is(ikLoad4); return true;  // wait for the x87: EAX := EAX
        case 0x9E: Is(ikFlagsFromStatus); return true;
        case 0xA0:
        case 0xA1:
        case 0xA2:
        case 0xA3:
            Absolute();
            Is(Sized(code < 0xA2 ? ikLoad : ikStore, bytes));
            return true;
        case 0xC1:
        case 0xD1:
            if (ModRM(4) != 4 || size != 4) return false;
            instr.Imm = code == 0xC1 ? in.U8() & 31 : 1;
            Is(ikShiftLeft);
            return KeepsStack();
        case 0xC3: Is(ikReturn); return true;
        case 0xC6:
        case 0xC7:
            if (ModRM(bytes) != 0) return false;
            Const(bytes);
            Is(Sized(ikStoreConst, bytes));
            return KeepsStack();
        case 0xE8: {
            const quint32 distance = quint32(in.I32());
            const quint32 to = StAddress(wnImage) + quint32(in.Pos()) + distance - StAddress(wnProcedures);
            if (to >= StSlotCount * ProcedureStep || to % ProcedureStep != 0) return false;
            Is(ikCall, int(to / ProcedureStep));
            return true;
        }
        case 0xE9: return Jump(ikJump, in.I32());
        case 0xEB: return Jump(ikJump, in.Get<qint8>());
        case 0xF7:
            if (size != 4) return false;
            switch (ModRM(4)) {
                case 2: Is(ikNot); return KeepsStack();
                case 5: Is(ikMultiply); return true;
                case 7: Is(ikDivide); return true;
                default: return false;
            }
        case 0xFF:
            switch (ModRM(size)) {
                case 0:
                case 1:
                    instr.Imm = instr.Reg == 0 ? 1 : -1;
                    Is(Sized(ikIncrease, size));
                    return KeepsStack();
                case 6: Is(ikPush); return size == 4;
                default: return false;
            }
        default: return code >= 0xD8 && code < 0xE0 && ReadFloat(code);
    }
}

bool TDecoder::ReadSecond(int code) {
    if (code >= 0x80 && code < 0x90) return Jump(ikJumpIf, in.I32(), code & 15);
    if (code >= 0x90 && code < 0xA0) {
        ModRM(1);
        Is(ikSetIf, code & 15);
        return KeepsStack();
    }
    if (size != 4) return false;
    switch (code) {
        case 0xA3:
        case 0xAB:
        case 0xB3:
            ModRM(4);
            Is(code == 0xA3 ? ikTestBit : code == 0xAB ? ikSetBit : ikClearBit);
            return KeepsStack();
        case 0xB6:
        case 0xB7:
        case 0xBE:
        case 0xBF: {
            const int bytes = code & 1 ? 2 : 1;
            const int reg = ModRM(bytes);
            UseReg(reg, 4);
            Is(TStInstrKind((code < 0xB8 ? ikZeroExtend : ikSignExtend) + bytes - 1));
            return KeepsStack();
        }
        default: return false;
    }
}

bool TDecoder::ReadFloat(int code) {
    const int reg = ModRM(4) & 7;
    const bool first = instr.Mem || instr.Disp == 0;    // st(0)
    const bool second = !instr.Mem && instr.Disp == 4;  // st(1)
    switch (code) {
        case 0xD8:
            if (!instr.Mem) return false;
            Is(reg == 2 ? ikFloatCompare : reg == 3 ? ikFloatComparePop : ikFloatArith, reg);
            return true;
        case 0xD9:
            if (!instr.Mem || reg == 1 || reg > 3) return false;
            Is(reg == 0 ? ikFloatLoad : reg == 2 ? ikFloatStore : ikFloatStorePop);
            return true;
        case 0xDB: Is(ikFloatLoadInt); return instr.Mem && reg == 0;
        case 0xDD: Is(ikFloatFree); return !instr.Mem && reg == 0 && first;
        case 0xDE:
            if (!second) return false;
            // The processor numbers these operations the other way round than those with memory.
            if (reg == 3)
                Is(ikFloatCompareBoth);
            else if (reg != 2)
                Is(ikFloatArithPop, reg < 2 ? reg : reg ^ 1);
            else
                return false;
            return true;
        case 0xDF:
            if (!instr.Mem) {
                Is(ikFloatStatus);
                return reg == 4 && first;
            }
            Is(ikFloatLoadInt2);
            return reg == 0;
        default: return false;
    }
}

bool BeginsWith(std::span<const TStInstr> chain, std::initializer_list<TStInstrKind> kinds) {
    return chain.size() >= kinds.size() && std::ranges::equal(chain.first(kinds.size()), kinds, {}, &TStInstr::Kind);
}

bool IsBranch(std::span<const TStInstr> chain) {
    constexpr quint8 ifZero = 4;
    const auto onAL = [](const TStInstr& i) { return !i.Mem && i.Disp == 0; };
    return BeginsWith(chain, {ikSetIf, ikTest, ikJumpIf}) && onAL(chain[0]) && onAL(chain[1]) && chain[1].Reg == 0 &&
           chain[2].Sub == ifZero;
}

// The kind of the chain's first instruction: one that stands for several, where there is such.
TStInstrKind FusedKind(std::span<const TStInstr> chain) {
    const auto absolute = [](const TStInstr& i) { return i.Mem && i.Base == NoRegister && i.Index == NoRegister; };
    if (IsBranch(chain)) return ikBranch;
    if (chain.size() < 2 || !absolute(chain[0]) || !absolute(chain[1])) return chain[0].Kind;
    if (BeginsWith(chain, {ikFloatLoad, ikFloatStorePop})) return ikFloatCopy;
    const bool compares = BeginsWith(chain, {ikFloatLoad, ikFloatComparePop, ikFloatStatus, ikFlagsFromStatus});
    return compares && IsBranch(chain.subspan(4)) ? ikFloatBranch : chain[0].Kind;
}

}  // namespace

void TLinkedCode::Decode() {
    TDecoder decoder(*this);
    Instrs = decoder.All();
    Loops = decoder.JumpsBack;
    Calls = std::ranges::find(Instrs, ikCall, &TStInstr::Kind) != Instrs.end();
    for (size_t n = 0; n < Instrs.size(); ++n) Instrs[n].Kind = FusedKind(std::span(Instrs).subspan(n));
}
