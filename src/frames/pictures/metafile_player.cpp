#include "frames/pictures/metafile_player.h"

#include <cmath>

#include "base/bytes.h"
#include "base/format.h"
#include "base/log.h"
#include "frames/kernel/data_source.h"
#include "frames/pictures/metafile_records.h"

namespace {

constexpr quint32 enhancedMark = 0x464D4520, placeableMark = 0x9AC6CDD7;

struct THead {
    bool IsEnhanced = false;
    QRectF Frame;     // the part of the device, or of the coordinates, that is the picture
    QSizeF Device;    // of an old one: its size there
    QSizeF Unit;      // device pixels a millimetre
    QSize Size;       // in pixels
    qsizetype Start;  // of the records
};

THead ReadHead(QByteArrayView file) try {
    TByteReader r(file);
    THead h;
    if (r.U32() == placeableMark) {
        r.Skip(2);
        const auto left = r.Get<qint16>(), top = r.Get<qint16>(), right = r.Get<qint16>(), bottom = r.Get<qint16>();
        const int inch = std::max<int>(r.U16(), 1);
        h.Frame = QRectF(left, top, right - left, bottom - top);
        h.Device = h.Frame.size() * 96 / inch;
        h.Size = h.Device.toSize();
        h.Unit = {96 / 25.4, 96 / 25.4};
        r.Seek(22);
        r.Skip(2);
        h.Start = 22 + 2 * r.U16();
        return h;
    }
    r.Seek(24);  // the frame in hundredths of a millimetre
    const qint32 left = r.I32(), top = r.I32(), right = r.I32(), bottom = r.I32();
    if (r.U32() != enhancedMark) throw EValue(QStringLiteral("Это не метафайл"));
    r.Seek(72);
    const qint32 width = r.I32(), height = r.I32(), across = r.I32(), down = r.I32();
    if (width <= 0 || height <= 0 || across <= 0 || down <= 0) throw EValue(QStringLiteral("Это не метафайл"));
    h.IsEnhanced = true;
    h.Unit = {double(width) / across, double(height) / down};
    h.Frame = QRectF(left * h.Unit.width() / 100, top * h.Unit.height() / 100,
                     (double(right) - left) * h.Unit.width() / 100, (double(bottom) - top) * h.Unit.height() / 100);
    h.Size = h.Frame.size().boundedTo({1e6, 1e6}).expandedTo({0, 0}).toSize();
    h.Start = 0;
    return h;
} catch (const EValue&) {
    throw;
} catch (const EError&) {
    throw EValue(QStringLiteral("Это не метафайл"));
}

// False when the picture mixes colours bit by bit, which the image does not allow.
bool PlayRecords(QByteArrayView file, const THead& h, QImage& onto, int oversampling = 1) {
    constexpr quint32 enhancedEnd = 14, oldEnd = 0;
    TGdi gdi(onto, h.IsEnhanced ? h.Frame : QRectF(QPointF(), h.Device), h.Unit, oversampling);
    if (!h.IsEnhanced) {
        gdi.S.MapMode = gmAnisotropic;
        gdi.S.WindowOrg = h.Frame.topLeft();
        gdi.S.Window = h.Frame.size();
        gdi.S.View = h.Device;
    }
    TByteReader r(file);
    r.Seek(std::min(h.Start, r.Size()));
    while (r.Left() >= 6 && !gdi.NeedsOpaqueImage()) {
        const quint32 first = r.U32(), kind = h.IsEnhanced ? first : r.U16();
        const qint64 size = h.IsEnhanced ? qint64(r.Left() >= 4 ? r.U32() : 0) - 8 : qint64(first) * 2 - 6;
        if (size < 0 || size > r.Left() || kind == (h.IsEnhanced ? enhancedEnd : oldEnd)) break;
        const QByteArrayView record = r.Take(size);
        try {
            (h.IsEnhanced ? PlayEnhanced : PlayOld)(gdi, quint16(kind), record);
        } catch (const EError&) {
            // A damaged record is left out: the rest of the picture is still of use.
        }
    }
    if (!gdi.Skipped().isEmpty() && !gdi.NeedsOpaqueImage()) {
        const QString text = Format(u"Метафайл %d на %d точек: не отображаются команды %s", h.Size.width(),
                                    h.Size.height(), gdi.Skipped().join(u", "_s));
        LogOnce(text, text, llWarning);
    }
    return !gdi.NeedsOpaqueImage();
}

// Drawing programs make holes and shaped gradients with AND, OR and XOR, in many orders, and those need something
// opaque below. So the picture is played on black and on white: it is transparent where the two results differ.
QImage PlayOnBlackAndWhite(QByteArrayView file, const THead& h, QSize size) {
    constexpr double mostPixels = 4e6;
    const int oversampling = std::clamp(int(std::sqrt(mostPixels / size.width() / size.height())), 1, 3);
    const auto playOn = [&](Qt::GlobalColor ground) {
        QImage image(size * oversampling, QImage::Format_RGB32);
        image.fill(ground);
        PlayRecords(file, h, image, oversampling);
        return image;
    };
    const QImage onBlack = playOn(Qt::black);
    QImage picture = playOn(Qt::white);
    picture.reinterpretAsFormat(QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < picture.height(); ++y) {
        const auto* dark = reinterpret_cast<const QRgb*>(onBlack.scanLine(y));
        auto* light = reinterpret_cast<QRgb*>(picture.scanLine(y));
        for (int x = 0; x < picture.width(); ++x) {
            const QRgb w = light[x], b = dark[x];
            const int clear = std::max(0, std::min({qRed(w) - qRed(b), qGreen(w) - qGreen(b), qBlue(w) - qBlue(b)}));
            light[x] = qRgba(qRed(w) - clear, qGreen(w) - clear, qBlue(w) - clear, 255 - clear);
        }
    }
    return picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

}  // namespace

QSize MetafileSize(QByteArrayView file) {
    return ReadHead(file).Size;
}

QImage PlayMetafile(QByteArrayView file, QSize size) {
    const THead h = ReadHead(file);
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    if (image.isNull() || h.Frame.isEmpty() || PlayRecords(file, h, image)) return image;
    return PlayOnBlackAndWhite(file, h, size);
}
