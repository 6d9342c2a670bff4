#include "frames/pictures/gdi.h"

#include <cmath>
#include <numeric>

#include <QFontMetricsF>

#include "base/bytes.h"

namespace {

// By TGdiMix, from gxBlack on.
constexpr QPainter::CompositionMode mixModes[] = {
    QPainter::RasterOp_ClearDestination,        QPainter::RasterOp_NotSourceAndNotDestination,
    QPainter::RasterOp_NotSourceAndDestination, QPainter::RasterOp_NotSource,
    QPainter::RasterOp_SourceAndNotDestination, QPainter::RasterOp_NotDestination,
    QPainter::RasterOp_SourceXorDestination,    QPainter::RasterOp_NotSourceOrNotDestination,
    QPainter::RasterOp_SourceAndDestination,    QPainter::RasterOp_NotSourceXorDestination,
    QPainter::CompositionMode_Destination,      QPainter::RasterOp_NotSourceOrDestination,
    QPainter::CompositionMode_SourceOver,       QPainter::RasterOp_SourceOrNotDestination,
    QPainter::RasterOp_SourceOrDestination,     QPainter::RasterOp_SetDestination,
};

// Damaged numbers give shapes of a size that Qt's rasteriser overflows on, or needs minutes for.
bool IsDrawable(const QRectF& pixels) {
    constexpr double farthest = 1e6;
    return std::abs(pixels.left()) < farthest && std::abs(pixels.right()) < farthest &&
           std::abs(pixels.top()) < farthest && std::abs(pixels.bottom()) < farthest;
}

QPainterPath RectPath(const QRectF& r) {
    QPainterPath path;
    path.addRect(r);
    return path;
}

}  // namespace

TGdi::TGdi(QImage& onto, const QRectF& frame, QSizeF unit, int oversampling)
    : p(&onto), frame(frame), unit(unit), oversampling(oversampling), opaque(!onto.hasAlphaChannel()) {
    outer.scale(onto.width() / frame.width(), onto.height() / frame.height());
    outer.translate(-frame.left(), -frame.top());
    p.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform, !opaque);
}

void TGdi::Restore(int level) {
    const auto count = int(saved.size()), to = level < 0 ? count + level : level - 1;
    if (to < 0 || to >= count) return;
    S = saved[size_t(to)];
    saved.resize(size_t(to));
}

quint32 TGdi::KeepAnywhere(TGdiObject object) {
    quint32 free = 0;
    while (objects.count(free)) ++free;
    Keep(free, std::move(object));
    return free;
}

// A handle with bit 31 names a stock object.
void TGdi::Select(quint32 handle) {
    static const QRgb grays[] = {0xFFFFFF, 0xC0C0C0, 0x808080, 0x404040, 0x000000};
    enum : quint32 { noBrush = 5, whitePen, blackPen, noPen, firstFont = 10, lastFont = 17 };
    const quint32 stock = handle & 0x7FFFFFFF;
    if (!(handle & 0x80000000)) {
        const auto it = objects.find(handle);
        if (it == objects.end()) return;
        if (const auto* pen = std::get_if<QPen>(&it->second)) S.Pen = *pen;
        if (const auto* brush = std::get_if<QBrush>(&it->second)) S.Brush = *brush;
        if (const auto* font = std::get_if<TGdiFont>(&it->second)) S.Font = *font;
    } else if (stock < noBrush) {
        S.Brush = QColor(grays[stock]);
    } else if (stock == noBrush) {
        S.Brush = Qt::NoBrush;
    } else if (stock <= noPen) {
        S.Pen = stock == noPen ? QPen(Qt::NoPen) : QPen(stock == whitePen ? Qt::white : Qt::black, 0);
    } else if (stock >= firstFont && stock <= lastFont) {
        S.Font = {};
    }
}

QTransform TGdi::ToDevice() const {
    double x = 1, y = 1;
    // Tenths and hundredths of a millimetre, hundredths and thousandths of an inch, twentieths of a point; upwards.
    static constexpr double size[] = {0.1, 0.01, 0.254, 0.0254, 25.4 / 1440};
    if (S.MapMode >= gmTenthsOfMm && S.MapMode <= gmTwips) {
        const double mm = size[S.MapMode - gmTenthsOfMm];
        x = unit.width() * mm, y = -unit.height() * mm;
    } else if (S.MapMode >= gmIsotropic && S.Window.width() != 0 && S.Window.height() != 0) {
        x = S.View.width() / S.Window.width(), y = S.View.height() / S.Window.height();
        const double least = std::min(std::abs(x), std::abs(y));
        if (S.MapMode == gmIsotropic) x = std::copysign(least, x), y = std::copysign(least, y);
    }
    return S.World * QTransform(x, 0, 0, y, S.ViewOrg.x() - S.WindowOrg.x() * x, S.ViewOrg.y() - S.WindowOrg.y() * y);
}

