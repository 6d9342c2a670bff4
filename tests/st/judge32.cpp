#include <set>

#include "base/text.h"
#include "st/unicorn_judge.h"

namespace {

class TJudge32 final : TJudge {
public:
    TJudge32() : TJudge(UC_MODE_32, 64, false) {}

    void Run(const TMachineCode& made, TSTType kind, TWorld& world) {
        Load(world);
        cpu.Write(Code, made.Code);
        for (int s = 0; s < StSlotCount; ++s) {
            const TStRow* row = FindStSlot(s);
            const bool floatInRegister = row && !row->Params.empty() && row->Params[0].Mode == pmFloatReg;
            cpu.Write(Procedures + quint32(s) * 16, floatInRegister ? QByteArray::fromHex("D91D00200200F4") : "\xF4");
        }
        cpu.Write(ReturnFloat, QByteArray::fromHex("D90500200200FF2504200200"));
        Link(made);
        for (int p = 0; p < VarCount; ++p) cpu.Put<quint32>(Table + quint32(p) * 4, places[size_t(p)]);
        cpu.SetReg(UC_X86_REG_EAX, Table);
        cpu.SetReg(UC_X86_REG_ESP, Stack);
        for (int reg : Kept) cpu.SetReg(reg, 0x1234);
        Push(Exit);
        cpu.Write(Exit, "\xF4");
        for (quint32 at = Code;;) {
            cpu.Run(at);
            const quint32 stop = cpu.Reg(UC_X86_REG_EIP) - 1;
            if (stop == Exit) break;
            Assert(stop >= Procedures && stop < Procedures + StSlotCount * 16, u"stopped outside every procedure"_s);
            at = Call(int(stop - Procedures) / 16);
        }
        Assert(cpu.Reg(UC_X86_REG_ESP) == Stack, u"stack"_s);
        for (int reg : Kept) Assert(cpu.Reg(reg) == 0x1234, u"registers"_s);
        CheckTexts(made);
        Save(world, kind);
    }

private:
    static constexpr quint32 Code = 0x10000, Table = 0x20000, Exit = 0x21000, ReturnFloat = 0x21010, Scratch = 0x22000,
                             Procedures = 0x28000, Stack = 0x80000, Heap = 0x100000;
    static constexpr int Kept[] = {UC_X86_REG_EBX, UC_X86_REG_ESI, UC_X86_REG_EDI, UC_X86_REG_EBP};

    void Link(const TMachineCode& made) {
        TByteReader in(made.Links);
        const quint32 length = in.U16();
        while (!in.AtEnd()) {
            const int what = in.Get<qint16>();
            const quint32 site = Code + in.U16();
            if (what == 256 + slElements)
                cpu.Put<quint32>(site, 64);
            else if (what >= 256)
                cpu.Put<quint32>(site, Procedures + quint32(what - 256) * 16 - site - 4);
            else if (what >= 0)
                cpu.Put<quint32>(site, places[size_t(what)]);
            else if (what >= -255)
                cpu.Put<quint32>(site, Code + length + quint32(-what - 1) * 4);
            else
                PutText(Code + length + quint32(-what - 256) * 4, cpu.Bytes(site + 1, cpu.Get<quint8>(site)));
        }
    }

    // A processor frees no text by itself: each that the program has built must be released on every way through it.
    void CheckTexts(const TMachineCode& made) {
        TByteReader in(made.Links);
        const quint32 data = in.U16();
        quint32 end = quint32(made.Code.size());
        std::set<quint32> constants;
        while (!in.AtEnd()) {
            const int what = in.Get<qint16>();
            const quint32 site = in.U16();
            if (what > -256) continue;
            constants.insert(data + quint32(-what - 256) * 4);
            end = std::min(end, site);
        }
        for (quint32 slot = data; slot < end; slot += 4)
            Assert(constants.contains(slot) || cpu.Bytes(Code + slot, 4) == made.Code.sliced(slot, 4), u"text left"_s);
    }

