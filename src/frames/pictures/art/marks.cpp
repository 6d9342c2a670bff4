#include "frames/pictures/art/marks.h"

namespace Art {

void ManualMark(QPainter& p, QPointF c, double r) {
    Body(p, Circle(c.x(), c.y(), r - 0.5), Yellow, 1.4, 0, 1);
    Fill(p, Letter(u"Р", c, r * 1.15), Ink);
}

void LocalMark(QPainter& p, QPointF c, double r) {
    Body(p, Rect(c.x() - r + 0.5, c.y() - r + 0.5, 2 * r - 1, 2 * r - 1, 2), Blue, 1.4, 0, 1);
    Fill(p, Letter(u"М", c, r * 1.15), White);
}

namespace {

void Lock(QPainter& p, QPointF c, double r, TTone tone, bool isOpen) {
    Body(p, Rect(c.x() - r + 0.5, c.y() - r + 0.5, 2 * r - 1, 2 * r - 1, 2), tone, 1.4, 0, 1);
    QPainterPath bow(c + QPointF(-r * 0.32, 0));
    bow.lineTo(c + QPointF(-r * 0.32, -r * 0.25));
    bow.arcTo(QRectF(c.x() - r * 0.32, c.y() - r * 0.62, r * 0.64, r * 0.7), 180, -180);
    if (!isOpen) bow.lineTo(c + QPointF(r * 0.32, 0));
    Line(p, bow, White, r * 0.2);
    Fill(p, Rect(c.x() - r * 0.52, c.y() - r * 0.06, r * 1.04, r * 0.7, 1), White);
}

}  // namespace

void BlockMark(QPainter& p, QPointF c, double r) {
    Lock(p, c, r, {0, Ink, 0}, false);
}
void OverrideMark(QPainter& p, QPointF c, double r) {
    Lock(p, c, r, Brown, true);
}

void AlarmMark(QPainter& p, QPointF c, double r) {
    const double top = c.y() - r, bottom = c.y() + r * 0.85;
    const QPainterPath sign = Poly({{c.x(), top}, {c.x() + r * 1.12, bottom}, {c.x() - r * 1.12, bottom}});
    Line(p, sign, White, 3.6);
    Line(p, sign, Red.Dark, 1.6);
    Fill(p, sign, Red.Base);
    Fill(p,
         Poly({{c.x() - r * 0.16, c.y() - r * 0.42},
               {c.x() + r * 0.16, c.y() - r * 0.42},
               {c.x() + r * 0.1, c.y() + r * 0.3},
               {c.x() - r * 0.1, c.y() + r * 0.3}}),
         White);
    Fill(p, Circle(c.x(), c.y() + r * 0.56, r * 0.15), White);
}

void MovingMark(QPainter& p, QPointF c, double r) {
    Body(p, Circle(c.x(), c.y(), r - 0.5), Amber, 1.4, 0, 1);
    for (int half = 0; half < 2; ++half) {
        QTransform t;
        t.translate(c.x(), c.y()).rotate(180 * half);
        QPainterPath arc;
        arc.arcMoveTo(-r * 0.5, -r * 0.5, r, r, 170);
        arc.arcTo(-r * 0.5, -r * 0.5, r, r, 170, -120);
        Line(p, t.map(arc), Ink, r * 0.2);
        Fill(p, t.map(Poly({{r * 0.2, -r * 0.62}, {r * 0.68, -r * 0.5}, {r * 0.52, -r * 0.02}})), Ink);
    }
}

void Crossed(QPainter& p, const QRectF& r) {
    for (const auto& [width, color] : {std::pair(7.0, White), {4.0, Brown.Base}}) {
        Line(p, {r.topLeft(), r.bottomRight()}, color, width);
        Line(p, {r.topRight(), r.bottomLeft()}, color, width);
    }
}

}  // namespace Art
