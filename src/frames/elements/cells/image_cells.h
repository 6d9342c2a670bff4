// Cells that show their field as pictures. In the designer they show all that they can.
#pragma once

#include "frames/elements/cells/data_cell.h"
#include "frames/pictures/image_list.h"

struct TArrowCellParams : TObj {
    static const TClassInfo Info;

    TColor BackGroundColor = clSilver;
    TAlignment Align = taCenter;
    TTextVertAlignment VertAlign = vrtCenter;
    qint32 ImageIndex = -1;
    bool Transparent = true;  // the colour of the image's top left pixel is left out
};

// A column of these marks the row whose number the field holds: by an image, or without a list by a triangle.
class TArrowVOLQCellInfo : public TBaseVOLQCellInfo {
public:
    static const TClassInfo Info;
    TArrowVOLQCellInfo() : TBaseVOLQCellInfo(fdtByte) {}

    TRef<TImageList> ImageList{*this};
    TArrowCellParams Params;

    void Draw(QPainter& p, const QRect& r) override;

private:
    void DrawTriangle(QPainter& p, const QRect& r) const;
};

// Item N stands for bit N.
struct TImageCollItem : TObj {
    static const TClassInfo Info;

    qint32 ImageIndex = -1;
};

// A strip with a place for each item, in which the images of the field's set bits are shown.
class TSetVOLQCellInfo : public TBaseVOLQCellInfo {
public:
    static const TClassInfo Info;
    TSetVOLQCellInfo() : TBaseVOLQCellInfo(fdtLong) {}

    TAlignment Align = taCenter;
    TTextVertAlignment VertAlign = vrtCenter;
    TRef<TImageList> ImageList{*this};
    std::vector<TImageCollItem> ImageIndexes;
    TColor BackGroundColor = 0xF0FBFF;  // clCream

    void Draw(QPainter& p, const QRect& r) override;
};
