// Vectors that give a value of another block in a second form.
#pragma once

#include "engine/field_vector.h"

struct TInverted : TInput<TBool> {
    TBool Result;
};
class TFBInvE final : public TFBVector<TFBInvE, TInverted> {
public:
    static TVectorDesc Describe();
    void ServeElement(TInverted& e) { e.Result = !*e.Source; }

protected:
    QString ElementText(int e, int, const TFieldValue& value) const override { return ElementValueName(e, value); }
};

// -32768..32767 and 0..65535 are the same codes, shifted by half of the range.
struct TAsWord : TInput<qint16> {
    quint16 Word = 0;
};
class TFBI2W final : public TFBVector<TFBI2W, TAsWord> {
public:
    static TVectorDesc Describe();
    void ServeElement(TAsWord& e) { e.Word = quint16(*e.Source ^ 0x8000); }
};

struct TAsInt : TInput<quint16> {
    qint16 Int = 0;
};
class TFBW2I final : public TFBVector<TFBW2I, TAsInt> {
public:
    static TVectorDesc Describe();
    void ServeElement(TAsInt& e) { e.Int = qint16(*e.Source ^ 0x8000); }
};
