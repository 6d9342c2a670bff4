#include <algorithm>

#include "base/bytes.h"
#include "frames/pictures/metafile_records.h"

namespace {

enum TWmfRecord : quint16 {
    wmrSaveDC = 0x001E,
    wmrCreatePalette = 0x00F7,
    wmrSetBkMode = 0x0102,
    wmrSetRop2 = 0x0104,
    wmrSetPolyFillMode = 0x0106,
    wmrRestoreDC = 0x0127,
    wmrInvertRgn = 0x012A,
    wmrPaintRgn = 0x012B,
    wmrSelectObject = 0x012D,
    wmrSetTextAlign = 0x012E,
    wmrCreateDibBrush = 0x0142,
    wmrDeleteObject = 0x01F0,
    wmrCreatePatternBrush = 0x01F9,
    wmrSetBkColor = 0x0201,
    wmrSetTextColor = 0x0209,
    wmrSetWindowOrg = 0x020B,
    wmrSetWindowExt = 0x020C,
    wmrSetViewportOrg = 0x020D,
    wmrSetViewportExt = 0x020E,
    wmrOffsetWindowOrg = 0x020F,
    wmrOffsetViewportOrg = 0x0211,
    wmrLineTo = 0x0213,
    wmrMoveTo = 0x0214,
    wmrOffsetClipRgn = 0x0220,
    wmrFillRgn = 0x0228,
    wmrCreatePen = 0x02FA,
    wmrCreateFont = 0x02FB,
    wmrCreateBrush = 0x02FC,
    wmrPolygon = 0x0324,
    wmrPolyline = 0x0325,
    wmrScaleWindowExt = 0x0410,
    wmrScaleViewportExt = 0x0412,
    wmrExcludeClipRect = 0x0415,
    wmrIntersectClipRect = 0x0416,
    wmrEllipse = 0x0418,
    wmrFloodFill = 0x0419,
    wmrRectangle = 0x041B,
    wmrSetPixel = 0x041F,
    wmrFrameRgn = 0x0429,
    wmrTextOut = 0x0521,
    wmrPolyPolygon = 0x0538,
    wmrExtFloodFill = 0x0548,
    wmrRoundRect = 0x061C,
    wmrPatBlt = 0x061D,
    wmrCreateRegion = 0x06FF,
    wmrArc = 0x0817,
    wmrPie = 0x081A,
    wmrChord = 0x0830,
    wmrBitBlt = 0x0922,
    wmrDibBitBlt = 0x0940,
    wmrExtTextOut = 0x0A32,
    wmrStretchBlt = 0x0B23,
    wmrDibStretchBlt = 0x0B41,
    wmrSetDibToDevice = 0x0D33,
    wmrStretchDib = 0x0F43,
};

// A record holds its arguments in reverse order, so y stands before x.
class TWmf : public TByteReader {
public:
    using TByteReader::TByteReader;

    double Int() { return Get<qint16>(); }
    QPointF Point() {
        const double y = Int();
        return {Int(), y};
    }
    QSizeF Size() {
        const QPointF p = Point();
        return {p.x(), p.y()};
    }
    QRectF Rect() {
        const QPointF far = Point();
        return {Point(), far};
    }
    QPolygonF Points(int count) {
        QPolygonF points;
        for (int i = 0; i < count; ++i) {
            const double x = Int();
            points << QPointF(x, Int());
        }
        return points;
    }
    QImage Dib() {
        const QByteArrayView all = Rest();
        TByteReader info(all);
        const quint32 head = info.U32();
        info.Skip(10);
        const int depth = info.U16();
        info.Skip(16);
        const quint32 used = info.U32(), colors = depth > 8 ? 0 : used ? used : 1u << depth;
        const qsizetype size = qsizetype(head) + qsizetype(colors) * 4;
        return size > 0 && size <= all.size() ? DibImage(all.first(size), all.sliced(size)) : QImage();
    }
};

// A stretching record gives the size of the source part as well as that of the target.
void Blit(TGdi& gdi, TWmf& r, quint32 rop, bool isStretching) {
    QSizeF part;
    if (isStretching) part = r.Size();
    const QPointF from = r.Point();
    const QSizeF size = r.Size();
    const QPointF at = r.Point();
    gdi.Blit({at, size}, PartOf(r.Dib(), {from, isStretching ? part : size}), rop);
}

}  // namespace