    void PutAddress(quint32 at, quint32 linear) override { cpu.Put<quint32>(at, linear); }
    // A text is the address of its characters, the length stands before them; a new place for every value.
    void PutText(quint32 at, const QByteArray& text) override {
        cpu.Put<quint32>(heap, quint32(text.size()));
        cpu.Write(heap + 4, text);
        cpu.Put<quint32>(at, text.isEmpty() ? 0 : heap + 4);
        heap += quint32(text.size() + 8) & ~3u;
        Assert(heap < 0x3F0000, u"endless"_s);
    }
    QByteArray TextOf(quint32 value) {
        return value ? cpu.Bytes(value, int(cpu.Get<quint32>(value - 4))) : QByteArray();
    }
    QByteArray GetText(quint32 at) override { return TextOf(cpu.Get<quint32>(at)); }

    void Push(quint32 v) {
        cpu.SetReg(UC_X86_REG_ESP, cpu.Reg(UC_X86_REG_ESP) - 4);
        cpu.Put<quint32>(cpu.Reg(UC_X86_REG_ESP), v);
    }
    quint32 Pop() {
        const quint32 esp = cpu.Reg(UC_X86_REG_ESP);
        cpu.SetReg(UC_X86_REG_ESP, esp + 4);
        return cpu.Get<quint32>(esp);
    }

    // Does the work of a procedure and answers where the code goes on.
    quint32 Call(int slot) {
        const quint32 back = Pop(), eax = cpu.Reg(UC_X86_REG_EAX), edx = cpu.Reg(UC_X86_REG_EDX),
                      ecx = cpu.Reg(UC_X86_REG_ECX);
        cpu.SetReg(UC_X86_REG_EDX, 0xDEAD), cpu.SetReg(UC_X86_REG_ECX, 0xDEAD), cpu.SetReg(UC_X86_REG_EAX, 0xDEAD);
        switch (slot) {
            case slAssign: PutText(eax, TextOf(edx)); return back;
            case slConcat: PutText(eax, TextOf(edx) + TextOf(ecx)); return back;
            case slClear: cpu.Put<quint32>(eax, 0); return back;
            case slUnique:
                PutText(eax, TextOf(cpu.Get<quint32>(eax)));
                cpu.SetReg(UC_X86_REG_EAX, cpu.Get<quint32>(eax));
                return back;
            default: break;
        }
        const TStRow& row = *FindStSlot(slot);
        TCall call(row, cpu);
        std::vector<quint32> registers{ecx, edx, eax};
        std::vector<size_t> stacked;
        for (size_t i = 0; i < row.Params.size(); ++i) {
            if (row.Params[i].Mode == pmFloatReg) {
                call.Values[i].Float = double(cpu.Get<float>(Scratch));
            } else if (!row.Params[i].IsFloatValue() && !registers.empty()) {
                call.Values[i].Int = qint32(registers.back());
                registers.pop_back();
            } else {
                stacked.push_back(i);
            }
        }
        for (; !stacked.empty(); stacked.pop_back()) call.Values[stacked.back()].Int = qint32(Pop());
        for (size_t i = 0; i < row.Params.size(); ++i) {
            TCollectedCall::TValue& v = call.Values[i];
            if (row.Params[i].Mode == pmValue && row.Params[i].Kind == rkFloat) v.Float = std::bit_cast<float>(v.Int);
            if (row.Params[i].Mode == pmValue && row.Params[i].Kind == rkStr) v.Str = TextOf(quint32(v.Int));
        }
        row.Run(call);
        if (row.Result == rkStr) PutText(registers.back(), call.Result.Str);
        if (row.Result == rkInt || row.Result == rkBool) cpu.SetReg(UC_X86_REG_EAX, quint32(call.Result.Int));
        if (row.Result != rkFloat) return back;
        cpu.Put<float>(Scratch, float(call.Result.Float));
        cpu.Put<quint32>(Scratch + 4, back);
        return ReturnFloat;
    }

    quint32 heap = Heap;
};

}  // namespace

void RunOnJudge32(const TMachineCode& code, TSTType kind, TWorld& world) {
    TJudge32().Run(code, kind, world);
}
