// Calls from compiled code to native procedures. The first three arguments that are not floats by value come in EAX,
// EDX and ECX, the others on the machine stack in their order; the called side removes them.
#include "base/format.h"
#include "engine/registry.h"
#include "st/run.h"

namespace {

constexpr int RegisterOrder[3] = {0, 2, 1};  // EAX, EDX, ECX in the register file

class TNativeCall final : public TStCall {
public:
    TNativeCall(TRun& run, const TStRow& row) : run(run), row(row) {
        const int n = int(row.Params.size());
        int inRegisters = 0, onStack = 0;
        for (int i = 0; i < n; ++i) {
            const TStParam& p = row.Params[size_t(i)];
            if (p.Mode == pmFloatReg) {
                floats[i] = double(run.Floats.Pop());
            } else if (!p.IsFloatValue() && inRegisters < 3) {
                values[i] = run.Registers[RegisterOrder[inRegisters++]];
            } else {
                stacked[onStack++] = i;
            }
        }
        while (onStack > 0) values[stacked[--onStack]] = run.Pop();
        for (int i = 0; i < n; ++i)
            if (row.Params[size_t(i)].Mode == pmValue && row.Params[size_t(i)].Kind == rkFloat)
                floats[i] = std::bit_cast<float>(values[i]);
        if (row.Result == rkStr) {
            Assert(inRegisters < 3);
            textResult = run.Registers[RegisterOrder[inRegisters]];
        }
    }

    TFB* FB(int i) override {
        TFB* fb = BlockBehind(run.CellAt(Value(i)));
        // The procedure relies on what it asked for, whatever the code was compiled from.
        const TStParam& p = Param(i);
        if (fb && (p.FBKind || p.FBType) && !FBMatchesKindType(*fb, p.FBKind, p.FBType))
            throw EStFault(Format(u"В ST-процедуру %s передан ФБ неверного типа", row.Name));
        return fb;
    }
    TTarget Cell(int i) override { return run.CellAt(Value(i)); }
    qint32 Int(int i) override {
        const quint32 v = Value(i);
        if (Param(i).Mode != pmRef) return Param(i).Kind == rkBool ? qint32(v & 0xFF) : qint32(v);
        switch (Width(i)) {
            case 1: return run.Read<quint8>(v);
            case 2: return Param(i).Kind == rkWord ? run.Read<quint16>(v) : run.Read<qint16>(v);
            default: return run.Read<qint32>(v);
        }
    }
    double Float(int i) override { return Param(i).Mode == pmRef ? double(run.Read<float>(Value(i))) : floats[i - 1]; }
    QString Str(int i) override { return run.Text(Param(i).Mode == pmRef ? run.Read<quint32>(Value(i)) : Value(i)); }
    void SetInt(int i, qint32 v) override { run.WriteBytes(Value(i), Width(i), quint32(v)); }
    void SetFloat(int i, float v) override { run.Write(Value(i), v); }
    void SetStr(int i, const QString& v) override { run.SetText(Value(i), v); }
    quint32 Bytes(int i, int count) override { return run.ReadBytes(Value(i), count); }
    void SetBytes(int i, int count, quint32 v) override { run.WriteBytes(Value(i), count, v); }

    void Ret(qint32 v) override { run.Registers[0] = quint32(v); }
    void RetFloat(double v) override { run.Floats.Push(v); }
    void RetStr(const QString& v) override { run.SetText(textResult, v); }
    void RetFB(const TTarget& what) override { run.Registers[0] = run.ObjectAddress(what); }

private:
    const TStParam& Param(int i) const { return row.Params.at(size_t(i - 1)); }
    quint32 Value(int i) const { return Assert(i > 0 && i <= int(row.Params.size())), values[i - 1]; }
    int Width(int i) const {
        const TRefKind kind = Param(i).Kind;
        return kind == rkBool || kind == rkBoolIn || kind == rkBoolOut || kind == rkByte ? 1
               : kind == rkWord || kind == rkInt                                         ? 2
                                                                                         : 4;
    }

    TRun& run;
    const TStRow& row;
    quint32 values[17] = {};
    double floats[17] = {};
    int stacked[17];
    quint32 textResult = 0;
};

}  // namespace

void TRun::CallProcedure(int slot) {
    switch (slot) {
        case slAssign: SetText(Registers[0], Text(Registers[2])); return;
        case slConcat: SetText(Registers[0], Text(Registers[2]) + Text(Registers[1])); return;
        case slClear: SetText(Registers[0], {}); return;
        case slUnique: Registers[0] = OpenText(Registers[0]); return;
        default: break;
    }
    const TStRow* row = FindStSlot(slot);
    Assert(row && row->Run && row->Params.size() <= 17);
    TNativeCall call(*this, *row);
    row->Run(call);
}
