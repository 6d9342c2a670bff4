// A picture made of drawing commands, sharp at every size: what frames hold inside, and what lies in the folder Lib.
// It keeps the bytes that it was read from, so a frame gives back what it was given.
#pragma once

#include <memory>

#include <QPainter>

#include "frames/kernel/types.h"

class TMetaFileEx {
public:
    TMetaFileEx() = default;
    static TMetaFileEx FromFile(const QByteArray& file);     // an .emf or a placeable .wmf; throws EValue
    static TMetaFileEx FromStored(const QByteArray& block);  // compressed, as frames hold it; throws EValue

    bool IsEmpty() const { return Size().isEmpty(); }
    QSize Size() const;  // in pixels of the screen that it was drawn for
    const QByteArray& File() const;
    QByteArray Stored() const;

    void Draw(QPainter& p, const QRect& r) const;  // stretched; what is behind it shows through

private:
    struct TData;
    std::shared_ptr<TData> data;  // shared by all copies
};

template <>
struct TTypeOf<TMetaFileEx> {
    static const TType& Type() {
        static const TType type{tkBytes, "TMetaFileEx", 0, 0, {}, nullptr, "Data"};
        return type;
    }
    static TValue Put(const TMetaFileEx& v) { return v.IsEmpty() ? TValue() : TValue(v.Stored()); }
    static void Take(TMetaFileEx& to, const TValue& v) { to = TMetaFileEx::FromStored(v.Bytes()); }
};
