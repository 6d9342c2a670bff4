#include "frames/kernel/read_image.h"

#include <QBuffer>
#include <QImageReader>

#include "base/format.h"
#include "frames/kernel/value.h"

// Qt gives none for a picture beyond its limit either, and an engineer would look in vain for the damage.
QImage ReadImage(QByteArray file, const char* format) {
    QBuffer buffer(&file);
    QImageReader reader(&buffer, format);
    reader.setAutoDetectImageFormat(false);
    const QSize size = reader.size();
    const QImage image = reader.read();
    if (image.isNull() && qint64(size.width()) * size.height() >= qint64(QImageReader::allocationLimit()) << 18)
        throw EValue(Format(u"Рисунок %d на %d точек слишком велик", size.width(), size.height()));
    return image;
}
