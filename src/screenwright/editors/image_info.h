// One image of an image list while the list is edited: the picture as it came, and how it is fitted to the list's size.
#pragma once

#include <QImage>

#include "frames/kernel/look.h"

enum TImageFit : quint8 { ifCrop, ifStretch, ifCenter };

struct TImageInfo {
    static constexpr TColor NoColor = 0x1FFFFFFF;

    QImage Picture;
    bool IsAdded = false;  // one that the list had already brings its own mask, and stays as it is
    TImageFit Mode = ifCrop;
    TColor TransparentColor = NoColor, FillColor = NoColor;

    static TImageInfo Added(const QImage& picture, QSize size);  // the lower left corner tells what is transparent
    QImage Fitted(QSize size) const;
};

QImage ReadListPicture(const QString& file);  // a bitmap or an icon; throws
// Row by row, in the directions in which the picture is a multiple of the size. One tile: it cannot be split.
std::vector<QImage> SplitIntoTiles(const QImage& picture, QSize size);
QImage ExportStrip(const std::vector<QImage>& images);