void PlayOld(TGdi& gdi, quint16 kind, QByteArrayView record) {
    TWmf r(record);
    TGdiState& s = gdi.S;
    const auto arc = [&](TGdiArc how) {
        const QPointF to = r.Point(), from = r.Point();
        gdi.Arc(how, r.Rect(), from, to);
    };
    const auto scale = [&](QSizeF& extent) {
        const QPointF down = r.Point(), across = r.Point();
        TGdiState::Scale(extent, across.x(), across.y(), down.x(), down.y());
    };
    switch (kind) {
        case wmrSetWindowOrg: s.WindowOrg = r.Point(); return;
        case wmrSetWindowExt: s.Window = r.Size(); return;
        case wmrSetViewportOrg: s.ViewOrg = r.Point(); return;
        case wmrSetViewportExt: s.View = r.Size(); return;
        case wmrOffsetWindowOrg: s.WindowOrg += r.Point(); return;
        case wmrOffsetViewportOrg: s.ViewOrg += r.Point(); return;
        case wmrScaleWindowExt: return scale(s.Window);
        case wmrScaleViewportExt: return scale(s.View);
        case wmrSetBkMode: s.IsOpaque = r.U16() == 2; return;
        case wmrSetPolyFillMode: s.Fill = r.U16() == 2 ? Qt::WindingFill : Qt::OddEvenFill; return;
        case wmrSetRop2: s.Mix = TGdiMix(r.U16()); return;
        case wmrSetTextAlign: s.TextAlign = r.U16(); return;
        case wmrSetTextColor: s.TextColor = GdiColor(r.U32()); return;
        case wmrSetBkColor: s.Back = GdiColor(r.U32()); return;
        case wmrMoveTo: s.At = r.Point(); return;
        case wmrSaveDC: return gdi.Save();
        case wmrRestoreDC: return gdi.Restore(r.Get<qint16>());

        // Every object takes the first free handle, also one of a kind that is not drawn here.
        case wmrSelectObject: return gdi.Select(r.U16());
        case wmrDeleteObject: return gdi.Drop(r.U16());
        case wmrCreatePen: {
            const quint16 style = r.U16();
            const double width = r.Int();
            r.Skip(2);
            gdi.KeepAnywhere(GdiPen(style, width, r.U32()));
            return;
        }
        case wmrCreateBrush: {
            const quint16 style = r.U16();
            const quint32 color = r.U32();
            gdi.KeepAnywhere(GdiBrush(style, color, r.U16()));
            return;
        }
        case wmrCreateFont: {
            const double height = r.Int();
            r.Skip(2);
            const double turn = r.Int() / 10;
            r.Skip(2);
            const int weight = r.U16();
            const bool italic = r.U8(), underline = r.U8(), strikeOut = r.U8();
            r.Skip(5);
            const QByteArrayView face = r.Rest();
            gdi.KeepAnywhere(GdiFont(height, turn, weight, italic, underline, strikeOut,
                                     From1251(face.first(std::max<qsizetype>(0, face.indexOf('\0'))))));
            return;
        }
        case wmrCreateDibBrush: {
            r.Skip(4);
            gdi.KeepAnywhere(QBrush(r.Dib()));
            return;
        }
        case wmrCreatePalette:
        case wmrCreatePatternBrush:
        case wmrCreateRegion: gdi.KeepAnywhere({}); return;

        case wmrLineTo: return gdi.Line({r.Point()}, false, true);
        case wmrPolygon: return gdi.Polygon(r.Points(r.U16()));
        case wmrPolyline: return gdi.Line(r.Points(r.U16()), false, false);
        case wmrPolyPolygon: {
            std::vector<int> sizes(r.U16());
            for (int& n : sizes) n = r.U16();
            QPainterPath all;
            for (int n : sizes) {
                all.addPolygon(r.Points(n));
                all.closeSubpath();
            }
            return gdi.Figure(all);
        }
        case wmrRectangle: return gdi.Rectangle(r.Rect());
        case wmrEllipse: return gdi.Ellipse(r.Rect());
        case wmrRoundRect: {
            const QSizeF corner = r.Size();
            return gdi.Rectangle(r.Rect(), corner);
        }
        case wmrArc: return arc(gaArc);
        case wmrPie: return arc(gaPie);
        case wmrChord: return arc(gaChord);
        case wmrExcludeClipRect: return gdi.ClipToRect(r.Rect(), gcDiff);
        case wmrIntersectClipRect: return gdi.ClipToRect(r.Rect(), gcAnd);
        case wmrOffsetClipRgn: return gdi.MoveClip(r.Point());

        case wmrTextOut: {
            const int length = r.U16();
            const QString text = From1251(r.Take(length));
            r.Skip(length & 1);
            return gdi.Text(r.Point(), text, {});
        }
        case wmrExtTextOut: {
            const QPointF at = r.Point();
            const int length = r.U16(), options = r.U16();
            enum { opaque = 2, clipped = 4 };
            if (options & (opaque | clipped)) {
                const QPolygonF corners = r.Points(2);
                if (options & opaque) gdi.FillRect({corners[0], corners[1]}, s.Back);
            }
            const QString text = From1251(r.Take(length));
            r.Skip(std::min<qsizetype>(length & 1, r.Left()));
            std::vector<double> widths;
            while (qsizetype(widths.size()) < length && r.Left() >= 2) widths.push_back(r.Int());
            return gdi.Text(at, text, widths);
        }

        case wmrPatBlt: {
            const quint32 rop = r.U32();
            const QSizeF size = r.Size();
            return gdi.BlitBrush({r.Point(), size}, rop);
        }
        case wmrDibBitBlt: {
            const quint32 rop = r.U32();
            return Blit(gdi, r, rop, false);
        }
        case wmrDibStretchBlt: {
            const quint32 rop = r.U32();
            return Blit(gdi, r, rop, true);
        }
        case wmrStretchDib: {
            const quint32 rop = r.U32();
            r.Skip(2);
            return Blit(gdi, r, rop, true);
        }

        case wmrSetPixel: return gdi.Skip(u"SetPixel"_s);
        case wmrFloodFill:
        case wmrExtFloodFill: return gdi.Skip(u"FloodFill"_s);
        case wmrFillRgn: return gdi.Skip(u"FillRgn"_s);
        case wmrFrameRgn: return gdi.Skip(u"FrameRgn"_s);
        case wmrInvertRgn: return gdi.Skip(u"InvertRgn"_s);
        case wmrPaintRgn: return gdi.Skip(u"PaintRgn"_s);
        case wmrBitBlt:
        case wmrStretchBlt: return gdi.Skip(u"BitBlt"_s);
        case wmrSetDibToDevice: return gdi.Skip(u"SetDIBitsToDevice"_s);
    }
}
