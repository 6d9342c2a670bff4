// Regulators: the valve that one drives, and its own faceplate.
#include "frames/pictures/art/sets.h"

using namespace Art;

namespace {

// A control valve: its drive is a dome. What is said of its manner of control stands to the right of the dome.
void Valve(QPainter& p, TTone tone) {
    Line(p, {{22, 36}, {22, 14}}, Ink, 3);
    QPainterPath dome(QPointF(10, 15));
    dome.arcTo(QRectF(10, 3, 24, 24), 180, -180);
    dome.closeSubpath();
    Body(p, dome, tone, 1.4, 0.45, 1);
    Body(p, Poly({{3, 24}, {22, 33.5}, {41, 24}, {41, 47}, {22, 37.5}, {3, 47}}), tone, 1.4);
}
void Fine(QPainter& p) {
    Valve(p, On);
}
// At the end of what it may open or close: a stop on either side of the neck.
void AtLimit(QPainter& p) {
    Valve(p, Yellow);
    Fill(p, Rect(12, 26, 4, 19), Ink);
    Fill(p, Rect(28, 26, 4, 19), Ink);
}
void OffPlace(QPainter& p) {
    Valve(p, Red);
    Fill(p, Rect(20, 25, 4, 14), White);
    Fill(p, Circle(22, 43.5, 2.2), White);
}
void Plate(QPainter& p, QRgb ground, QRgb ink, const char16_t* letter) {
    Fill(p, Rect(40, 2, 18, 18, 2), Ink);
    Fill(p, Rect(41.5, 3.5, 15, 15, 1), ground);
    Fill(p, Letter(letter, {49, 11}, 11), ink);
}
void RegulatorLocal(QPainter& p) {
    Plate(p, Ink, White, u"М");
}
void RegulatorManual(QPainter& p) {
    Plate(p, White, Ink, u"Р");
}
void Forced(QPainter& p) {
    Plate(p, Yellow.Base, Ink, u"Р");
    Line(p, {{42, 23}, {56, 23}}, Red.Base, 3);
}

constexpr TStatePicture pidValve[] = {{u"GreenPic", Fine},
                                      {u"YellowPic", AtLimit},
                                      {u"RedPic", OffPlace},
                                      {u"BlackBGPic", RegulatorLocal},
                                      {u"WhiteBGPic", RegulatorManual},
                                      {u"YellowBGPic", Forced}};

// The faceplate: a measuring head above, the valve below, and between them a plate that bears the caption.
void Faceplate(QPainter& p, TTone tone, const char16_t* sign) {
    Line(p, {{30, 30}, {30, 84}}, Ink, 3);
    Body(p, Circle(30, 17, 14.5), Steel, 1.4);
    Body(p, Circle(30, 17, 10), {0, White, 0}, 1, 0, 1);
    if (sign)
        Fill(p, Letter(sign, {30, 17}, 11), tone.Dark);
    else
        Line(p, {{30, 20}, {35, 11}}, Ink, 2);
    Body(p, Poly({{0.5, 50}, {10, 37.5}, {50, 37.5}, {59.5, 50}, {50, 62.5}, {10, 62.5}}), tone, 1, 0, 1);
    Body(p, Poly({{8, 74}, {30, 83.5}, {52, 74}, {52, 97}, {30, 87.5}, {8, 97}}), tone, 1.4);
}
void Works(QPainter& p) {
    Faceplate(p, {On.Light, 0xFF7FE08A, On.Dark}, nullptr);
}
void Warns(QPainter& p) {
    Faceplate(p, Yellow, u"!");
}
void Follows(QPainter& p) {
    Faceplate(p, {Blue.Light, 0xFFA9CCFF, Blue.Dark}, u"=");
}
void Idle(QPainter& p) {
    Faceplate(p, {White, 0xFFF4F6F7, Off.Base}, nullptr);
}
void RedSquare(QPainter& p) {
    Body(p, Rect(46.5, 2.5, 11, 11), Red, 1, 0, 1);
}
void BlackSquare(QPainter& p) {
    Fill(p, Rect(46, 2, 12, 12), Ink);
}
void Nothing(QPainter&) {}

constexpr TStatePicture faceplate[] = {{u"GreenPic", Works}, {u"YellowPic", Warns},     {u"BluePic", Follows},
                                       {u"WhitePic", Idle},  {u"RedSquare", RedSquare}, {u"BlackSquare", BlackSquare},
                                       {u"NotUsed", Nothing}};

}  // namespace

const std::span<const TStatePicture> Art::PidValvePictures = pidValve, Art::PidPictures = faceplate;
