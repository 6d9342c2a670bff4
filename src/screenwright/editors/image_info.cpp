#include "screenwright/editors/image_info.h"

#include <algorithm>

#include <QPainter>

#include "base/disk_file.h"
#include "frames/kernel/read_image.h"

namespace {

// The transparent parts get the colour that no picture uses, by which a list tells them.
QImage OnMagenta(const QImage& picture) {
    QImage opaque = picture.convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < opaque.height(); ++y)
        for (int x = 0; x < opaque.width(); ++x)
            if (qAlpha(opaque.pixel(x, y)) < 128) opaque.setPixel(x, y, clFuchsia.Q().rgb());
    return opaque.convertToFormat(QImage::Format_RGB32);
}

}  // namespace

TImageInfo TImageInfo::Added(const QImage& picture, QSize size) {
    const QRgb corner = picture.pixel(0, picture.height() - 1);
    const TColor transparent = qRed(corner) | qGreen(corner) << 8 | qBlue(corner) << 16;
    const bool isSmaller = picture.width() < size.width() && picture.height() < size.height();
    const bool isLarger = picture.width() > size.width() || picture.height() > size.height();
    return {picture, true, isSmaller ? ifCenter : isLarger ? ifStretch : ifCrop, transparent, transparent};
}

QImage TImageInfo::Fitted(QSize size) const {
    QImage image(size, QImage::Format_ARGB32);
    image.fill(IsAdded ? FillColor.Q() : QColor(Qt::transparent));
    const QPoint centred((size.width() - Picture.width()) / 2, (size.height() - Picture.height()) / 2);
    QPainter(&image).drawImage(Mode == ifCenter ? centred : QPoint(),
                               Mode == ifStretch ? Picture.scaled(size) : Picture);
    for (int y = 0; TransparentColor != NoColor && y < image.height(); ++y) {
        auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
        std::replace(line, line + image.width(), TransparentColor.Q().rgb(), QRgb(0));
    }
    return image;
}

QImage ReadListPicture(const QString& file) {
    const QByteArray bytes = ReadWholeFile(file);
    const QImage picture = ReadImage(bytes, bytes.startsWith("BM") ? "BMP" : "ICO");
    if (picture.isNull())
        throw EValue(Format(u"%s: в список можно добавить только растровый рисунок или значок", file));
    return OnMagenta(picture);
}

std::vector<QImage> SplitIntoTiles(const QImage& picture, QSize size) {
    const auto tiles = [](int length, int of) { return length % of == 0 ? length / of : 1; };
    const int across = tiles(picture.width(), size.width()), down = tiles(picture.height(), size.height());
    std::vector<QImage> all;
    for (int row = 0; row < down; ++row)
        for (int column = 0; column < across; ++column)
            all.push_back(picture.copy(QRect({column * size.width(), row * size.height()}, size) & picture.rect()));
    return all;
}

QImage ExportStrip(const std::vector<QImage>& images) {
    const QSize size = images.at(0).size();
    QImage strip(size.width() * int(images.size()), size.height(), QImage::Format_RGB888);
    strip.fill(clFuchsia.Q());
    QPainter p(&strip);
    for (int place = 0; const QImage& image : images) p.drawImage(size.width() * place++, 0, image);
    p.end();
    return strip;
}