bool TGdi::Prepare(TGdiMix mix) {
    if (mix < gxBlack || mix > gxWhite) mix = gxCopy;
    if (mix == gxKeep) return false;
    if (mix != gxCopy && !opaque) {
        needsOpaque = true;
        return false;
    }
    p.setCompositionMode(mixModes[mix - gxBlack]);
    p.setTransform(outer);
    if (S.Clip)
        p.setClipPath(*S.Clip);
    else
        p.setClipping(false);
    p.setTransform(ToDevice() * outer);
    return true;
}

void TGdi::Paint(const QPainterPath& shape, TGdiPart parts) {
    if (!Prepare(S.Mix)) return;
    QPainterPath path = shape;
    path.setFillRule(S.Fill);
    const QTransform t = p.transform();
    if (!IsDrawable(t.mapRect(path.controlPointRect()))) return;
    if (parts & gpArea && S.Brush.style() != Qt::NoBrush) {
        QBrush brush = S.Brush;
        if (brush.style() != Qt::SolidPattern) {
            if (S.IsOpaque && !brush.texture().hasAlpha()) p.fillPath(path, S.Back);
            brush.setTransform(QTransform::fromScale(oversampling, oversampling) *
                               t.inverted());  // hatches keep their size
        }
        p.fillPath(path, brush);
    }
    if (!(parts & gpLine) || S.Pen.style() == Qt::NoPen) return;
    QPen pen = S.Pen;
    const double width = pen.widthF() * std::sqrt(std::abs(t.determinant()));
    if (!IsDrawable(t.mapRect(QRectF(0, 0, pen.widthF(), pen.widthF())).translated(-t.dx(), -t.dy()))) return;
    if (width < oversampling) {
        pen.setWidth(oversampling);
        pen.setCosmetic(true);
    }
    // Lines of odd width run through the middle of their pixels; between them they would be blurred.
    if (std::lrint(std::max(width / oversampling, 1.0)) % 2)
        p.setTransform(t * QTransform::fromTranslate(oversampling / 2.0, oversampling / 2.0));
    p.strokePath(path, pen);
}

void TGdi::Figure(const QPainterPath& figure, TGdiPart parts) {
    if (recording)
        path.addPath(figure);
    else
        Paint(figure, parts);
}

void TGdi::Polygon(const QPolygonF& points) {
    QPainterPath figure;
    figure.addPolygon(points);
    figure.closeSubpath();
    Figure(figure);
}

// The path that a line from the current position is added to: the one being recorded, or a new one.
QPainterPath TGdi::Start() const {
    if (!recording) return QPainterPath(S.At);
    QPainterPath begun = path;
    if (begun.isEmpty() || begun.currentPosition() != S.At) begun.moveTo(S.At);
    return begun;
}

void TGdi::Line(const QPolygonF& points, bool isBezier, bool continues) {
    if (points.isEmpty()) return;
    QPainterPath line = continues ? Start() : QPainterPath(points[0]);
    const qsizetype first = continues ? 0 : 1;
    if (isBezier)
        for (qsizetype i = first; i + 2 < points.size(); i += 3) line.cubicTo(points[i], points[i + 1], points[i + 2]);
    else
        for (qsizetype i = first; i < points.size(); ++i) line.lineTo(points[i]);
    if (continues) S.At = points.back();
    if (continues && recording)
        path = line;
    else
        Figure(line, gpLine);
}

void TGdi::Rectangle(const QRectF& r, QSizeF corner) {
    QPainterPath figure;
    if (corner.isEmpty())
        figure.addRect(r);
    else
        figure.addRoundedRect(r, corner.width() / 2, corner.height() / 2);
    Figure(figure);
}

void TGdi::Ellipse(const QRectF& r) {
    QPainterPath figure;
    figure.addEllipse(r);
    Figure(figure);
}

void TGdi::Arc(TGdiArc kind, const QRectF& r, QPointF from, QPointF to, bool continues) {
    if (r.isEmpty()) return;
    const auto angle = [&](QPointF at) {
        const QPointF d = at - r.center();
        return std::atan2(-d.y() / r.height(), d.x() / r.width()) * 180 / M_PI;
    };
    const double begin = angle(from);
    double sweep = angle(to) - begin;
    if (S.ArcClockwise && sweep >= 0) sweep -= 360;
    if (!S.ArcClockwise && sweep <= 0) sweep += 360;

    QPainterPath figure;
    if (continues)
        figure = Start();
    else if (kind == gaPie)
        figure.moveTo(r.center());
    else
        figure.arcMoveTo(r, begin);
    figure.arcTo(r, begin, sweep);
    if (continues) S.At = figure.currentPosition();
    if (kind != gaArc) figure.closeSubpath();
    if (continues && recording)
        path = figure;
    else
        Figure(figure, kind == gaArc ? gpLine : gpBoth);
}

