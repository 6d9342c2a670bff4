#pragma once

#include "engine/fb.h"

// The base of blocks that judge a list of conditions. Each has its bit in a mask, so that people see which of them
// hold; from the 33rd on they share the bits of the first.
class TLogicCond : public TFBType<TLogicCond, TFB> {
public:
    struct TCondition {
        quint8 Inverse = 0;  // holds while the value differs from this byte; groups expect this state of a unit
        QString Name;
        TIn<TBool> Value;
    };

    TBool State;
    quint32 BitStates = 0;

    static TTypeDesc Describe();
    void SetNRefs(int n) override;
    const TRefInfo* RefInfo(int n) const override;
    void InitRefs() override;
    void LoadExtra(TByteReader& block, quint32 flags) override;
    void SaveExtra(TByteWriter& block, quint32 flags) override;
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override { return {u"@condition NUMBER [inverted|on] [\"NAME\"]"_s}; }
    QString GetExtraText() const override;
    QString ValueName(int n, const TFieldValue& value) const override;

protected:
    static quint32 BitOf(size_t i) { return 1u << i % 32; }
    QString BitNames(quint32 bits) const;

    std::vector<TCondition> conditions;
};

// True while any condition holds.
class TOR final : public TFBType<TOR, TLogicCond> {
public:
    static TTypeDesc Describe() { return {{fkCalc, 3}, fbLink}; }
    void Serve() override;
};

// True while all of them do.
class TAND final : public TFBType<TAND, TLogicCond> {
public:
    static TTypeDesc Describe() { return {{fkCalc, 4}, fbLink}; }
    void Serve() override;
};
