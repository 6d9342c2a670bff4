#include "frames/pictures/art/sets.h"

using namespace Art;

namespace {

// A lamp: lit it shines over its rim.
void Lamp(QPainter& p, TTone glass, bool isLit) {
    if (isLit)
        for (int i = 0; i < 12; ++i) {
            QTransform t;
            t.translate(30, 30).rotate(30 * i);
            Line(p, t.map(Poly({{0, -25}, {0, -28}})), glass.Base, 3);
        }
    Body(p, Circle(30, 30, 20.5), Steel, 1.4);
    Body(p, Circle(30, 30, 15.5), glass, 1.4, 0, isLit ? 1 : 0.7);
    if (isLit) Fill(p, Circle(30, 30, 9), glass.Light);
    QPainterPath gloss;
    gloss.addEllipse(QPointF(26, 23), 5, 3);
    Fill(p, gloss, isLit ? White : Off.Light);
}

// A siren: sounding it sends out waves.
void Siren(QPainter& p, TTone tone, bool sounds) {
    Fill(p, Poly({{16, 36}, {24, 36}, {27, 50}, {19, 50}}), Ink);
    Body(p, Rect(5.5, 23.5, 12, 14, 2), tone, 1.4);
    Body(p, Poly({{17, 24}, {39, 11}, {39, 50}, {17, 37}}), tone, 1.4);
    if (!sounds) return;
    for (double r : {6.0, 12.0, 18.0}) {
        QPainterPath wave;
        const QRectF box(41 - r, 30.5 - r, 2 * r, 2 * r);
        wave.arcMoveTo(box, -40);
        wave.arcTo(box, -40, 80);
        Line(p, wave, tone.Base, 3);
    }
}

void PointOn(QPainter& p) {
    Lamp(p, On, true);
}
void PointOff(QPainter& p) {
    Lamp(p, {Off.Dark, 0xFF6C767E, 0xFF4E575E}, false);
}
void SirenOn(QPainter& p) {
    Siren(p, Red, true);
}
void SirenOff(QPainter& p) {
    Siren(p, Off, false);
}

constexpr TStatePicture point[] = {{u"OnState_Point", PointOn},
                                   {u"OffState_Point", PointOff},
                                   {u"OnState_Megafon", SirenOn},
                                   {u"OffState_Megafon", SirenOff}};

}  // namespace

const std::span<const TStatePicture> Art::PointPictures = point;
