// Vectors that look whether an enumeration or a set of bits of another block meets a mask.
#pragma once

#include "engine/field_vector.h"

template <class Value>
struct TMasked : TInput<Value> {
    quint32 Mask = 0;
    TBool Result;
};

// True while the enumeration has one of the marked values.
class TFBEnumOR final : public TFBVector<TFBEnumOR, TMasked<quint8>> {
public:
    static TVectorDesc Describe();
    void ServeElement(TMasked<quint8>& e) { e.Result = *e.Source < 32 && (e.Mask >> *e.Source & 1); }

protected:
    QString ElementText(int e, int row, const TFieldValue& value) const override;
};

// True while any marked bit is set.
class TFBSetOR final : public TFBVector<TFBSetOR, TMasked<quint32>> {
public:
    static TVectorDesc Describe();
    void ServeElement(TMasked<quint32>& e) { e.Result = (*e.Source & e.Mask) != 0; }

protected:
    QString ElementText(int e, int row, const TFieldValue& value) const override;
};

// True while all marked bits are set.
class TFBSetAND final : public TFBVector<TFBSetAND, TMasked<quint32>> {
public:
    static TVectorDesc Describe();
    void ServeElement(TMasked<quint32>& e) { e.Result = (*e.Source & e.Mask) == e.Mask; }

protected:
    QString ElementText(int e, int row, const TFieldValue& value) const override;
};