void TGdi::BeginPath() {
    path = {};
    recording = true;
}
void TGdi::CloseFigure() {
    path.closeSubpath();
}
void TGdi::DrawPath(TGdiPart parts) {
    Paint(path, parts);
    path = {};
}

void TGdi::ClipToRect(const QRectF& logical, TGdiClip how) {
    ClipToDevice(ToDevice().map(RectPath(logical)), how);
}

void TGdi::ClipToPath(TGdiClip how) {
    path.setFillRule(S.Fill);
    ClipToDevice(ToDevice().map(std::exchange(path, {})), how);
}

void TGdi::MoveClip(QPointF by) {
    const QTransform t = ToDevice();
    if (S.Clip) ClipToDevice(S.Clip->translated(t.map(by) - t.map(QPointF())), gcCopy);
}

void TGdi::ClipToDevice(const QPainterPath& device, TGdiClip how) {
    if (!IsDrawable(outer.mapRect(device.controlPointRect()))) {
        // Programs say "everything" with the largest rectangle that they can write.
        const QRectF seen = device.controlPointRect() & frame;
        if (IsDrawable(outer.mapRect(seen))) ClipToDevice(RectPath(seen), how);
        return;
    }
    const QPainterPath before = S.Clip.value_or(RectPath(frame));
    switch (how) {
        case gcAnd: S.Clip = S.Clip ? before & device : device; break;
        case gcOr: S.Clip = before | device; break;
        case gcXor: S.Clip = (before - device) | (device - before); break;
        case gcDiff: S.Clip = before - device; break;
        case gcCopy: S.Clip = device; break;
    }
}

// Letters are outlines of one size, scaled like any other figure. A font of the recorded height would not do: that is
// in logical units, which may be thousands to a letter, and the font engine crashes on an extreme stretch.
void TGdi::Text(QPointF at, const QString& text, const std::vector<double>& widths) {
    enum : quint32 { movesPosition = 1, right = 2, center = 6, bottom = 8, baseLine = 24 };
    constexpr int outlineHeight = 256, defaultHeight = 11;
    if (text.isEmpty()) return;
    if (S.TextAlign & movesPosition) at = S.At;
    TFont outlines = S.Font.Font;
    const double scale = (outlines.Height ? std::abs(double(outlines.Height)) : defaultHeight) / outlineHeight;
    outlines.Height = outlines.Height > 0 ? outlineHeight : -outlineHeight;
    const QFont font = outlines.Q();
    const QFontMetricsF metrics(font);
    const double natural = metrics.horizontalAdvance(text) * scale;
    const double ascent = metrics.ascent() * scale, descent = metrics.descent() * scale;
    double width = std::accumulate(widths.begin(), widths.end(), 0.0);
    if (width <= 0) width = natural;

    const quint32 across = S.TextAlign & center, down = S.TextAlign & baseLine;
    const double left = across == center ? -width / 2 : across == right ? -width : 0;
    const double base = down == baseLine ? 0 : down == bottom ? -descent : ascent;
    if (S.TextAlign & movesPosition) S.At.rx() += across == center ? 0 : across == right ? -width : width;

    Prepare();
    // Letters stand upright also where the coordinates run upwards.
    const QTransform t = p.transform();
    p.setTransform(QTransform::fromScale(t.m11() < 0 ? -1 : 1, t.m22() < 0 ? -1 : 1) *
                   QTransform::fromTranslate(at.x(), at.y()) * t);
    p.rotate(-S.Font.Turn);
    const QRectF box(left, base - ascent, width, ascent + descent);
    if (natural <= 0 || !IsDrawable(p.transform().mapRect(box))) return;
    if (S.IsOpaque) p.fillRect(box, S.Back);
    p.translate(left, base);
    p.scale(scale * width / natural, scale);  // as wide as the text was in its own font
    QPainterPath letters;
    letters.setFillRule(Qt::WindingFill);
    letters.addText(QPointF(), font, text);
    p.fillPath(letters, S.TextColor);
}

void TGdi::Fill(const QPolygonF& area, const QBrush& brush, TGdiMix mix) {
    if (!Prepare(mix) || !IsDrawable(p.transform().mapRect(area.boundingRect()))) return;
    QPainterPath figure;
    figure.addPolygon(area);
    p.fillPath(figure, brush);
}

