// A few parameters of every kind and procedures of every shape: what random programs work on. The same seed gives the
// same values, so that several machines can begin alike and be compared at the end.
#pragma once

#include "engine/declare.h"
#include "st/evaluator.h"

enum TVar : quint8 {
    vResult,
    vBool1,
    vBool2,
    vBool3,
    vPair,
    vInt1,
    vInt2,
    vInt3,
    vWord,
    vByte,
    vLong1,
    vLong2,
    vFloat1,
    vFloat2,
    vFloat3,
    vText1,
    vText2,
    vLoop1,
    vLoop2,
    vLoop3,
    vFloats,
    vInts,
    vBools,
    vTexts,
    vFloatVectors,
    vIntVectors,
    VarCount,
};
// Of the vectors the kind of their elements.
constexpr TStorage VarKinds[VarCount] = {
    fdtFloat, fdtBool, fdtBool,  fdtBool,  fdtWord,  fdtInt,   fdtInt, fdtInt, fdtWord,
    fdtByte,  fdtLong, fdtLong,  fdtFloat, fdtFloat, fdtFloat, fdtStr, fdtStr, fdtInt,
    fdtInt,   fdtInt,  fdtFloat, fdtInt,   fdtBool,  fdtStr,   fdtFB,  fdtFB,
};
constexpr int ElementCount = 4;
constexpr TStorage InnerKind(int p) {
    return p == vFloatVectors ? fdtFloat : fdtInt;
}

using TWorld = std::vector<TTestParam>;
TWorld MakeWorld(quint32 seed);
QString StateText(const TWorld& world);

// Slots of the procedures that random programs call.
enum TTestSlot { tsMix = 50, tsScale, tsFive, tsEqual, tsJoin, tsRoot, tsShare, tsBump };
std::vector<TStRow> WorldProcedures();

// A call whose arguments somebody has already collected; what stands behind references is reached through two
// functions.
class TCollectedCall : public TStCall {
public:
    TCollectedCall(const TStRow& row) : row(row), Values(row.Params.size()) {}

    struct TValue {
        qint32 Int = 0;
        double Float = 0;
        QByteArray Str = {};
    };
    virtual quint32 Load(int i, int bytes) = 0;
    virtual void Store(int i, int bytes, quint32 v) = 0;

    TFB* FB(int) override { return nullptr; }
    TTarget Cell(int) override { return {}; }
    qint32 Int(int i) override;
    double Float(int i) override { return Values[size_t(i - 1)].Float; }
    QString Str(int i) override;
    void SetInt(int i, qint32 v) override { Store(i, Width(i), quint32(v)); }
    void SetFloat(int i, float v) override { Store(i, 4, std::bit_cast<quint32>(v)); }
    void SetStr(int, const QString&) override {}
    quint32 Bytes(int i, int count) override { return Load(i, count); }
    void SetBytes(int i, int count, quint32 v) override { Store(i, count, v); }
    void Ret(qint32 v) override { Result.Int = v; }
    void RetFloat(double v) override { Result.Float = v; }
    void RetStr(const QString& v) override;
    void RetFB(const TTarget&) override {}

    const TStRow& row;
    std::vector<TValue> Values;
    TValue Result;

private:
    int Width(int i) const;
};

// For the evaluator.
TICEvaluator::TResult CallProcedure(int slot, std::vector<TICEvaluator::TArg>& args);
