// What our own pictures are drawn with: one ink for every outline, a few tones that mean the same everywhere, and
// shapes that are lit from above. Only filled shapes and plain lines, so that a picture can also become a metafile.
//
// Every state shows in shape or place as well as in colour: one man in twelve can't tell green from red.
#pragma once

#include <QPainter>
#include <QPainterPath>

namespace Art {

struct TTone {
    QRgb Light, Base, Dark;
};
constexpr QRgb Ink = 0xFF2A3138, White = 0xFFFFFFFF;
constexpr TTone Steel{0xFFEDF0F2, 0xFFC3CAD0, 0xFF98A2AA}, Off{0xFFE4E7EA, 0xFFB4BBC2, 0xFF8B959E},
    On{0xFF6FE07A, 0xFF1FAF3B, 0xFF12822A}, Red{0xFFFF8A7A, 0xFFE3261B, 0xFFA8150D},
    Amber{0xFFFFE27A, 0xFFFFB703, 0xFFD08A00}, Blue{0xFF8DBBFF, 0xFF2B6CE0, 0xFF1A48A6},
    Brown{0xFFC99A6C, 0xFF96602F, 0xFF6B4220}, Yellow{0xFFFFF6A0, 0xFFFFDD1F, 0xFFD6B200};

QPainterPath Rect(double x, double y, double w, double h, double round = 0);
QPainterPath Circle(double x, double y, double r);  // around a centre
QPainterPath Poly(std::initializer_list<QPointF> corners);
QPainterPath Letter(const char16_t* text, QPointF centre, double height);  // bold; the height is that of a capital

void Fill(QPainter& p, const QPainterPath& shape, QRgb color);
void Line(QPainter& p, const QPainterPath& line, QRgb color, double width);
void Line(QPainter& p, std::initializer_list<QPointF> points, QRgb color, double width);
// A body with its outline; light falls on the part above "light", shadow lies below "shade" (shares of its height).
void Body(QPainter& p, const QPainterPath& shape, TTone tone, double line = 1, double light = 0.32,
          double shade = 0.74);
// What stands upright is lit from the left.
void Column(QPainter& p, const QPainterPath& shape, TTone tone, double line = 1);

}  // namespace Art
