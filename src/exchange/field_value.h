// The value of any field by its storage kind, away from the block that holds it: in packages for the master
// server, in archives, in editors and on screens.
#pragma once

#include <cstring>

#include "engine/field_types.h"

struct TFieldValue {
    TStorage Kind = fdtUnknown;
    quint32 Raw = 0;    // the value as it stands in a package; bytes that the kind lacks are 0
    QString Text = {};  // of a string

    static TFieldValue Of(const QString& text) { return {fdtStr, 0, text}; }
    static TFieldValue Of(TStorage kind, double number);  // rounds for whole kinds; ERangeError when it does not fit
    double Number() const;                                // 0 for a string
    QString ToText() const;                               // "True", "-7", "12.5", the string

    // Empty when a workstation may write the value. A block could not compute with a float that is not finite, and a
    // project with an overlong string could not be saved.
    QString WhyUnwritable() const;

    // In the memory of a block.
    static TFieldValue Read(TStorage kind, const void* field);
    void Write(void* field) const;

    // In archive records: 1, 1, 2, 2, 4, 4 bytes, a string with its length byte. Shorter bytes than the kind needs
    // throw.
    static TFieldValue FromBytes(TStorage kind, QByteArrayView bytes);
    QByteArray ToBytes() const;

    bool operator==(const TFieldValue&) const = default;
};

// The same for the four bytes alone, for loops over every field of a plant.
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
