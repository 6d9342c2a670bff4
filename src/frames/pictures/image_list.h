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

    void Changed() override { TellReferrers(); }

private:
    const QByteArray& Bitmap() const { return stored; }
    void SetBitmap(const QByteArray& block);

    QByteArray stored;  // as the frame holds it
    std::vector<QPixmap> images;
};

// The same with an editor of its own in the designer.
class TQvImageList : public TImageList {
public:
    static const TClassInfo Info;
};
