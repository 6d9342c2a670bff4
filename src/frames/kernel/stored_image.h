// Photographs and bitmaps that stand in a frame file: the JPEG under a frame's elements, the glyph of a button, the
// picture of a menu line. The bytes are kept, and written back as they were read.
#pragma once

#include <QPixmap>

#include "frames/kernel/types.h"

class TStoredImage {
public:
    bool IsEmpty() const { return Image.isNull(); }
    const QByteArray& Stored() const { return stored; }
    QByteArray File() const;
    void Read(const QByteArray& block);      // as the frame holds it; throws EValue
    void ReadFile(const QByteArray& bytes);  // a new one

    QPixmap Image;

private:
    QByteArray stored;
};

struct TJPEGImage : TStoredImage {
    static constexpr const char* TypeName = "TJPEGImage";
};
// Whatever has the colour of its lower left corner is not drawn.
struct TBitmap : TStoredImage {
    static constexpr const char* TypeName = "TBitmap";
};
QImage WithoutBackground(const QImage& image);
QByteArray BitmapFile(const QImage& image);

template <class T>
struct TTypeOf<T, TWhen<std::derived_from<T, TStoredImage>>> {
    static const TType& Type() {
        static const TType type{tkBytes, T::TypeName, 0, 0, {}, nullptr, "Data"};
        return type;
    }
    static TValue Put(const T& v) { return v.IsEmpty() ? TValue() : TValue(v.Stored()); }
    static void Take(T& to, const TValue& v) { to.Read(v.Bytes()); }
};
