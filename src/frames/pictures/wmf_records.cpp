#include <algorithm>

#include "base/bytes.h"
#include "frames/pictures/metafile_records.h"

namespace {

// Arguments stand in the order in which the old machine pushed them: the last one first, so y before x.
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

// isWide: the size on the picture stands apart from that of the part shown.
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
    switch (kind) {
        case 0x020B: s.WindowOrg = r.Point(); return;
        case 0x020C: s.Window = r.Size(); return;
        case 0x0102: s.IsOpaque = r.U16() == 2; return;
        case 0x0106: s.Fill = r.U16() == 2 ? Qt::WindingFill : Qt::OddEvenFill; return;
        case 0x012E: s.TextAlign = r.U16(); return;
        case 0x0209: s.TextColor = GdiColor(r.U32()); return;
        case 0x0201: s.Back = GdiColor(r.U32()); return;
        case 0x0214: s.At = r.Point(); return;
        case 0x001E: return gdi.Save();
        case 0x0127: return gdi.Restore(r.Get<qint16>());

        // Objects are known by the first number that was free, whatever they are.
        case 0x012D: return gdi.Select(r.U16());
        case 0x01F0: return gdi.Drop(r.U16());
        case 0x02FA: {
            const quint16 style = r.U16();
            const double width = r.Int();
            r.Skip(2);
            gdi.KeepAnywhere(GdiPen(style, width, r.U32()));
            return;
        }
        case 0x02FC: {
            const quint16 style = r.U16();
            const quint32 color = r.U32();
            gdi.KeepAnywhere(GdiBrush(style, color, r.U16()));
            return;
        }
        case 0x02FB: {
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
        case 0x0142: {
            r.Skip(4);
            gdi.KeepAnywhere(QBrush(r.Dib()));
            return;
        }
        case 0x00F7:
        case 0x01F9:
        case 0x06FF: gdi.KeepAnywhere({}); return;

        case 0x0213: return gdi.Line({r.Point()}, false, true);
        case 0x0324: return gdi.Polygon(r.Points(r.U16()));
        case 0x0325: return gdi.Line(r.Points(r.U16()), false, false);
        case 0x0538: {
            std::vector<int> sizes(r.U16());
            for (int& n : sizes) n = r.U16();
            QPainterPath all;
            for (int n : sizes) {
                all.addPolygon(r.Points(n));
                all.closeSubpath();
            }
            return gdi.Figure(all);
        }
        case 0x041B: return gdi.Rectangle(r.Rect());
        case 0x0418: return gdi.Ellipse(r.Rect());
        case 0x061C: {
            const QSizeF corner = r.Size();
            return gdi.Rectangle(r.Rect(), corner);
        }
        case 0x0817: return arc(gaArc);
        case 0x081A: return arc(gaPie);
        case 0x0830: return arc(gaChord);
        case 0x0416: {
            QPainterPath path;
            path.addRect(r.Rect());
            return gdi.ClipTo(path, Qt::IntersectClip);
        }

        case 0x0521: {
            const int length = r.U16();
            const QString text = From1251(r.Take(length));
            r.Skip(length & 1);
            return gdi.Text(r.Point(), text, {});
        }
        case 0x0A32: {
            const QPointF at = r.Point();
            const int length = r.U16(), options = r.U16();
            if (options & 6) {
                const QPolygonF corners = r.Points(2);
                if (options & 2) gdi.FillRect({corners[0], corners[1]}, s.Back);
            }
            const QString text = From1251(r.Take(length));
            r.Skip(std::min<qsizetype>(length & 1, r.Left()));
            std::vector<double> widths;
            while (qsizetype(widths.size()) < length && r.Left() >= 2) widths.push_back(r.Int());
            return gdi.Text(at, text, widths);
        }

        case 0x061D: {
            const quint32 rop = r.U32();
            const QSizeF size = r.Size();
            if (rop == 0x00F00021) gdi.FillRect({r.Point(), size}, s.Brush);
            return;
        }
        case 0x0940: {
            const quint32 rop = r.U32();
            return Blit(gdi, r, rop, false);
        }
        case 0x0B41: {
            const quint32 rop = r.U32();
            return Blit(gdi, r, rop, true);
        }
        case 0x0F43: {
            const quint32 rop = r.U32();
            r.Skip(2);
            return Blit(gdi, r, rop, true);
        }
    }
}
