#include "base/text.h"
#include "st/unicorn_judge.h"

namespace {

class TJudge16 final : TJudge {
public:
    explicit TJudge16(bool real48) : TJudge(UC_MODE_16, ElementsAt, real48), real48(real48) {}

    void Run(const TMachineCode& made, TSTType kind, TWorld& world) {
        Load(world);
        cpu.Write(Code, made.Code);
        cpu.Write(Procedures, QByteArray(StSlotCount * 16, '\xF4'));
        cpu.Write(ReturnFloat, QByteArray::fromHex("2ED9060007 2EFF2E0407"));
        cpu.Write(Exit, "\xF4");
        Link(made);
        for (int p = 0; p < VarCount; ++p) PutAddress(Table + quint32(p) * 4, places[size_t(p)]);

        cpu.SetReg(UC_X86_REG_DX, Table >> 4);
        cpu.SetReg(UC_X86_REG_AX, Table & 15);
        cpu.SetReg(UC_X86_REG_SS, Stack >> 4);
        cpu.SetReg(UC_X86_REG_SP, StackTop);
        cpu.SetReg(UC_X86_REG_DS, 0x1234);
        cpu.SetReg(UC_X86_REG_BP, 0x5678);
        Push(Exit >> 4);
        Push(0);
        cpu.SetReg(UC_X86_REG_CS, Code >> 4);
        for (quint32 at = Code;;) {
            cpu.Run(at);
            const quint32 stop = Reg(UC_X86_REG_CS) * 16 + Reg(UC_X86_REG_IP) - 1;
            if (stop == Exit) break;
            Assert(stop >= Procedures && stop < Procedures + StSlotCount * 16, u"stopped outside every procedure"_s);
            at = Call(int(stop - Procedures) / 16);
        }
        Assert(Reg(UC_X86_REG_SP) == StackTop, u"stack"_s);
        Assert(Reg(UC_X86_REG_DS) == 0x1234 && Reg(UC_X86_REG_BP) == 0x5678, u"registers"_s);
        Save(world, kind);
    }

private:
    // The table of a controller without x87 always lies at offset 4 of its segment.
    static constexpr quint32 Code = 0x10000, Table = 0x20004, Exit = 0x21000, Procedures = 0x28000,
                             ReturnFloat = Procedures + 0x680, Scratch = Procedures + 0x700, Stack = 0x70000,
                             StackTop = 0xFF00;
    static constexpr int ElementsAt = 0x20;

    void Link(const TMachineCode& made) {
        TByteReader in(made.Links);
        const quint32 length = in.U16();
        while (!in.AtEnd()) {
            const int what = in.Get<qint16>();
            const quint32 site = in.U16();
            if (what == 256 + slElements) {
                cpu.Put<quint16>(Code + site, ElementsAt);
            } else if (what >= 256) {
                cpu.Put<quint16>(Code + site, quint16((what - 256) * 16));
                cpu.Put<quint16>(Code + site + 2, Procedures >> 4);
            } else if (what >= 0) {
                PutAddress(Code + length + site, places[size_t(what)]);
            } else {
                cpu.Put<quint16>(Code + site, quint16(int(length) + (-what - 1) * (real48 ? 6 : 4)));
            }
        }
    }

    void PutAddress(quint32 at, quint32 linear) override {
        cpu.Put<quint16>(at, linear & 15);
        cpu.Put<quint16>(at + 2, quint16(linear >> 4));
    }
    void PutText(quint32 at, const QByteArray& text) override { cpu.Write(at, char(text.size()) + text); }
    QByteArray GetText(quint32 at) override { return cpu.Bytes(at + 1, cpu.Get<quint8>(at)); }

