#include "frames/pictures/gdi.h"

#include <cmath>

#include <QFontMetricsF>

#include "base/bytes.h"

TGdi::TGdi(QImage& onto, const QRectF& frame, QSizeF unit) : p(&onto), unit(unit) {
    outer.scale(onto.width() / frame.width(), onto.height() / frame.height());
    outer.translate(-frame.left(), -frame.top());
    p.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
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

// Those from bit 31 on are always there: white to black brushes, no brush, white, black and no pen, fonts.
void TGdi::Select(quint32 handle) {
    static const QRgb grays[] = {0xFFFFFF, 0xC0C0C0, 0x808080, 0x404040, 0x000000};
    const quint32 stock = handle & 0x7FFFFFFF;
    if (!(handle & 0x80000000)) {
        const auto it = objects.find(handle);
        if (it == objects.end()) return;
        if (const auto* pen = std::get_if<QPen>(&it->second)) S.Pen = *pen;
        if (const auto* brush = std::get_if<QBrush>(&it->second)) S.Brush = *brush;
        if (const auto* font = std::get_if<TGdiFont>(&it->second)) S.Font = *font;
    } else if (stock < 5) {
        S.Brush = QColor(grays[stock]);
    } else if (stock == 5) {
        S.Brush = Qt::NoBrush;
    } else if (stock < 9) {
        S.Pen = stock == 8 ? QPen(Qt::NoPen) : QPen(stock == 6 ? Qt::white : Qt::black, 0);
    } else if (stock >= 10 && stock <= 17) {
        S.Font = {};
    }
}

QTransform TGdi::ToDevice() const {
    double x = 1, y = 1;
    // Tenths and hundredths of a millimetre, hundredths and thousandths of an inch, twentieths of a point; upwards.
    static constexpr double size[] = {0.1, 0.01, 0.254, 0.0254, 25.4 / 1440};
    if (S.MapMode >= 2 && S.MapMode <= 6) {
        x = unit.width() * size[S.MapMode - 2], y = -unit.height() * size[S.MapMode - 2];
    } else if (S.MapMode >= 7 && S.Window.width() != 0 && S.Window.height() != 0) {
        x = S.View.width() / S.Window.width(), y = S.View.height() / S.Window.height();
        const double least = std::min(std::abs(x), std::abs(y));
        if (S.MapMode == 7) x = std::copysign(least, x), y = std::copysign(least, y);
    }
    return S.World * QTransform(x, 0, 0, y, S.ViewOrg.x() - S.WindowOrg.x() * x, S.ViewOrg.y() - S.WindowOrg.y() * y);
}

void TGdi::Prepare() {
    p.setTransform(outer);
    if (S.Clip)
        p.setClipPath(*S.Clip);
    else
        p.setClipping(false);
    p.setTransform(ToDevice() * outer);
}

void TGdi::Paint(const QPainterPath& shape, TGdiPart parts) {
    mask = {};
    Prepare();
    QPainterPath path = shape;
    path.setFillRule(S.Fill);
    const QTransform t = p.transform();
    if (parts & gpArea && S.Brush.style() != Qt::NoBrush) {
        QBrush brush = S.Brush;
        if (brush.style() != Qt::SolidPattern) {
            if (S.IsOpaque && !brush.texture().hasAlpha()) p.fillPath(path, S.Back);
            brush.setTransform(t.inverted());  // hatches keep their size
        }
        p.fillPath(path, brush);
    }
    if (!(parts & gpLine) || S.Pen.style() == Qt::NoPen) return;
    QPen pen = S.Pen;
    const double width = pen.widthF() * std::sqrt(std::abs(t.determinant()));
    if (width < 1) {
        pen.setWidth(1);
        pen.setCosmetic(true);
    }
    // Lines of odd width run through the middle of their pixels; between them they would be blurred.
    if (std::lrint(std::max(width, 1.0)) % 2) p.setTransform(t * QTransform::fromTranslate(0.5, 0.5));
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

// A path under way goes on from the current position, anything else begins there.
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

void TGdi::ClipTo(const QPainterPath& logical, Qt::ClipOperation how) {
    ClipToDevice(ToDevice().map(logical), how);
}
void TGdi::ClipToPath(Qt::ClipOperation how) {
    ClipTo(path, how);
    path = {};
}
void TGdi::ClipToDevice(const QPainterPath& device, Qt::ClipOperation how) {
    S.Clip = how == Qt::IntersectClip && S.Clip ? S.Clip->intersected(device) : device;
}

void TGdi::Text(QPointF at, const QString& text, const std::vector<double>& widths) {
    if (text.isEmpty()) return;
    const bool follows = S.TextAlign & 1;
    if (follows) at = S.At;
    const QFont font = S.Font.Font.Q();
    const QFontMetricsF metrics(font);
    const double natural = metrics.horizontalAdvance(text);
    double width = 0;
    for (double w : widths) width += w;
    if (width <= 0) width = natural;

    const quint32 across = S.TextAlign & 6, down = S.TextAlign & 24;
    const double left = across == 6 ? -width / 2 : across == 2 ? -width : 0;
    const double base = down == 24 ? 0 : down == 8 ? -metrics.descent() : metrics.ascent();

    Prepare();
    // Letters stand upright also where the coordinates run upwards.
    const QTransform t = p.transform();
    p.setTransform(QTransform::fromScale(t.m11() < 0 ? -1 : 1, t.m22() < 0 ? -1 : 1) *
                   QTransform::fromTranslate(at.x(), at.y()) * t);
    p.rotate(-S.Font.Turn);
    if (S.IsOpaque) p.fillRect(QRectF(left, base - metrics.ascent(), width, metrics.height()), S.Back);
    p.translate(left, base);
    if (natural > 0) p.scale(width / natural, 1);  // the place that the text had with its own font
    p.setFont(font);
    p.setPen(S.TextColor);
    p.drawText(QPointF(), text);
    if (follows) S.At += QPointF(across == 2 ? -width : across == 0 ? width : 0, 0);
}

void TGdi::FillRect(const QRectF& r, const QBrush& brush) {
    Prepare();
    p.fillRect(r.normalized(), brush);
}

// Pictures with holes were drawn in two steps: a mask cuts the place out, then the picture is laid into it. Here the
// mask waits and becomes the transparency of the second one.
void TGdi::Blit(const QRectF& r, const QImage& image, quint32 rop) {
    constexpr quint32 copy = 0x00CC0020, cut = 0x008800C6, lay = 0x00EE0086, invert = 0x00660046;
    if (image.isNull()) return;
    if (rop == cut) {
        mask = image;
        return;
    }
    QImage shown = image;
    if ((rop == lay || rop == invert) && mask.size() == image.size()) {
        QImage holes = mask.convertToFormat(QImage::Format_Grayscale8);
        holes.invertPixels();
        shown = image.convertToFormat(QImage::Format_ARGB32);
        shown.setAlphaChannel(holes);
    } else if (rop != copy && rop != lay) {
        return;
    }
    mask = {};
    Prepare();
    p.drawImage(r, shown);
}

// A bitmap without its file header.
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

QImage PartOf(const QImage& image, const QRectF& part) {
    const QRect r = part.toRect();
    return r.isEmpty() || r == image.rect() || !image.rect().contains(r) ? image : image.copy(r);
}
