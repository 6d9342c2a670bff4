#include "base/bytes.h"
#include "frames/pictures/metafile_records.h"

namespace {

class TEmf : public TByteReader {
public:
    using TByteReader::TByteReader;

    QPointF Point() {
        const qint32 x = I32();
        return {double(x), double(I32())};
    }
    QSizeF Size() {
        const QPointF p = Point();
        return {p.x(), p.y()};
    }
    QRectF Rect() {
        const QPointF corner = Point();
        return {corner, Point()};
    }
    QPolygonF Points(quint32 count, bool isShort) {
        QPolygonF points;
        if (count > quint32(Left()) / (isShort ? 4 : 8)) Skip(Left() + 1);
        points.reserve(count);
        for (quint32 i = 0; i < count; ++i) {
            if (isShort) {
                const auto x = Get<qint16>();
                points << QPointF(x, Get<qint16>());
            } else {
                points << Point();
            }
        }
        return points;
    }
    QTransform Transform() {
        const auto a = Get<float>(), b = Get<float>(), c = Get<float>(), d = Get<float>(), x = Get<float>();
        return {a, b, c, d, x, Get<float>()};
    }
    // Offsets in a record count from its head.
    QByteArrayView Part(quint32 offset, quint32 length) {
        Seek(qsizetype(offset) - 8);
        return Take(length);
    }
    QImage Dib(quint32 infoAt, quint32 infoSize, quint32 bitsAt, quint32 bitsSize) {
        const QByteArrayView info = Part(infoAt, infoSize);
        return DibImage(info, Part(bitsAt, bitsSize));
    }
    QPainterPath Region(quint32 length) {
        QPainterPath path;
        path.setFillRule(Qt::WindingFill);
        if (length < 32) return path;
        Skip(8);
        const quint32 count = U32();
        Skip(20);
        for (quint32 i = 0; i < count; ++i) path.addRect(Rect());
        return path;
    }
};

void PolyRecord(TGdi& gdi, TEmf& r, bool isShort, void (*draw)(TGdi&, const QPolygonF&)) {
    r.Skip(16);
    draw(gdi, r.Points(r.U32(), isShort));
}

void Polys(TGdi& gdi, TEmf& r, bool isShort, bool isArea) {
    r.Skip(16);
    const quint32 count = r.U32();
    r.Skip(4);
    if (count > quint32(r.Left()) / 4) return;
    std::vector<quint32> sizes(count);
    for (quint32& s : sizes) s = r.U32();
    QPainterPath all;
    for (quint32 s : sizes) {
        all.addPolygon(r.Points(s, isShort));
        if (isArea) all.closeSubpath();
    }
    gdi.Figure(all, isArea ? gpBoth : gpLine);
}

void Text(TGdi& gdi, TEmf& r, bool isWide) {
    r.Skip(28);
    const QPointF at = r.Point();
    const quint32 length = r.U32(), textAt = r.U32(), options = r.U32();
    const QRectF back = r.Rect();
    const quint32 widthsAt = r.U32();
    if (options & 2) gdi.FillRect(back, gdi.S.Back);
    if (length == 0 || length > 65536 || options & 0x10) return;  // numbers of glyphs mean nothing in another font
    const QByteArrayView bytes = r.Part(textAt, isWide ? length * 2 : length);
    const QString text =
        isWide ? QString::fromUtf16(reinterpret_cast<const char16_t*>(bytes.toByteArray().data()), qsizetype(length))
               : From1251(bytes);
    std::vector<double> widths;
    if (widthsAt) {
        r.Seek(qsizetype(widthsAt) - 8);
        for (quint32 i = 0; i < length; ++i) widths.push_back(r.I32());
    }
    gdi.Text(at, text, widths);
}

void Blit(TGdi& gdi, TEmf& r, bool isStretching) {
    r.Skip(16);
    const QPointF at = r.Point();
    const QSizeF size = r.Size();
    const quint32 rop = r.U32();
    const QPointF from = r.Point();
    r.Skip(24 + 4 + 4);  // transform, background and use of colours of the source
    const quint32 infoAt = r.U32(), infoSize = r.U32(), bitsAt = r.U32(), bitsSize = r.U32();
    if (infoSize == 0) {
        if (rop == 0x00F00021) gdi.FillRect({at, size}, gdi.S.Brush);
        if (rop == 0x00000042) gdi.FillRect({at, size}, Qt::black);
        if (rop == 0x00FF0062) gdi.FillRect({at, size}, Qt::white);
        return;
    }
    const QSizeF part = isStretching ? r.Size() : size;
    gdi.Blit({at, size}, PartOf(r.Dib(infoAt, infoSize, bitsAt, bitsSize), {from, part}), rop);
}

void StretchDib(TGdi& gdi, TEmf& r, bool isStretching) {
    r.Skip(16);
    const QPointF at = r.Point();
    const QPointF from = r.Point();
    const QSizeF part = r.Size();
    const quint32 infoAt = r.U32(), infoSize = r.U32(), bitsAt = r.U32(), bitsSize = r.U32();
    r.Skip(4);
    const quint32 rop = isStretching ? r.U32() : 0x00CC0020;
    const QSizeF size = isStretching ? r.Size() : part;
    const QImage image = r.Dib(infoAt, infoSize, bitsAt, bitsSize);
    // The part counts from the bottom line, where these bitmaps begin.
    const double top = image.height() - from.y() - part.height();
    gdi.Blit({at, size}, PartOf(image, {QPointF(from.x(), top), part}), rop);
}

}  // namespace