void TGdi::FillRect(const QRectF& r, const QBrush& brush) {
    Fill(r, brush);
}

void TGdi::FillGradient(const TGdiVertex& from, const TGdiVertex& to, Qt::Orientation direction) {
    QLinearGradient gradient(
        from.At, direction == Qt::Horizontal ? QPointF(to.At.x(), from.At.y()) : QPointF(from.At.x(), to.At.y()));
    gradient.setStops({{0, from.Color}, {1, to.Color}});
    Fill(QRectF(from.At, to.At), gradient);
}

// Qt has no gradient between three colours: a small texture holds it, with its axes along two sides of the triangle.
void TGdi::FillGradient(const TGdiVertex& a, const TGdiVertex& b, const TGdiVertex& c) {
    constexpr int steps = 32, margin = 2;  // a texture repeats, and smoothing would mix its opposite edges
    QImage texture(steps + 2 * margin, steps + 2 * margin, QImage::Format_RGB32);
    for (int y = 0; y < texture.height(); ++y)
        for (int x = 0; x < texture.width(); ++x) {
            const double u = (x + 0.5 - margin) / steps, v = (y + 0.5 - margin) / steps;
            const auto blend = [&](int (QColor::*channel)() const) {
                const double sum =
                    (a.Color.*channel)() * (1 - u - v) + (b.Color.*channel)() * u + (c.Color.*channel)() * v;
                return std::clamp(qRound(sum), 0, 255);
            };
            texture.setPixel(x, y, qRgb(blend(&QColor::red), blend(&QColor::green), blend(&QColor::blue)));
        }
    const QPointF u = (b.At - a.At) / steps, v = (c.At - a.At) / steps, origin = a.At - (u + v) * margin;
    QBrush brush(texture);
    brush.setTransform({u.x(), u.y(), v.x(), v.y(), origin.x(), origin.y()});
    // Neighbouring triangles with smoothed edges would show a seam.
    p.setRenderHint(QPainter::Antialiasing, false);
    Fill(QPolygonF({a.At, b.At, c.At}), brush);
    p.setRenderHint(QPainter::Antialiasing, !opaque);
}

// The bits of a truth table are numbered by brush * 4 + bitmap * 2 + what is below.
void TGdi::BlitBrush(const QRectF& r, quint32 rop) {
    const quint32 table = rop >> 16;
    const auto mix = TGdiMix(gxBlack + ((table & 0b11) | (table >> 2 & 0b1100)));
    if (mix == gxBlack || mix == gxWhite)
        Fill(r, mix == gxBlack ? Qt::black : Qt::white);
    else
        Fill(r, S.Brush, mix);
}

void TGdi::Blit(const QRectF& r, const QImage& image, quint32 rop, double opacity) {
    // The half of the table for a white brush: the few operations that use both a brush and a bitmap are rare.
    if (image.isNull() || !Prepare(TGdiMix(gxBlack + (rop >> 20 & 0b1111)))) return;
    const QRectF pixels = p.transform().mapRect(r.normalized());
    if (!IsDrawable(pixels) || std::min(pixels.width(), pixels.height()) < 0.01) return;
    p.setOpacity(opacity);
    p.drawImage(r.normalized(), image.mirrored(r.width() < 0, r.height() < 0));
    p.setOpacity(1);
}

// Metafiles hold a bitmap without its file header.
QImage DibImage(QByteArrayView info, QByteArrayView bits) {
    TByteWriter file;
    file.Bytes("BM");
    file.U32(quint32(14 + info.size() + bits.size()));
    file.U32(0);
    file.U32(quint32(14 + info.size()));
    file.Bytes(info);
    file.Bytes(bits);
    return QImage::fromData(file.Data(), "BMP");
}

// Qt's reader takes the fourth byte of such a pixel for padding.
QImage AlphaDibImage(QByteArrayView info, QByteArrayView bits) {
    TByteReader head(info), pixels(bits);
    head.Skip(4);
    const qint64 width = head.I32(), signedHeight = head.I32(), height = std::abs(signedHeight);
    head.Skip(2);
    if (head.U16() != 32 || width <= 0 || height == 0 || width * height > bits.size() / 4) return {};
    QImage image(int(width), int(height), QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) image.setPixel(x, y, pixels.U32());
    return image.mirrored(false, signedHeight > 0);
}

QImage PartOf(const QImage& image, const QRectF& part) {
    const QRectF area = part.normalized();
    const bool inside = !area.isEmpty() && QRectF(image.rect()).contains(area);
    return (inside ? image.copy(area.toRect()) : image).mirrored(part.width() < 0, part.height() < 0);
}
