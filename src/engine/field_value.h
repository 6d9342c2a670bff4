// The value of any field, by its storage kind and away from the block that holds it: on its way into a block, in
// packages for the master server, in archives, in editors and on screens. Loops over every field of a plant read and
// write the four bytes alone, with the functions below: a value carries a text.
#pragma once

#include <cstring>
#include <limits>

#include "engine/field_types.h"

extern const QString UnknownValue;  // stands where this node does not know a value (TFB::KnowsField)

struct TFieldValue {
    TStorage Kind = fdtUnknown;
    quint32 Raw = 0;    // a number's bytes, those that its kind lacks being 0; a block's GlobalId, 0 for none
    QString Text = {};  // of a string

    static TFieldValue Of(const QString& text) { return {fdtStr, 0, text}; }
    static TFieldValue Of(TStorage kind, double number);  // rounds for whole kinds; ERangeError when it does not fit
    double Number() const;                                // 0 for a string and a block
    qint64 Whole() const;                                 // the same without the part behind the point
    QString ToText() const;                               // "True", "-7", "12.5", the string

    // What a number of that kind can be.
    struct TLimits {
        double Min = 0, Max = 0;
        bool Hold(double number) const { return number >= Min && number <= Max; }
    };
    static constexpr TLimits Limits(TStorage kind);

    // Empty when a workstation may write the value. A block could not compute with a float that is not finite, and a
    // project with an overlong string could not be saved.
    QString WhyUnwritable() const;

    // In the memory of a block. A field that holds a block is written by TFB::SetFieldValue alone, which can find it.
    static TFieldValue Read(TStorage kind, const void* field);
    void Write(void* field) const;

    // In archive records: 1, 1, 2, 2, 4, 4 bytes, a string with its length byte. Shorter bytes than the kind needs
    // throw.
    static TFieldValue FromBytes(TStorage kind, QByteArrayView bytes);
    QByteArray ToBytes() const;

    bool operator==(const TFieldValue&) const = default;
};

constexpr TFieldValue::TLimits TFieldValue::Limits(TStorage kind) {
    constexpr auto of = []<class T>(T) {
        return TLimits{double(std::numeric_limits<T>::lowest()), double(std::numeric_limits<T>::max())};
    };
    switch (kind) {
        case fdtBool: return {0, 1};
        case fdtByte: return of(quint8());
        case fdtWord: return of(quint16());
        case fdtInt: return of(qint16());
        case fdtLong: return of(qint32());
        case fdtFloat: return of(float());
        default: return {};
    }
}

// ── The memory of a field ───────────────────────────────────────────────────────────────────────────────────────────

inline quint32 ReadRaw(TStorage kind, const void* field) {
    const auto as = [field](auto v) {
        std::memcpy(&v, field, sizeof v);
        return quint32(v);
    };
    switch (kind) {
        case fdtBool:
        case fdtByte: return as(quint8());
        case fdtWord:
        case fdtInt: return as(quint16());
        case fdtLong:
        case fdtFloat: return as(quint32());
        default: return 0;
    }
}
inline void WriteRaw(TStorage kind, void* field, quint32 raw) {
    switch (kind) {
        case fdtBool:
        case fdtByte: std::memcpy(field, &raw, 1); break;
        case fdtWord:
        case fdtInt: std::memcpy(field, &raw, 2); break;
        case fdtLong:
        case fdtFloat: std::memcpy(field, &raw, 4); break;
        default: break;
    }
}
constexpr quint32 RawMask(TStorage kind) {  // which of the four bytes carry the value
    switch (kind) {
        case fdtBool:
        case fdtByte: return 0xFF;
        case fdtWord:
        case fdtInt: return 0xFFFF;
        case fdtLong:
        case fdtFloat: return 0xFFFFFFFF;
        default: return 0;
    }
}
qint64 IntegerValue(const void* field, TStorage kind);  // these two: 0 for a string, a block and a nil address
double NumberValue(const void* field, TStorage kind);
void CopyFieldValue(const void* source, void* target, TStorage kind);  // leaves a field that holds a block
qint32 ClampToStorageKind(qint32 value, TStorage kind);                // of a whole kind
QString ValueToText(const TFieldValue& value);  // for listings: "TRUE", "-7", "12.500", "'the string'"