    quint32 Reg(int reg) { return cpu.Reg(reg) & 0xFFFF; }
    void Push(quint32 v) {
        cpu.SetReg(UC_X86_REG_SP, Reg(UC_X86_REG_SP) - 2);
        cpu.Put<quint16>(Stack + Reg(UC_X86_REG_SP), quint16(v));
    }
    quint32 Pop() {
        const quint32 sp = Reg(UC_X86_REG_SP);
        cpu.SetReg(UC_X86_REG_SP, sp + 2);
        return cpu.Get<quint16>(Stack + sp);
    }
    quint32 PopAddress() {
        const quint32 offset = Pop();
        return offset + Pop() * 16;
    }

    // The 6-byte floats of a controller without x87, on its machine stack.
    void FloatRoutine(int slot) {
        const quint32 top = Stack + Reg(UC_X86_REG_SP);
        if (slot == 0) return PutFloat48(top, cpu.Get<qint32>(top));
        const long double b = Float48(top), a = Float48(top + 6);
        cpu.SetReg(UC_X86_REG_SP, Reg(UC_X86_REG_SP) + (slot == 5 ? 12 : 6));
        switch (slot) {
            case 1: PutFloat48(top + 6, RoundTo48(a + b)); break;
            case 2: PutFloat48(top + 6, RoundTo48(a - b)); break;
            case 3: PutFloat48(top + 6, RoundTo48(a * b)); break;
            case 4: PutFloat48(top + 6, RoundTo48(a / b)); break;
            default: cpu.SetReg(UC_X86_REG_AX, a < b ? 0xFFFF : a > b);
        }
    }

    // Does the work of a procedure and answers where the code goes on.
    quint32 Call(int slot) {
        const quint32 offset = Pop(), segment = Pop(), back = segment * 16 + offset;
        for (int reg :
             {UC_X86_REG_AX, UC_X86_REG_BX, UC_X86_REG_CX, UC_X86_REG_DX, UC_X86_REG_SI, UC_X86_REG_DI, UC_X86_REG_ES})
            cpu.SetReg(reg, 0xDEAD);
        cpu.SetReg(UC_X86_REG_CS, segment);
        if (slot <= 5) {
            FloatRoutine(slot);
            return back;
        }
        Assert(Reg(UC_X86_REG_DS) == 0x1234, u"data segment of the caller"_s);
        const TStRow& row = *FindStSlot(slot);
        TCall call(row, cpu);
        for (size_t i = row.Params.size(); i-- > 0;) {
            const TStParam& p = row.Params[i];
            TCollectedCall::TValue& v = call.Values[i];
            if (p.Mode == pmRef) {
                v.Int = qint32(PopAddress());
            } else if (p.Kind == rkFloat) {
                const quint32 low = Pop();
                v.Float = std::bit_cast<float>(low | Pop() << 16);
            } else if (p.Kind == rkStr) {
                v.Str = GetText(PopAddress());
            } else {
                v.Int = qint16(Pop());
            }
        }
        row.Run(call);
        if (row.Result == rkInt || row.Result == rkBool) cpu.SetReg(UC_X86_REG_AX, quint32(call.Result.Int) & 0xFFFF);
        if (row.Result != rkFloat) return back;
        if (real48) {
            PutFloat48(Scratch, call.Result.Float);
            cpu.SetReg(UC_X86_REG_AX, cpu.Get<quint16>(Scratch));
            cpu.SetReg(UC_X86_REG_BX, cpu.Get<quint16>(Scratch + 2));
            cpu.SetReg(UC_X86_REG_DX, cpu.Get<quint16>(Scratch + 4));
            return back;
        }
        cpu.Put<float>(Scratch, float(call.Result.Float));
        cpu.Put<quint16>(Scratch + 4, quint16(offset));
        cpu.Put<quint16>(Scratch + 6, quint16(segment));
        cpu.SetReg(UC_X86_REG_CS, Procedures >> 4);
        return ReturnFloat;
    }

    bool real48;
};

}  // namespace

void RunOnJudge16(const TMachineCode& code, TSTType kind, bool real48, TWorld& world) {
    TJudge16(real48).Run(code, kind, world);
}
