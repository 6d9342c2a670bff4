// What the judges of both targets share: an emulated processor and the world in its memory.
#pragma once

#include <cmath>
#include <unicorn/unicorn.h>

#include "base/text.h"
#include "st/judges.h"

inline void Check(uc_err e) {
    Assert(e == UC_ERR_OK, QString::fromLatin1(uc_strerror(e)));
}

// Memory and registers of an emulated processor. Every address is a linear one.
class TProcessor {
public:
    // To make one takes longer than any program: each mode has one, which begins afresh.
    static TProcessor& Fresh(uc_mode mode) {
        static TProcessor wide(UC_MODE_32), narrow(UC_MODE_16);
        TProcessor& cpu = mode == UC_MODE_32 ? wide : narrow;
        Check(uc_context_restore(cpu.uc, cpu.start));
        Check(uc_ctl_remove_cache(cpu.uc, 0, MemorySize));
        return cpu;
    }

    template <class T>
    T Get(quint32 at) {
        T v;
        Check(uc_mem_read(uc, at, &v, sizeof v));
        return v;
    }
    template <class T>
    void Put(quint32 at, std::type_identity_t<T> v) {
        Check(uc_mem_write(uc, at, &v, sizeof v));
    }
    QByteArray Bytes(quint32 at, int n) {
        QByteArray b(n, 0);
        Check(uc_mem_read(uc, at, b.data(), size_t(n)));
        return b;
    }
    void Write(quint32 at, const QByteArray& b) { Check(uc_mem_write(uc, at, b.constData(), size_t(b.size()))); }
    quint32 Reg(int reg) {
        quint32 v = 0;
        Check(uc_reg_read(uc, reg, &v));
        return v;
    }
    void SetReg(int reg, quint32 v) { Check(uc_reg_write(uc, reg, &v)); }
    void Run(quint32 from) { Check(uc_emu_start(uc, from, 0xFFFFFFFF, 0, 50'000'000)); }

private:
    static constexpr quint64 MemorySize = 0x400000;

    explicit TProcessor(uc_mode mode) {
        Check(uc_open(UC_ARCH_X86, mode, &uc));
        Check(uc_mem_map(uc, 0, MemorySize, UC_PROT_ALL));
        Check(uc_context_alloc(uc, &start));
        Check(uc_context_save(uc, start));
    }

    uc_engine* uc = nullptr;
    uc_context* start = nullptr;
};

// The world in the processor's memory: a place a parameter, a vector block with the place of its elements, texts. What
// is an address and what a text differs between the two targets.
class TJudge {
public:
    virtual ~TJudge() = default;

protected:
    static constexpr quint32 Cells = 0x30000, CellSize = 0x110, Blocks = 0x40000, Elements = 0x50000, BlockSize = 0x100;

    TJudge(uc_mode mode, int elementsAt, bool real48)
        : cpu(TProcessor::Fresh(mode)), elementsAt(elementsAt), real48(real48), textVectors(mode == UC_MODE_32) {}

    virtual void PutAddress(quint32 at, quint32 linear) = 0;
    virtual void PutText(quint32 at, const QByteArray& text) = 0;
    virtual QByteArray GetText(quint32 at) = 0;

    void Load(const TWorld& world) {
        for (int p = 0; p < VarCount; ++p) {
            if (p < vFloats) {
                places.push_back(Cells + quint32(p) * CellSize);
                LoadValue(places.back(), world[size_t(p)], VarKinds[p]);
            } else {
                places.push_back(LoadVector(world[size_t(p)], VarKinds[p], InnerKind(p)));
            }
        }
    }
    void Save(TWorld& world, TSTType kind) {
        quint32 next = 0;
        for (int p = 0; p < VarCount; ++p)
            if (p >= vFloats)
                SaveVector(world[size_t(p)], VarKinds[p], InnerKind(p), next);
            else if (p != vResult || kind == stFloat)
                SaveValue(places[size_t(p)], world[size_t(p)], VarKinds[p]);
        if (kind == stBoolean) world[vResult].Int = cpu.Get<quint8>(places[vResult]);
        if (kind == stRelayList) world[vResult].Int = cpu.Reg(UC_X86_REG_EAX) & 0xFF;
    }