void PlayEnhanced(TGdi& gdi, quint16 kind, QByteArrayView record) {
    TEmf r(record);
    TGdiState& s = gdi.S;
    const auto bezier = [](TGdi& g, const QPolygonF& p) { g.Line(p, true, false); };
    const auto bezierTo = [](TGdi& g, const QPolygonF& p) { g.Line(p, true, true); };
    const auto line = [](TGdi& g, const QPolygonF& p) { g.Line(p, false, false); };
    const auto lineTo = [](TGdi& g, const QPolygonF& p) { g.Line(p, false, true); };
    const auto polygon = [](TGdi& g, const QPolygonF& p) { g.Polygon(p); };
    const auto arc = [&](TGdiArc how, bool continues) {
        const QRectF box = r.Rect();
        const QPointF from = r.Point();
        gdi.Arc(how, box, from, r.Point(), continues);
    };
    const auto rectPath = [&] {
        QPainterPath path;
        path.addRect(r.Rect());
        return path;
    };
    const auto clip = [&](quint32 mode) { return mode == 1 ? Qt::IntersectClip : Qt::ReplaceClip; };

    switch (kind) {
        case 2: return PolyRecord(gdi, r, false, bezier);
        case 3: return PolyRecord(gdi, r, false, polygon);
        case 4: return PolyRecord(gdi, r, false, line);
        case 5: return PolyRecord(gdi, r, false, bezierTo);
        case 6: return PolyRecord(gdi, r, false, lineTo);
        case 85: return PolyRecord(gdi, r, true, bezier);
        case 86: return PolyRecord(gdi, r, true, polygon);
        case 87: return PolyRecord(gdi, r, true, line);
        case 88: return PolyRecord(gdi, r, true, bezierTo);
        case 89: return PolyRecord(gdi, r, true, lineTo);
        case 7: return Polys(gdi, r, false, false);
        case 8: return Polys(gdi, r, false, true);
        case 90: return Polys(gdi, r, true, false);
        case 91: return Polys(gdi, r, true, true);

        case 9: s.Window = r.Size(); return;
        case 10: s.WindowOrg = r.Point(); return;
        case 11: s.View = r.Size(); return;
        case 12: s.ViewOrg = r.Point(); return;
        case 17: s.MapMode = r.I32(); return;
        case 35: s.World = r.Transform(); return;
        case 36: {
            const QTransform t = r.Transform();
            const quint32 mode = r.U32();
            s.World = mode == 1 ? QTransform() : mode == 2 ? t * s.World : mode == 3 ? s.World * t : t;
            return;
        }

        case 18: s.IsOpaque = r.U32() == 2; return;
        case 19: s.Fill = r.U32() == 2 ? Qt::WindingFill : Qt::OddEvenFill; return;
        case 22: s.TextAlign = r.U32(); return;
        case 24: s.TextColor = GdiColor(r.U32()); return;
        case 25: s.Back = GdiColor(r.U32()); return;
        case 27: s.At = r.Point(); return;
        case 57: s.ArcClockwise = r.U32() == 2; return;
        case 33: return gdi.Save();
        case 34: return gdi.Restore(r.I32());

        case 37: return gdi.Select(r.U32());
        case 40: return gdi.Drop(r.U32());
        case 38: {
            const quint32 handle = r.U32(), style = r.U32();
            const QPointF width = r.Point();
            return gdi.Keep(handle, GdiPen(style, width.x(), r.U32()));
        }
        case 95: {
            const quint32 handle = r.U32();
            r.Skip(16);
            const quint32 style = r.U32(), width = r.U32(), brush = r.U32();
            return gdi.Keep(handle, brush == 1 ? QPen(Qt::NoPen) : GdiPen(style, width, r.U32()));
        }
        case 39: {
            const quint32 handle = r.U32(), style = r.U32(), color = r.U32();
            return gdi.Keep(handle, GdiBrush(style, color, r.U32()));
        }
        case 93:
        case 94: {
            const quint32 handle = r.U32();
            r.Skip(4);
            const quint32 infoAt = r.U32(), infoSize = r.U32(), bitsAt = r.U32(), bitsSize = r.U32();
            return gdi.Keep(handle, QBrush(r.Dib(infoAt, infoSize, bitsAt, bitsSize)));
        }
        case 82: {
            const quint32 handle = r.U32();
            const qint32 height = r.I32();
            r.Skip(4);
            const qint32 turn = r.I32();
            r.Skip(4);
            const qint32 weight = r.I32();
            const bool italic = r.U8(), underline = r.U8(), strikeOut = r.U8();
            r.Skip(5);
            QString face;
            while (face.size() < 32)
                if (const quint16 c = r.U16())
                    face += QChar(c);
                else
                    break;
            return gdi.Keep(handle, GdiFont(height, turn / 10.0, weight, italic, underline, strikeOut, face));
        }

        case 42: return gdi.Ellipse(r.Rect());
        case 43: return gdi.Rectangle(r.Rect());
        case 44: {
            const QRectF box = r.Rect();
            return gdi.Rectangle(box, r.Size());
        }
        case 45: return arc(gaArc, false);
        case 46: return arc(gaChord, false);
        case 47: return arc(gaPie, false);
        case 55: return arc(gaArc, true);
        case 54: return gdi.Line({r.Point()}, false, true);
        case 15: {
            const QPointF at = r.Point();
            return gdi.FillRect({at, QSizeF(1, 1)}, GdiColor(r.U32()));
        }

        case 59: return gdi.BeginPath();
        case 60: return gdi.EndPath();
        case 61: return gdi.CloseFigure();
        case 62: return gdi.DrawPath(gpArea);
        case 63: return gdi.DrawPath(gpBoth);
        case 64: return gdi.DrawPath(gpLine);
        case 67: return gdi.ClipToPath(clip(r.U32()));
        case 68: return gdi.BeginPath(), gdi.EndPath();
        case 30: return gdi.ClipTo(rectPath(), Qt::IntersectClip);
        case 75: {
            const quint32 length = r.U32(), mode = r.U32();
            if (length == 0)
                s.Clip.reset();
            else
                gdi.ClipToDevice(r.Region(length), clip(mode));
            return;
        }
        case 71: {
            r.Skip(16);
            const quint32 length = r.U32(), brush = r.U32();
            const QPainterPath region = r.Region(length);
            gdi.Save();
            gdi.Select(brush);
            gdi.Figure(region, gpArea);
            return gdi.Restore(-1);
        }

        case 76: return Blit(gdi, r, false);
        case 77: return Blit(gdi, r, true);
        case 80: return StretchDib(gdi, r, false);
        case 81: return StretchDib(gdi, r, true);
        case 83: return Text(gdi, r, false);
        case 84: return Text(gdi, r, true);
    }
}

