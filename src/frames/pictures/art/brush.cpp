#include "frames/pictures/art/brush.h"

#include <QFont>
#include <QPen>

namespace Art {

QPainterPath Rect(double x, double y, double w, double h, double round) {
    QPainterPath path;
    path.addRoundedRect(x, y, w, h, round, round);
    return path;
}
QPainterPath Circle(double x, double y, double r) {
    QPainterPath path;
    path.addEllipse(QPointF(x, y), r, r);
    return path;
}
QPainterPath Poly(std::initializer_list<QPointF> corners) {
    QPainterPath path;
    path.addPolygon(QPolygonF(QList<QPointF>(corners)));
    path.closeSubpath();
    return path;
}
QPainterPath Letter(const char16_t* text, QPointF centre, double height) {
    QFont font(QStringLiteral("Liberation Sans"));
    font.setPixelSize(100);
    font.setBold(true);
    QPainterPath path;
    path.addText(0, 0, font, QString::fromUtf16(text));
    const QRectF box = path.boundingRect();
    QTransform t;
    t.translate(centre.x(), centre.y());
    t.scale(height / 72, height / 72);  // a capital of this font is 72 of its 100 pixels high
    t.translate(-box.center().x(), 36);
    return t.map(path);
}

void Fill(QPainter& p, const QPainterPath& shape, QRgb color) {
    p.fillPath(shape, QColor::fromRgba(color));
}
void Line(QPainter& p, const QPainterPath& line, QRgb color, double width) {
    p.strokePath(line, QPen(QColor::fromRgba(color), width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
}
void Line(QPainter& p, std::initializer_list<QPointF> points, QRgb color, double width) {
    QPainterPath path;
    path.addPolygon(QPolygonF(QList<QPointF>(points)));
    Line(p, path, color, width);
}

namespace {

void Lit(QPainter& p, const QPainterPath& shape, const QRectF& light, const QRectF& shade, TTone tone, double line) {
    const auto part = [&](const QRectF& r) { return shape.intersected(Rect(r.x(), r.y(), r.width(), r.height())); };
    Fill(p, shape, tone.Base);
    if (!light.isEmpty()) Fill(p, part(light), tone.Light);
    if (!shade.isEmpty()) Fill(p, part(shade), tone.Dark);
    if (line > 0) p.strokePath(shape, QPen(QColor::fromRgba(Ink), line, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
}

}  // namespace

void Body(QPainter& p, const QPainterPath& shape, TTone tone, double line, double light, double shade) {
    const QRectF b = shape.boundingRect();
    Lit(p, shape, {b.x(), b.y(), b.width(), b.height() * light},
        {b.x(), b.y() + b.height() * shade, b.width(), b.height() * (1 - shade)}, tone, line);
}
void Column(QPainter& p, const QPainterPath& shape, TTone tone, double line) {
    const QRectF b = shape.boundingRect();
    Lit(p, shape, {b.x(), b.y(), b.width() * 0.32, b.height()},
        {b.x() + b.width() * 0.74, b.y(), b.width() * 0.26, b.height()}, tone, line);
}

}  // namespace Art
