#include "st/machine.h"

#include "base/text.h"
#include "st/run.h"

namespace {

constexpr int StepsBetweenChecks = 10'000;  // instructions of loops until the watch is asked again

[[noreturn, gnu::noinline]] void RunFault(const char16_t* text) {
    throw EStFault(QString::fromUtf16(text));
}

// The processor's flags, kept as the two numbers that were compared last or as the bits of a float comparison.
class TFlags {
public:
    template <class T>
    void Compare(T x, T y) {
        // Signed and unsigned order both survive the extension of the sign.
        a = quint32(qint32(std::make_signed_t<T>(x))), b = quint32(qint32(std::make_signed_t<T>(y)));
        known = kCompared;
    }
    // Of a logical operation.
    template <class T>
    void Result(T r) {
        Compare<T>(r, 0);
    }
    template <class T>
    void Sum(T r) {
        Compare<T>(r, 0);
        known = kZeroAndSign;
    }
    void Bits(quint8 status) { bits = status, known = kBits; }

    bool Is(int condition) const {
        bool r = false;
        const int what = condition >> 1;
        if (known == kBits) {
            switch (what) {
                case 1: r = bits & 0x01; break;
                case 2: r = bits & 0x40; break;
                case 3: r = bits & 0x41; break;
                default: Unknown();
            }
        } else {
            if (known == kZeroAndSign && what != 2 && what != 4) Unknown();
            switch (what) {
                case 1: r = a < b; break;
                case 2: r = a == b; break;
                case 3: r = a <= b; break;
                case 4: r = qint32(a - b) < 0; break;
                case 6: r = qint32(a) < qint32(b); break;
                case 7: r = qint32(a) <= qint32(b); break;
                default: Unknown();
            }
        }
        return r != (condition & 1);
    }

private:
    [[noreturn]] static void Unknown() { RunFault(u"Неизвестная команда в коде калькулятора"); }
    enum { kCompared, kZeroAndSign, kBits } known = kCompared;
    quint32 a = 0, b = 0;
    quint8 bits = 0;
};

template <class T>
T Combine(int op, T a, T b, TFlags& flags) {
    T r = a;
    switch (op) {
        case arAdd:
            r = T(a + b);
            flags.Sum(r);
            return r;
        case arSub: flags.Compare(a, b); return T(a - b);
        case arCompare: flags.Compare(a, b); return a;
        case arAnd: r = a & b; break;
        case arOr: r = a | b; break;
        default: r = a ^ b;
    }
    flags.Result(r);
    return r;
}

long double Combine(int op, long double a, long double b) {
    switch (op) {
        case 0: return a + b;
        case 1: return a * b;
        case 4: return a - b;
        case 5: return b - a;
        case 6: return a / b;
        default: return b / a;
    }
}

// The x87's condition bits of a comparison, at the places of the carry, parity and zero flags.
template <class T>
quint8 Status(T a, T b) {
    return a > b ? 0 : a < b ? 0x01 : a == b ? 0x40 : 0x45;
}

}  // namespace

void TFloatStack::Fault() {
    RunFault(u"Слишком сложное вещественное выражение");
}

