#include "frames/kernel/stored_image.h"

#include <QBuffer>

#include "base/bytes.h"

namespace {

bool IsImageFile(QByteArrayView bytes) {
    return bytes.startsWith("\xFF\xD8") || bytes.startsWith("BM");
}

// A block is the file with its length before it as int32, or the file alone.
QByteArray ImageFileIn(const QByteArray& block) {
    return IsImageFile(block) ? block : block.mid(4);
}

}  // namespace

QByteArray TStoredImage::File() const {
    return ImageFileIn(stored);
}

void TStoredImage::Read(const QByteArray& block) {
    const QByteArray file = ImageFileIn(block);
    QPixmap image;
    if (!file.isEmpty()) {
        const QImage read = QImage::fromData(file);
        if (!IsImageFile(file) || read.isNull()) throw EValue(u"Рисунок повреждён"_s);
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

QByteArray BitmapFile(const QImage& image) {
    QByteArray file;
    QBuffer buffer(&file);
    image.save(&buffer, "BMP");
    return file;
}
