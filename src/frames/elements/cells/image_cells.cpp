#include "frames/elements/cells/image_cells.h"

#include <algorithm>

#include "base/arithmetic.h"
#include "widgets/picture_cache.h"

namespace {

QPixmap WithoutCornerColor(const QPixmap& image) {
    if (image.isNull()) return image;
    return CachedPicture(u"cell image "_s + QString::number(image.cacheKey()), [&image] {
        QImage pixels = image.toImage().convertToFormat(QImage::Format_ARGB32);
        const QRgb corner = pixels.pixel(0, 0);
        for (int y = 0; y < pixels.height(); ++y) {
            auto* line = reinterpret_cast<QRgb*>(pixels.scanLine(y));
            std::replace(line, line + pixels.width(), corner, qRgba(0, 0, 0, 0));
        }
        return QPixmap::fromImage(pixels);
    });
}

QPoint AlignedIn(const QRect& r, QSize size, TAlignment across, TTextVertAlignment down) {
    const QSize spare = r.size() - size;
    const int x = across == taCenter ? Round<int>(spare.width() / 2.0) : across == taRightJustify ? spare.width() : 0;
    const int y = down == vrtCenter ? Round<int>(spare.height() / 2.0) : down == vrtBottomJustify ? spare.height() : 0;
    return r.topLeft() + QPoint(x, y);
}

}  // namespace

void TArrowVOLQCellInfo::Draw(QPainter& p, const QRect& r) {
    p.fillRect(r, Params.BackGroundColor);
    if (!IsDesigning() && (Value().Kind == fdtUnknown || Value().Number() != Row)) return;
    p.save();
    p.setClipRect(r, Qt::IntersectClip);
    if (ImageList) {
        const QPixmap image = ImageList->Image(Params.ImageIndex);
        p.drawPixmap(AlignedIn(r, image.size(), Params.Align, Params.VertAlign),
                     Params.Transparent ? WithoutCornerColor(image) : image);
    } else {
        DrawTriangle(p, r);
    }
    p.restore();
}

void TArrowVOLQCellInfo::DrawTriangle(QPainter& p, const QRect& r) const {
    constexpr int backFromRight = 10, tipFromRight = 4, margin = 7;
    const int right = r.left() + r.width(), bottom = r.top() + r.height();
    const QPoint corners[] = {{right - backFromRight, r.top() + margin},
                              {right - tipFromRight, r.top() + Round<int>(r.height() / 2.0)},
                              {right - backFromRight, bottom - margin}};
    p.setPen(QPen(QColor(~Params.BackGroundColor.Q().rgb()), 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    p.setBrush(Qt::NoBrush);
    p.setRenderHint(QPainter::Antialiasing);
    p.drawPolygon(corners, std::size(corners));
}

// An image whose place is cut by the edge of the cell is squeezed into what is left of it.
void TSetVOLQCellInfo::Draw(QPainter& p, const QRect& r) {
    constexpr int bitCount = 32;
    constexpr int largestImage = 10'000, mostItems = 10'000;  // beyond these a file is damaged, and the sums overflow
    constexpr quint32 designBits = 0x7FFFFFFF;
    p.fillRect(r, BackGroundColor);
    if (!ImageList) return;
    const int count = int(std::min<size_t>(ImageIndexes.size(), mostItems));
    const QSize slot(std::clamp(ImageList->Width, 0, largestImage), std::clamp(ImageList->Height, 0, largestImage));
    const QPoint strip = AlignedIn(r, {count * slot.width(), slot.height()}, Align, VertAlign);
    const quint32 bits = IsDesigning() ? designBits : Value().Raw;
    for (int bit = 0; bit < std::min(count, bitCount); ++bit) {
        const QRect seen = QRect(strip + QPoint(bit * slot.width(), 0), slot) & r;
        if (bits >> bit & 1 && !seen.isEmpty())
            p.drawPixmap(seen, WithoutCornerColor(ImageList->Image(ImageIndexes[size_t(bit)].ImageIndex)));
    }
}

const TClassInfo TArrowCellParams::Info =
    PublishedObject("TArrowCellParams", {
                                            P<&TArrowCellParams::BackGroundColor>("BackGroundColor"),
                                            P<&TArrowCellParams::Align>("Align"),
                                            P<&TArrowCellParams::VertAlign>("VertAlign"),
                                            P<&TArrowCellParams::ImageIndex>("ImageIndex"),
                                            P<&TArrowCellParams::Transparent>("Transparent"),
                                        });

const TClassInfo TArrowVOLQCellInfo::Info =
    Published<TArrowVOLQCellInfo>("TArrowVOLQCellInfo", TBaseVOLQCellInfo::Info,
                                  {
                                      P<&TArrowVOLQCellInfo::Field>("Field"),
                                      P<&TArrowVOLQCellInfo::ImageList>("ImageList"),
                                      P<&TArrowVOLQCellInfo::Params>("Params"),
                                  });

const TClassInfo TImageCollItem::Info =
    PublishedObject("TImageCollItem", {P<&TImageCollItem::ImageIndex>("ImageIndex")});

const TClassInfo TSetVOLQCellInfo::Info =
    Published<TSetVOLQCellInfo>("TSetVOLQCellInfo", TBaseVOLQCellInfo::Info,
                                {
                                    P<&TSetVOLQCellInfo::Field>("Field"),
                                    P<&TSetVOLQCellInfo::Align>("Align"),
                                    P<&TSetVOLQCellInfo::VertAlign>("VertAlign"),
                                    P<&TSetVOLQCellInfo::ImageList>("ImageList"),
                                    P<&TSetVOLQCellInfo::ImageIndexes>("ImageIndexes"),
                                    P<&TSetVOLQCellInfo::BackGroundColor>("BackGroundColor"),
                                });
