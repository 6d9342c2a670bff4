#include "frames/pictures/image_list.h"

#include <QPainter>

#include "base/bytes.h"
#include "frames/kernel/stored_image.h"

namespace {

// Reads one of several bitmap files that follow each other. Its length is computed: the length field is often wrong.
QImage TakeBitmap(TByteReader& r) {
    TByteReader head(r.Rest());
    r.Seek(r.Size() - head.Size());
    if (head.U16() != 0x4D42) throw EValue(QStringLiteral("Изображения повреждены"));
    head.Skip(8);
    const quint32 bits = head.U32();
    head.Skip(4);
    const qint64 width = head.I32(), height = std::abs(qint64(head.I32()));
    head.Skip(2);
    const qint64 line = (width * head.U16() + 31) / 32 * 4;
    // Each factor is checked first: the product of two damaged numbers overflows.
    if (width <= 0 || line > head.Size() || height > head.Size() || bits + line * height > head.Size())
        throw EValue(QStringLiteral("Изображения повреждены"));
    const QImage image = QImage::fromData(r.Take(bits + line * height), "BMP");
    if (image.isNull()) throw EValue(QStringLiteral("Изображения повреждены"));
    return image;
}

}  // namespace

// "IL", version, count, places, growth, width, height as 16 bits each, background, flags, four overlays; then all
// images as tiles of one bitmap, and where the flags say so a mask of the same shape, white where nothing is drawn.
void TImageList::SetBitmap(const QByteArray& block) {
    std::vector<QPixmap> read;
    if (!block.isEmpty()) {
        TByteReader r(block);
        if (r.U16() != 0x4C49) throw EValue(QStringLiteral("Изображения повреждены"));
        r.Skip(2);
        const int count = r.U16();
        r.Skip(4);
        const int width = r.U16(), height = r.U16();
        r.Skip(4);
        const bool hasMask = r.U16() & 1;
        r.Skip(8);
        QImage all = TakeBitmap(r).convertToFormat(QImage::Format_ARGB32);
        if (hasMask) {
            QImage mask = TakeBitmap(r).convertToFormat(QImage::Format_Grayscale8);
            mask.invertPixels();
            if (mask.size() == all.size()) all.setAlphaChannel(mask);
        }
        const int columns = width > 0 ? all.width() / width : 0;
        if (columns == 0 || height == 0 || qint64(count + columns - 1) / columns * height > all.height())
            throw EValue(QStringLiteral("Изображения повреждены"));
        for (int i = 0; i < count; ++i)
            read.push_back(QPixmap::fromImage(all.copy(i % columns * width, i / columns * height, width, height)));
    }
    images = std::move(read);
    stored = block;
}

QByteArray TImageList::Pack(const std::vector<QImage>& images) {
    if (images.empty()) return {};
    const int count = int(images.size()), width = images[0].width(), height = images[0].height();
    constexpr int columns = packedColumns, version = 0x0101, growth = 4, masked24Bit = 0x19;
    QImage all(columns * width, (count + columns - 1) / columns * height, QImage::Format_ARGB32);
    all.fill(Qt::transparent);
    QPainter p(&all);
    for (int i = 0; i < count; ++i) p.drawImage(i % columns * width, i / columns * height, images[size_t(i)]);
    p.end();
    QImage mask(all.size(), QImage::Format_Mono);
    mask.setColorTable({qRgb(0, 0, 0), qRgb(255, 255, 255)});
    mask.fill(0);
    for (int y = 0; y < all.height(); ++y)
        for (int x = 0; x < all.width(); ++x) mask.setPixel(x, y, qAlpha(all.pixel(x, y)) < 128);

    TByteWriter block;
    for (const int word : {0x4C49, version, count, count, growth, width, height}) block.U16(quint16(word));
    block.I32(-1);  // no background
    block.U16(masked24Bit);
    for (int overlay = 0; overlay < 4; ++overlay) block.U16(0xFFFF);
    block.Bytes(BitmapFile(all.convertToFormat(QImage::Format_RGB888)));
    block.Bytes(BitmapFile(mask));
    return block.Release();
}

const TClassInfo TImageList::Info =
    Published<TImageList>("TImageList", TInvisibleElem::Info,
                          {
                              P<&TImageList::Height>("Height"),
                              P<&TImageList::Width>("Width"),
                              P<&TImageList::Bitmap, &TImageList::SetBitmap>("Bitmap").Last(),
                          });

const TClassInfo TQvImageListItems::Info = PublishedObject("TQvImageListItems", {});
const TClassInfo TQvImageList::Info =
    Published<TQvImageList>("TQvImageList", TImageList::Info, {P<&TQvImageList::ImageListItems>("ImageListItems")});
