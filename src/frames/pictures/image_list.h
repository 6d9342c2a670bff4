// Small images of one size that buttons, menus and tables pick by number.
#pragma once

#include <QPixmap>

#include "frames/kernel/invisible_elem.h"

class TImageList : public TInvisibleElem {
public:
    static const TClassInfo Info;

    qint32 Width = 16, Height = 16;

    int Count() const { return int(images.size()); }
    QPixmap Image(int i) const { return i >= 0 && i < Count() ? images[size_t(i)] : QPixmap(); }

    static QByteArray Pack(const std::vector<QImage>& images);  // of one size, as the value of Bitmap
    static int MostImages(int height) { return packedColumns * (packedHeight / height); }  // that Pack can take

    void Changed() override { TellReferrers(); }

private:
    static constexpr int packedColumns = 4, packedHeight = 32767;  // a painter reaches no further

    const QByteArray& Bitmap() const { return stored; }
    void SetBitmap(const QByteArray& block);

    QByteArray stored;  // as the frame holds it
    std::vector<QPixmap> images;
};

// Stores nothing: it is the line of the inspector on which the editor of the images hangs.
struct TQvImageListItems : TObj {
    static const TClassInfo Info;
    explicit TQvImageListItems(TImageList& owner) : Owner(owner) {}

    TImageList& Owner;
};

// The same list with an editor of its own in the designer.
class TQvImageList : public TImageList {
public:
    static const TClassInfo Info;

    TQvImageListItems ImageListItems{*this};
};
