#include "frames/elements/equipment/signs.h"

#include <algorithm>

#include "frames/pictures/art/brush.h"

namespace {

// Signs are drawn around the origin, in a square of this side.
constexpr double signSide = 14;

void DrawPadlock(QPainter& p, QRgb ink) {
    Art::Line(p, Art::Rect(-2.3, -4.3, 4.6, 7, 2.3), ink, 1.4);
    Art::Fill(p, Art::Rect(-4, -1, 8, 6, 1), ink);
}

QPainterPath ExclamationMark() {
    return Art::Rect(-0.8, -2, 1.6, 3.8) + Art::Rect(-0.8, 2.7, 1.6, 1.5);
}

}  // namespace

void DrawSign(QPainter& p, TSign sign, const QRect& cell, const QColor& color) {
    using Art::Fill, Art::Line, Art::Poly;
    const double scale = std::min(cell.width(), cell.height()) / signSide;
    if (sign == TSign::None || scale <= 0) return;
    const QRgb ink = color.rgb();
    p.save();
    p.setRenderHint(QPainter::Antialiasing);
    p.translate(QRectF(cell).center());
    p.scale(scale, scale);
    switch (sign) {
        case TSign::Runs: Fill(p, Poly({{-3.5, -4.5}, {4.5, 0}, {-3.5, 4.5}}), ink); break;
        case TSign::Time: Fill(p, Poly({{-4, -5}, {4, -5}, {-4, 5}, {4, 5}}), ink); break;
        case TSign::Lock: DrawPadlock(p, ink); break;
        case TSign::Stop: Fill(p, Art::Rect(-4.5, -1.4, 9, 2.8), ink); break;
        case TSign::Cross:
            Line(p, {{-3.5, -3.5}, {3.5, 3.5}}, ink, 2);
            Line(p, {{3.5, -3.5}, {-3.5, 3.5}}, ink, 2);
            break;
        case TSign::Warning: Fill(p, Art::Rect(-1.1, -5, 2.2, 6.5) + Art::Rect(-1.1, 3, 2.2, 2), ink); break;
        case TSign::Alarm: Fill(p, Poly({{0, -6}, {6.3, 5.3}, {-6.3, 5.3}}) - ExclamationMark(), ink); break;
        case TSign::None: break;
    }
    p.restore();
}

QColor InkOn(const QColor& ground) {
    constexpr int light = 140;
    return qGray(ground.rgb()) >= light ? Qt::black : Qt::white;
}
