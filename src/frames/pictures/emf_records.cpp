#include "base/bytes.h"
#include "frames/pictures/metafile_records.h"

namespace {

enum TEmfRecord : quint16 {
    emrPolyBezier = 2,
    emrPolygon = 3,
    emrPolyline = 4,
    emrPolyBezierTo = 5,
    emrPolylineTo = 6,
    emrPolyPolyline = 7,
    emrPolyPolygon = 8,
    emrSetWindowExt = 9,
    emrSetWindowOrg = 10,
    emrSetViewportExt = 11,
    emrSetViewportOrg = 12,
    emrSetPixel = 15,
    emrSetMapMode = 17,
    emrSetBkMode = 18,
    emrSetPolyFillMode = 19,
    emrSetRop2 = 20,
    emrSetTextAlign = 22,
    emrSetTextColor = 24,
    emrSetBkColor = 25,
    emrOffsetClipRgn = 26,
    emrMoveTo = 27,
    emrExcludeClipRect = 29,
    emrIntersectClipRect = 30,
    emrScaleViewportExt = 31,
    emrScaleWindowExt = 32,
    emrSaveDC = 33,
    emrRestoreDC = 34,
    emrSetWorldTransform = 35,
    emrModifyWorldTransform = 36,
    emrSelectObject = 37,
    emrCreatePen = 38,
    emrCreateBrush = 39,
    emrDeleteObject = 40,
    emrAngleArc = 41,
    emrEllipse = 42,
    emrRectangle = 43,
    emrRoundRect = 44,
    emrArc = 45,
    emrChord = 46,
    emrPie = 47,
    emrFloodFill = 53,
    emrLineTo = 54,
    emrArcTo = 55,
    emrPolyDraw = 56,
    emrSetArcDirection = 57,
    emrBeginPath = 59,
    emrEndPath = 60,
    emrCloseFigure = 61,
    emrFillPath = 62,
    emrStrokeAndFillPath = 63,
    emrStrokePath = 64,
    emrSelectClipPath = 67,
    emrAbortPath = 68,
    emrFillRgn = 71,
    emrFrameRgn = 72,
    emrInvertRgn = 73,
    emrPaintRgn = 74,
    emrSelectClipRgn = 75,
    emrBitBlt = 76,
    emrStretchBlt = 77,
    emrMaskBlt = 78,
    emrPlgBlt = 79,
    emrSetDibToDevice = 80,
    emrStretchDib = 81,
    emrCreateFont = 82,
    emrTextOutA = 83,
    emrTextOutW = 84,
    emrPolyBezier16 = 85,
    emrPolygon16 = 86,
    emrPolyline16 = 87,
    emrPolyBezierTo16 = 88,
    emrPolylineTo16 = 89,
    emrPolyPolyline16 = 90,
    emrPolyPolygon16 = 91,
    emrPolyDraw16 = 92,
    emrCreateMonoBrush = 93,
    emrCreatePatternBrush = 94,
    emrExtCreatePen = 95,
    emrSmallTextOut = 108,
    emrAlphaBlend = 114,
    emrTransparentBlt = 116,
    emrGradientFill = 118,
};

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
    enum : quint32 { opaque = 2, glyphIndexes = 0x10 };
    if (options & opaque) gdi.FillRect(back, gdi.S.Back);
    if (length == 0 || length > 65536 || options & glyphIndexes) return;  // glyph indexes mean nothing in another font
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

// The shorter form of a text: the letters follow at once, one byte each where that is enough.
void SmallText(TGdi& gdi, TEmf& r) {
    enum : quint32 { opaque = 2, glyphIndexes = 0x10, noRect = 0x100, smallLetters = 0x200 };
    const QPointF at = r.Point();
    const quint32 length = r.U32(), options = r.U32();
    r.Skip(12);  // graphics mode and scales
    if (!(options & noRect))
        if (const QRectF back = r.Rect(); options & opaque) gdi.FillRect(back, gdi.S.Back);
    if (length > 65536 || options & glyphIndexes) return;
    QString text;
    while (text.size() < qsizetype(length)) text += QChar(options & smallLetters ? r.U8() : r.U16());
    gdi.Text(at, text, {});
}

// Four records have this form. They differ in what `operation` means and in whether the source has a size of its own.
void Blit(TGdi& gdi, TEmf& r, quint16 kind) {
    r.Skip(16);
    const QPointF at = r.Point();
    const QRectF target(at, r.Size());
    const quint32 operation = r.U32();
    const QPointF from = r.Point();
    r.Skip(24 + 4 + 4);  // transform, background and use of colours of the source
    const quint32 infoAt = r.U32(), infoSize = r.U32(), bitsAt = r.U32(), bitsSize = r.U32();
    if (infoSize == 0) {
        if (kind == emrBitBlt || kind == emrStretchBlt) gdi.BlitBrush(target, operation);
        return;
    }
    const QRectF part(from, kind == emrBitBlt ? target.size() : r.Size());
    const QByteArrayView info = r.Part(infoAt, infoSize), bits = r.Part(bitsAt, bitsSize);
    if (kind == emrAlphaBlend) {
        const bool hasAlpha = operation >> 24 & 1;
        const double opacity = (operation >> 16 & 0xFF) / 255.0;
        return gdi.Blit(target, PartOf((hasAlpha ? AlphaDibImage : DibImage)(info, bits), part), GdiCopyBitmap,
                        opacity);
    }
    QImage image = PartOf(DibImage(info, bits), part);
    if (kind != emrTransparentBlt) return gdi.Blit(target, image, operation);
    const QRgb hole = GdiColor(operation).rgb();
    image.convertTo(QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (image.pixel(x, y) == hole) image.setPixel(x, y, 0);
    gdi.Blit(target, image, GdiCopyBitmap);
}

void GradientFill(TGdi& gdi, TEmf& r) {
    enum : quint32 { horizontal, vertical, triangles };
    r.Skip(16);
    const quint32 vertexCount = r.U32(), figureCount = r.U32(), mode = r.U32();
    std::vector<TGdiVertex> vertices;
    while (vertices.size() < vertexCount) {
        const QPointF at = r.Point();
        const int red = r.U16() >> 8, green = r.U16() >> 8, blue = r.U16() >> 8;
        r.Skip(2);
        vertices.push_back({at, QColor(red, green, blue)});
    }
    const auto next = [&] {
        const quint32 i = r.U32();
        if (i >= vertices.size()) throw EValue(QStringLiteral("Данные рисунка повреждены"));
        return vertices[i];
    };
    for (quint32 i = 0; i < figureCount; ++i) {
        const TGdiVertex a = next(), b = next();
        if (mode == triangles)
            gdi.FillGradient(a, b, next());
        else
            gdi.FillGradient(a, b, mode == vertical ? Qt::Vertical : Qt::Horizontal);
    }
}

void StretchDib(TGdi& gdi, TEmf& r, bool isStretching) {
    r.Skip(16);
    const QPointF at = r.Point();
    const QPointF from = r.Point();
    const QSizeF part = r.Size();
    const quint32 infoAt = r.U32(), infoSize = r.U32(), bitsAt = r.U32(), bitsSize = r.U32();
    r.Skip(4);
    const quint32 rop = isStretching ? r.U32() : GdiCopyBitmap;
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
    const auto scale = [&](QSizeF& extent) {
        const QPointF across = r.Point(), down = r.Point();
        TGdiState::Scale(extent, across.x(), across.y(), down.x(), down.y());
    };
    const auto arc = [&](TGdiArc how, bool continues) {
        const QRectF box = r.Rect();
        const QPointF from = r.Point();
        gdi.Arc(how, box, from, r.Point(), continues);
    };

    switch (kind) {
        case emrPolyBezier: return PolyRecord(gdi, r, false, bezier);
        case emrPolygon: return PolyRecord(gdi, r, false, polygon);
        case emrPolyline: return PolyRecord(gdi, r, false, line);
        case emrPolyBezierTo: return PolyRecord(gdi, r, false, bezierTo);
        case emrPolylineTo: return PolyRecord(gdi, r, false, lineTo);
        case emrPolyBezier16: return PolyRecord(gdi, r, true, bezier);
        case emrPolygon16: return PolyRecord(gdi, r, true, polygon);
        case emrPolyline16: return PolyRecord(gdi, r, true, line);
        case emrPolyBezierTo16: return PolyRecord(gdi, r, true, bezierTo);
        case emrPolylineTo16: return PolyRecord(gdi, r, true, lineTo);
        case emrPolyPolyline: return Polys(gdi, r, false, false);
        case emrPolyPolygon: return Polys(gdi, r, false, true);
        case emrPolyPolyline16: return Polys(gdi, r, true, false);
        case emrPolyPolygon16: return Polys(gdi, r, true, true);

        case emrSetWindowExt: s.Window = r.Size(); return;
        case emrSetWindowOrg: s.WindowOrg = r.Point(); return;
        case emrSetViewportExt: s.View = r.Size(); return;
        case emrSetViewportOrg: s.ViewOrg = r.Point(); return;
        case emrScaleWindowExt: return scale(s.Window);
        case emrScaleViewportExt: return scale(s.View);
        case emrSetMapMode: s.MapMode = TGdiMapMode(r.I32()); return;
        case emrSetWorldTransform: s.World = r.Transform(); return;
        case emrModifyWorldTransform: {
            const QTransform t = r.Transform();
            const quint32 mode = r.U32();
            enum : quint32 { reset = 1, before, after };
            s.World = mode == reset ? QTransform() : mode == before ? t * s.World : mode == after ? s.World * t : t;
            return;
        }

        case emrSetBkMode: s.IsOpaque = r.U32() == 2; return;
        case emrSetPolyFillMode: s.Fill = r.U32() == 2 ? Qt::WindingFill : Qt::OddEvenFill; return;
        case emrSetRop2: s.Mix = TGdiMix(r.U32()); return;
        case emrSetTextAlign: s.TextAlign = r.U32(); return;
        case emrSetTextColor: s.TextColor = GdiColor(r.U32()); return;
        case emrSetBkColor: s.Back = GdiColor(r.U32()); return;
        case emrMoveTo: s.At = r.Point(); return;
        case emrSetArcDirection: s.ArcClockwise = r.U32() == 2; return;
        case emrSaveDC: return gdi.Save();
        case emrRestoreDC: return gdi.Restore(r.I32());

        case emrSelectObject: return gdi.Select(r.U32());
        case emrDeleteObject: return gdi.Drop(r.U32());
        case emrCreatePen: {
            const quint32 handle = r.U32(), style = r.U32();
            const QPointF width = r.Point();
            return gdi.Keep(handle, GdiPen(style, width.x(), r.U32()));
        }
        case emrExtCreatePen: {
            const quint32 handle = r.U32();
            r.Skip(16);
            const quint32 style = r.U32(), width = r.U32(), brush = r.U32();
            return gdi.Keep(handle, brush == 1 ? QPen(Qt::NoPen) : GdiPen(style, width, r.U32()));
        }
        case emrCreateBrush: {
            const quint32 handle = r.U32(), style = r.U32(), color = r.U32();
            return gdi.Keep(handle, GdiBrush(style, color, r.U32()));
        }
        case emrCreateMonoBrush:
        case emrCreatePatternBrush: {
            const quint32 handle = r.U32();
            r.Skip(4);
            const quint32 infoAt = r.U32(), infoSize = r.U32(), bitsAt = r.U32(), bitsSize = r.U32();
            return gdi.Keep(handle, QBrush(r.Dib(infoAt, infoSize, bitsAt, bitsSize)));
        }
        case emrCreateFont: {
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

        case emrEllipse: return gdi.Ellipse(r.Rect());
        case emrRectangle: return gdi.Rectangle(r.Rect());
        case emrRoundRect: {
            const QRectF box = r.Rect();
            return gdi.Rectangle(box, r.Size());
        }
        case emrArc: return arc(gaArc, false);
        case emrChord: return arc(gaChord, false);
        case emrPie: return arc(gaPie, false);
        case emrArcTo: return arc(gaArc, true);
        case emrLineTo: return gdi.Line({r.Point()}, false, true);
        case emrSetPixel: {
            const QPointF at = r.Point();
            return gdi.FillRect({at, QSizeF(1, 1)}, GdiColor(r.U32()));
        }

        case emrBeginPath: return gdi.BeginPath();
        case emrEndPath: return gdi.EndPath();
        case emrCloseFigure: return gdi.CloseFigure();
        case emrFillPath: return gdi.DrawPath(gpArea);
        case emrStrokeAndFillPath: return gdi.DrawPath(gpBoth);
        case emrStrokePath: return gdi.DrawPath(gpLine);
        case emrSelectClipPath: return gdi.ClipToPath(TGdiClip(r.U32()));
        case emrAbortPath: return gdi.BeginPath(), gdi.EndPath();
        case emrExcludeClipRect: return gdi.ClipToRect(r.Rect(), gcDiff);
        case emrIntersectClipRect: return gdi.ClipToRect(r.Rect(), gcAnd);
        case emrOffsetClipRgn: return gdi.MoveClip(r.Point());
        case emrSelectClipRgn: {
            const quint32 length = r.U32(), mode = r.U32();
            if (length == 0)
                s.Clip.reset();
            else
                gdi.ClipToDevice(r.Region(length), TGdiClip(mode));
            return;
        }
        case emrFillRgn: {
            r.Skip(16);
            const quint32 length = r.U32(), brush = r.U32();
            const QPainterPath region = r.Region(length);
            gdi.Save();
            gdi.Select(brush);
            gdi.Figure(region, gpArea);
            return gdi.Restore(-1);
        }

        case emrBitBlt:
        case emrStretchBlt:
        case emrAlphaBlend:
        case emrTransparentBlt: return Blit(gdi, r, kind);
        case emrGradientFill: return GradientFill(gdi, r);
        case emrSetDibToDevice: return StretchDib(gdi, r, false);
        case emrStretchDib: return StretchDib(gdi, r, true);
        case emrTextOutA: return Text(gdi, r, false);
        case emrTextOutW: return Text(gdi, r, true);
        case emrSmallTextOut: return SmallText(gdi, r);

        case emrPolyDraw:
        case emrPolyDraw16: return gdi.Skip(u"PolyDraw"_s);
        case emrAngleArc: return gdi.Skip(u"AngleArc"_s);
        case emrFloodFill: return gdi.Skip(u"FloodFill"_s);
        case emrFrameRgn: return gdi.Skip(u"FrameRgn"_s);
        case emrInvertRgn: return gdi.Skip(u"InvertRgn"_s);
        case emrPaintRgn: return gdi.Skip(u"PaintRgn"_s);
        case emrMaskBlt: return gdi.Skip(u"MaskBlt"_s);
        case emrPlgBlt: return gdi.Skip(u"PlgBlt"_s);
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
