#include "st/world.h"

#include <cmath>
#include <random>

#include "base/format.h"
#include "base/text.h"

TWorld MakeWorld(quint32 seed) {
    std::mt19937 random(seed);
    const auto number = [&](int most) { return int(random() % quint32(2 * most + 1)) - most; };
    const auto value = [&](TStorage kind) {
        TTestParam v;
        switch (kind) {
            case fdtBool: v.Int = random() & 1; break;
            case fdtByte: v.Int = random() & 0xFF; break;
            case fdtFloat: v.Float = float(number(40)) / 4; break;
            case fdtStr:
                for (int n = int(random() % 6) + 4; n > 0; --n) v.Str += "ab\xC0\xFFxyz09 "[random() % 10];
                break;
            case fdtWord: v.Int = random() & 0xFFFF; break;
            default: v.Int = random() % 8 ? number(50) : number(32767);
        }
        return v;
    };
    const auto vector = [&](TStorage kind) {
        TTestParam v;
        for (int i = 0; i < ElementCount; ++i) v.Items.push_back(value(kind));
        return v;
    };
    TWorld world;
    for (int p = 0; p < VarCount; ++p) {
        if (p < vFloats) {
            world.push_back(value(VarKinds[p]));
        } else if (VarKinds[p] != fdtFB) {
            world.push_back(vector(VarKinds[p]));
        } else {
            TTestParam outer;
            for (int i = 0; i < ElementCount; ++i) outer.Items.push_back(vector(InnerKind(p)));
            world.push_back(outer);
        }
    }
    world[vPair].Int = qint32(random() & 0x0101);
    return world;
}

QString StateText(const TWorld& world) {
    QString s;
    for (size_t p = 0; p < world.size(); ++p) {
        const TTestParam& v = world[p];
        s += Format(u"%d=%d,%s,%s ", int(p), v.Int, std::isnan(v.Float) ? u"nan"_s : QString::number(v.Float, 'g', 17),
                    From1251(v.Str));
        if (!v.Items.empty()) s += u'(' + StateText(v.Items) + u')';
    }
    return s;
}

std::vector<TStRow> WorldProcedures() {
    const auto value = [](TRefKind kind) { return TStParam{.Kind = kind, .Mode = pmValue}; };
    const auto variable = [](TRefKind kind) { return TStParam{.Kind = kind}; };
    std::vector<TStRow> rows;
    const auto add = [&](int slot, const char* name, TRefKind result, std::vector<TStParam> params,
                         void (*run)(TStCall&)) {
        const bool both = slot != tsJoin && slot != tsRoot;
        rows.push_back({.Slot = quint8(slot),
                        .Name = QString::fromLatin1(name),
                        .Module = both ? u"QXSTWorld"_s : u"QXSTWorld/"_s,
                        .Result = result,
                        .Params = std::move(params),
                        .Run = run});
    };
    add(tsMix, "Mix", rkInt, {value(rkInt), value(rkInt)},
        [](TStCall& c) { c.Ret(qint32(qint64(c.Int(1)) * 3 - c.Int(2))); });
    add(tsScale, "Scale", rkFloat, {value(rkFloat), variable(rkInt)}, [](TStCall& c) {
        c.SetInt(2, (c.Int(2) + 1) % 1000);
        c.RetFloat(float(c.Float(1) / 2 + 1));
    });
    add(tsFive, "Five", rkNone, {value(rkBool), variable(rkLong), value(rkInt), variable(rkInt), value(rkInt)},
        [](TStCall& c) {
            c.SetInt(2, c.Bool(1) ? c.Int(3) : c.Int(5));
            c.SetInt(4, c.Int(3) & c.Int(5));
        });
    add(tsEqual, "Equal", rkBool, {value(rkStr), value(rkStr)}, [](TStCall& c) { c.Ret(c.Str(1) == c.Str(2)); });
    add(tsJoin, "Join", rkStr, {value(rkStr), value(rkInt)},
        [](TStCall& c) { c.RetStr(c.Str(1).left(6) + QString::number(c.Int(2) & 7)); });
    add(tsRoot, "Root", rkFloat, {{.Kind = rkFloat, .Mode = pmFloatReg}},
        [](TStCall& c) { c.RetFloat(float(std::sqrt(std::fabs(float(c.Float(1)))))); });
    add(tsShare, "Share", rkFloat, {value(rkInt)}, [](TStCall& c) { c.RetFloat(double(c.Int(1)) / 4); });
    add(tsBump, "Bump", rkNone, {variable(rkByte)}, [](TStCall& c) { c.SetInt(1, 'a' + (c.Int(1) & 15)); });
    return rows;
}

int TCollectedCall::Width(int i) const {
    const TRefKind kind = row.Params[size_t(i - 1)].Kind;
    return kind == rkByte ? 1 : kind == rkInt ? 2 : 4;
}

qint32 TCollectedCall::Int(int i) {
    if (row.Params[size_t(i - 1)].Mode != pmRef) return Values[size_t(i - 1)].Int;
    const quint32 v = Load(i, Width(i));
    return Width(i) == 2 ? qint16(v) : qint32(v);
}

QString TCollectedCall::Str(int i) {
    return From1251(Values[size_t(i - 1)].Str);
}
void TCollectedCall::RetStr(const QString& v) {
    Result.Str = To1251(v);
}

TICEvaluator::TResult CallProcedure(int slot, std::vector<TICEvaluator::TArg>& args) {
    struct TCall final : TCollectedCall {
        TCall(const TStRow& row, std::vector<TICEvaluator::TArg>& args) : TCollectedCall(row), args(args) {
            for (size_t i = 0; i < args.size(); ++i) Values[i] = {args[i].Int, args[i].Float, args[i].Str};
        }
        quint32 Load(int i, int) override {
            const TICEvaluator::TArg& a = args[size_t(i - 1)];
            return a.Char ? quint8(a.Ref->Str[a.Char - 1]) : quint32(a.Ref->Int);
        }
        void Store(int i, int bytes, quint32 v) override {
            const TICEvaluator::TArg& a = args[size_t(i - 1)];
            if (a.Char)
                a.Ref->Str[a.Char - 1] = char(v);
            else
                a.Ref->Int = bytes == 1 ? quint8(v) : bytes == 2 ? qint16(v) : qint32(v);
        }
        std::vector<TICEvaluator::TArg>& args;
    };
    const TStRow& row = *FindStSlot(slot);
    TCall call(row, args);
    row.Run(call);
    return {row.Result, call.Result.Int, float(call.Result.Float), call.Result.Str};
}