    // Arguments by reference are linear addresses.
    struct TCall final : TCollectedCall {
        TCall(const TStRow& row, TProcessor& cpu) : TCollectedCall(row), cpu(cpu) {}
        quint32 Load(int i, int bytes) override {
            const quint32 v = cpu.Get<quint32>(quint32(Values[size_t(i - 1)].Int));
            return bytes == 4 ? v : v & ((1u << 8 * bytes) - 1);
        }
        void Store(int i, int bytes, quint32 v) override {
            cpu.Write(quint32(Values[size_t(i - 1)].Int), QByteArray(reinterpret_cast<const char*>(&v), bytes));
        }
        TProcessor& cpu;
    };

    TProcessor& cpu;
    std::vector<quint32> places;

    long double Float48(quint32 at) {
        const quint64 raw = cpu.Get<quint32>(at) | quint64(cpu.Get<quint16>(at + 4)) << 32;
        if ((raw & 0xFF) == 0) return 0;
        const long double v =
            std::ldexp(1 + std::ldexp((long double)(raw >> 8 & 0x7FFFFFFFFF), -39), int(raw & 0xFF) - 129);
        return raw >> 47 ? -v : v;
    }
    void PutFloat48(quint32 at, long double v) {
        quint64 raw = 0;
        if (v != 0) {
            int exponent = 0;
            const long double mantissa = std::frexp(std::fabs(v), &exponent) * 2 - 1;
            raw = quint64(exponent + 128) | quint64(std::ldexp(mantissa, 39)) << 8 | quint64(v < 0) << 47;
        }
        cpu.Put<quint32>(at, quint32(raw));
        cpu.Put<quint16>(at + 4, quint16(raw >> 32));
    }

private:
    // Controllers have no vectors of texts, and those without x87 no agreed place for a float behind the first.
    bool Has(TStorage kind, size_t i) const {
        return kind == fdtStr ? textVectors : kind != fdtFloat || !real48 || i == 0;
    }
    int Step(TStorage kind) const { return kind == fdtBool ? 1 : kind == fdtInt ? 2 : 4; }

    void LoadValue(quint32 at, const TTestParam& v, TStorage kind) {
        if (kind == fdtStr)
            PutText(at, v.Str);
        else if (kind != fdtFloat)
            cpu.Put<qint32>(at, v.Int);
        else if (real48)
            PutFloat48(at, v.Float);
        else
            cpu.Put<float>(at, v.Float);
    }
    void SaveValue(quint32 at, TTestParam& v, TStorage kind) {
        switch (kind) {
            case fdtBool:
            case fdtByte: v.Int = cpu.Get<quint8>(at); break;
            case fdtInt: v.Int = cpu.Get<qint16>(at); break;
            case fdtWord: v.Int = cpu.Get<quint16>(at); break;
            case fdtLong: v.Int = cpu.Get<qint32>(at); break;
            case fdtFloat: v.Float = real48 ? double(Float48(at)) : cpu.Get<float>(at); break;
            default: v.Str = GetText(at);
        }
    }
    quint32 LoadVector(const TTestParam& v, TStorage kind, TStorage inner) {
        const quint32 number = blocks++, block = Blocks + number * BlockSize, data = Elements + number * BlockSize;
        PutAddress(block + quint32(elementsAt), data);
        for (size_t i = 0; i < v.Items.size(); ++i) {
            const quint32 at = data + quint32(i) * quint32(Step(kind));
            if (kind == fdtFB)
                PutAddress(at, LoadVector(v.Items[i], inner, fdtUnknown));
            else if (Has(kind, i))
                LoadValue(at, v.Items[i], kind);
        }
        return block;
    }
    void SaveVector(TTestParam& v, TStorage kind, TStorage inner, quint32& next) {
        const quint32 data = Elements + next++ * BlockSize;
        for (size_t i = 0; i < v.Items.size(); ++i) {
            if (kind == fdtFB)
                SaveVector(v.Items[i], inner, fdtUnknown, next);
            else if (Has(kind, i))
                SaveValue(data + quint32(i) * quint32(Step(kind)), v.Items[i], kind);
        }
    }

    int elementsAt;
    bool real48, textVectors;
    quint32 blocks = 0;
};