// Flattened, so that the state of the loop stays in registers; the slow paths are marked noinline.
[[gnu::flatten]] quint32 TRun::Execute(const TLinkedCode& program, TWatchedRun* watch) {
    const TStInstr* const first = program.Instrs.data();
    const TStInstr* at = first;
    quint8* const registers = reinterpret_cast<quint8*>(Registers);
    TFlags flags;
    quint8 status = 0;
    qint64 steps = StepsBetweenChecks;

    const auto reg = [&]<class T>(int offset, T) {
        T v;
        std::memcpy(&v, registers + offset, sizeof v);
        return v;
    };
    const auto setReg = [&]<class T>(int offset, T v) { std::memcpy(registers + offset, &v, sizeof v); };
    const auto place = [&](const TStInstr& i) {
        return quint32(i.Disp) + Registers[i.Base] + (Registers[i.Index] << i.Scale);
    };
    const auto get = [&]<class T>(const TStInstr& i, T) { return i.Mem ? Read<T>(place(i)) : reg(i.Disp, T()); };
    const auto set = [&]<class T>(const TStInstr& i, T v) { i.Mem ? Write<T>(place(i), v) : setReg(i.Disp, v); };
    // False when the watch ends the run. Only a jump back can make a program endless.
    const auto jump = [&](int to) {
        const TStInstr* const from = std::exchange(at, first + to);
        if (at >= from || (steps -= from - at) >= 0) [[likely]]
            return true;
        steps = StepsBetweenChecks;
        return !watch || watch->MayGoOn();
    };
    // The end of every condition: setcc al; test al, al; jz.
    const auto branch = [&](const TStInstr* chain) {
        const bool holds = flags.Is(chain[0].Sub);
        setReg(0, quint8(holds));
        flags.Result(quint8(holds));
        at = chain + 3;
        return holds || jump(chain[2].Imm);
    };

    for (;;) {
        const TStInstr& i = *at++;
        switch (i.Kind) {
            case ikFault: RunFault(u"Неизвестная команда в коде калькулятора");

#define SIZED(kind, code)  \
    case kind: {           \
        using T = quint8;  \
        code;              \
        break;             \
    }                      \
    case kind##2: {        \
        using T = quint16; \
        code;              \
        break;             \
    }                      \
    case kind##4: {        \
        using T = quint32; \
        code;              \
        break;             \
    }
                SIZED(ikLoad, setReg(i.Reg, get(i, T())))
                SIZED(ikStore, set(i, reg(i.Reg, T())))
                SIZED(ikStoreConst, set(i, T(i.Imm)))
                SIZED(ikArith, setReg(i.Reg, Combine(i.Sub, reg(i.Reg, T()), get(i, T()), flags)))
                SIZED(ikArithTo, if (const T r = Combine(i.Sub, get(i, T()), reg(i.Reg, T()), flags);
                                     i.Sub != arCompare) set(i, r))
                SIZED(ikArithConst,
                      if (const T r = Combine(i.Sub, get(i, T()), T(i.Imm), flags); i.Sub != arCompare) set(i, r))
                SIZED(ikTest, flags.Result(T(get(i, T()) & reg(i.Reg, T()))))
                SIZED(ikIncrease, const T r = T(get(i, T()) + T(i.Imm)); set(i, r); flags.Sum(r))
#undef SIZED

            case ikZeroExtend: setReg(i.Reg, quint32(get(i, quint8()))); break;
            case ikZeroExtend2: setReg(i.Reg, quint32(get(i, quint16()))); break;
            case ikSignExtend: setReg(i.Reg, qint32(get(i, qint8()))); break;
            case ikSignExtend2: setReg(i.Reg, qint32(get(i, qint16()))); break;
            case ikElement: Registers[1] = ElementAddress(Registers[1], Registers[0]); break;
            case ikNot: set(i, ~get(i, quint32())); break;
            case ikShiftLeft: {
                // Indexes of elements are all that is ever shifted.
                const qint64 r = qint64(get(i, qint32())) << i.Imm;
                if (r != qint32(r)) [[unlikely]]
                    IndexFault();
                set(i, qint32(r));
                break;
            }
            case ikMultiply: {
                const qint64 r = qint64(qint32(Registers[0])) * get(i, qint32());
                Registers[0] = quint32(r), Registers[2] = quint32(r >> 32);
                break;
            }
            case ikDivide: {
                const qint64 a = qint64(quint64(Registers[2]) << 32 | Registers[0]), b = get(i, qint32());
                if (b == 0) [[unlikely]]
                    RunFault(u"Деление на ноль");
                if (b == -1 && a == std::numeric_limits<qint64>::min()) [[unlikely]]
                    RunFault(u"Переполнение");
                const qint64 r = a / b;
                if (r != qint32(r)) [[unlikely]]
                    RunFault(u"Переполнение");
                Registers[0] = quint32(r), Registers[2] = quint32(a % b);
                break;
            }
            case ikExtendSign: Registers[2] = qint32(Registers[0]) < 0 ? 0xFFFFFFFF : 0; break;

            case ikPush: Push(get(i, quint32())); break;
            case ikPushConst: Push(quint32(i.Imm)); break;
            case ikPop: setReg(i.Reg, Pop()); break;
            case ikMoveStack: MoveStack(i.Imm); break;
            case ikJump:
                if (!jump(i.Imm)) return 0;
                break;
            case ikJumpIf:
                if (flags.Is(i.Sub) && !jump(i.Imm)) return 0;
                break;
            case ikCall:
                CallProcedure(i.Sub);
                if (!watch->MayGoOn()) return 0;
                break;
            case ikReturn:
                if (Registers[4] != StackTop) StackFault();
                return Registers[0];
            case ikSetIf: set(i, quint8(flags.Is(i.Sub))); break;
            case ikTestBit:
            case ikSetBit:
            case ikClearBit: {
                // A bit beyond the operand is one of its neighbours, which the cell will not show.
                const quint32 bit = reg(i.Reg, quint32());
                TStInstr word = i;
                if (i.Mem) word.Disp += (qint32(bit) >> 5) * 4;
                const quint32 mask = 1u << (bit & 31), v = get(word, quint32());
                flags.Bits(v & mask ? 0x01 : 0);
                if (i.Kind != ikTestBit) set(word, i.Kind == ikSetBit ? v | mask : v & ~mask);
                break;
            }

            case ikFloatLoad: Floats.Push(get(i, float())); break;
            case ikFloatLoadInt: Floats.Push(get(i, qint32())); break;
            case ikFloatLoadInt2: Floats.Push(get(i, qint16())); break;
            case ikFloatStore: set(i, float(Floats.Top())); break;
            case ikFloatStorePop: set(i, float(Floats.Pop())); break;
            case ikFloatArith: {
                long double& top = Floats.Top();
                top = Combine(i.Sub, top, get(i, float()));
                break;
            }
            case ikFloatArithPop: {
                const long double top = Floats.Pop();
                long double& below = Floats.Top();
                below = Combine(i.Sub, below, top);
                break;
            }
            case ikFloatCompare: status = Status<long double>(Floats.Top(), get(i, float())); break;
            case ikFloatComparePop: status = Status<long double>(Floats.Pop(), get(i, float())); break;
            case ikFloatCompareBoth: {
                const long double top = Floats.Pop();
                status = Status(top, Floats.Pop());
                break;
            }
            case ikFloatFree: Floats.Free(); break;
            case ikFloatStatus:
                setReg(0, quint16(status << 8));
                if (at->Kind != ikFlagsFromStatus) break;
                flags.Bits(status);  // every comparison goes on like this
                ++at;
                break;
            case ikFlagsFromStatus: flags.Bits(reg(1, quint8())); break;

            case ikBranch:
                if (!branch(&i)) return 0;
                break;
            case ikFloatBranch: {
                const float left = Read<float>(quint32(i.Disp));
                Floats.PassThrough();
                status = Status(left, Read<float>(quint32(at->Disp)));
                setReg(1, status);
                flags.Bits(status);
                if (!branch(&i + 4)) return 0;
                break;
            }
            case ikFloatCopy: {
                const float v = Read<float>(quint32(i.Disp));
                Floats.PassThrough();
                Write(quint32(at++->Disp), v);
                break;
            }
        }
    }
}

quint32 RunProgram(const TLinkedCode& program, std::span<const TTarget> params) {
    TRun run(program, params);
    if (!program.Calls && !program.Loops) return run.Execute(program, nullptr);
    TWatchedRun watch(program);
    return watch.MayBegin() ? run.Execute(program, &watch) : 0;
}