// ── Objects of both kinds of metafile ───────────────────────────────────────────────────────────────────────────────

TGdiObject GdiPen(quint32 style, double width, quint32 color) {
    static constexpr Qt::PenStyle lines[] = {Qt::SolidLine,      Qt::DashLine, Qt::DotLine,  Qt::DashDotLine,
                                             Qt::DashDotDotLine, Qt::NoPen,    Qt::SolidLine};
    static constexpr Qt::PenCapStyle caps[] = {Qt::RoundCap, Qt::SquareCap, Qt::FlatCap};
    static constexpr Qt::PenJoinStyle joins[] = {Qt::RoundJoin, Qt::BevelJoin, Qt::MiterJoin};
    const quint32 line = style & 15, cap = style >> 8 & 15, join = style >> 12 & 15;
    return QPen(GdiColor(color), width, line < 7 ? lines[line] : Qt::SolidLine, caps[std::min(cap, 2u)],
                joins[std::min(join, 2u)]);
}

TGdiObject GdiBrush(quint32 style, quint32 color, quint32 hatch) {
    static constexpr Qt::BrushStyle hatches[] = {Qt::HorPattern,   Qt::VerPattern,   Qt::FDiagPattern,
                                                 Qt::BDiagPattern, Qt::CrossPattern, Qt::DiagCrossPattern};
    if (style == 1) return QBrush(Qt::NoBrush);
    return QBrush(GdiColor(color), style == 2 && hatch < 6 ? hatches[hatch] : Qt::SolidPattern);
}

TGdiObject GdiFont(double height, double turn, int weight, bool italic, bool underline, bool strikeOut,
                   const QString& face) {
    TGdiFont font;
    font.Font.Height = qint32(height);
    font.Font.Name = face;
    font.Font.Style.Bits = quint32(weight >= 600) << fsBold | quint32(italic) << fsItalic |
                           quint32(underline) << fsUnderline | quint32(strikeOut) << fsStrikeOut;
    font.Turn = turn;
    return font;
}
