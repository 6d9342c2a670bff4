#include "frames/kernel/stored_image.h"

#include <algorithm>

#include <QBuffer>

#include "base/bytes.h"
#include "frames/kernel/read_image.h"

namespace {

const char* FormatOf(QByteArrayView file) {  // null for all but the two that frames hold
    return file.startsWith("\xFF\xD8") ? "JPEG" : file.startsWith("BM") ? "BMP" : nullptr;
}

// A block is the file with its length before it as int32, or the file alone.
QByteArray ImageFileIn(const QByteArray& block) {
    return FormatOf(block) ? block : block.mid(4);
}

}  // namespace

QByteArray TStoredImage::File() const {
    return ImageFileIn(stored);
}

void TStoredImage::Read(const QByteArray& block) {
    const QByteArray file = ImageFileIn(block);
    QPixmap image;
    if (!file.isEmpty()) {
        const char* format = FormatOf(file);
        const QImage read = format ? ReadImage(file, format) : QImage();
        if (read.isNull()) throw EValue(u"Рисунок повреждён"_s);
        image = QPixmap::fromImage(file.startsWith("BM") ? WithoutBackground(read) : read);
    }
    Image = image;
    stored = block;
}

void TStoredImage::ReadFile(const QByteArray& bytes) {
    TByteWriter block;
    block.I32(qint32(bytes.size()));
    block.Bytes(bytes);
    Read(block.Release());
}

QImage WithoutBackground(const QImage& image) {
    QImage shown = image.convertToFormat(QImage::Format_ARGB32);
    const QRgb background = shown.pixel(0, shown.height() - 1);
    for (int y = 0; y < shown.height(); ++y) {
        auto* line = reinterpret_cast<QRgb*>(shown.scanLine(y));
        std::replace(line, line + shown.width(), background, QRgb(0));
    }
    return shown;
}

// Qt writes rows of up to 8 bits a pixel as they lie in memory, with whatever stands in the bytes that pad them.
QByteArray BitmapFile(const QImage& picture) {
    QImage image = picture;
    const qsizetype used = (qsizetype(image.width()) * image.depth() + 7) / 8;
    for (int y = 0; y < image.height() && used < image.bytesPerLine(); ++y)
        std::fill(image.scanLine(y) + used, image.scanLine(y) + image.bytesPerLine(), 0);
    QByteArray file;
    QBuffer buffer(&file);
    image.save(&buffer, "BMP");
    return file;
}
