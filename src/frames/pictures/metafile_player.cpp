#include "frames/pictures/metafile_player.h"

#include "base/bytes.h"
#include "frames/pictures/metafile_records.h"

namespace {

constexpr quint32 enhancedMark = 0x464D4520, placeableMark = 0x9AC6CDD7;

struct THead {
    bool IsEnhanced = false;
    QRectF Frame;     // the part of the device, or of the coordinates, that is the picture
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
        h.Size = (h.Frame.size() * 96 / inch).toSize();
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
    h.Size = h.Frame.size().toSize();
    h.Start = 0;
    return h;
} catch (const EValue&) {
    throw;
} catch (const EError&) {
    throw EValue(QStringLiteral("Это не метафайл"));
}

}  // namespace

QSize MetafileSize(QByteArrayView file) {
    return ReadHead(file).Size;
}

void PlayMetafile(QByteArrayView file, QImage& onto) {
    const THead h = ReadHead(file);
    if (h.Frame.isEmpty()) return;
    TGdi gdi(onto, h.IsEnhanced ? h.Frame : QRectF(QPointF(), h.Frame.size()), h.Unit);
    if (!h.IsEnhanced) {
        gdi.S.MapMode = 8;
        gdi.S.WindowOrg = h.Frame.topLeft();
        gdi.S.Window = gdi.S.View = h.Frame.size();
    }
    TByteReader r(file);
    r.Seek(std::min(h.Start, r.Size()));
    while (r.Left() >= 6) {
        const quint32 first = r.U32(), kind = h.IsEnhanced ? first : r.U16();
        const qint64 size = h.IsEnhanced ? qint64(r.Left() >= 4 ? r.U32() : 0) - 8 : qint64(first) * 2 - 6;
        if (size < 0 || size > r.Left() || (h.IsEnhanced ? kind == 14 : kind == 0)) return;
        const QByteArrayView record = r.Take(size);
        try {
            (h.IsEnhanced ? PlayEnhanced : PlayOld)(gdi, quint16(kind), record);
        } catch (const EError&) {
            // The rest of the picture still tells what it shows.
        }
    }
}
