// A belt that weighs what it carries. The element writes its comment above line 18 and its load from line 48 on, and
// the load as a number to the right of the hopper.
#include "frames/pictures/art/sets.h"

using namespace Art;

namespace {

void Belt(QPainter& p, TTone tone) {
    Body(p, Rect(1.5, 35.5, 57, 11, 5.5), tone, 1.4, 0.35, 0.7);
    for (double x : {7.0, 53.0}) Body(p, Circle(x, 41, 3), Steel, 1, 0, 1);
}
void Stands(QPainter& p) {
    Belt(p, Off);
}
void Runs(QPainter& p) {
    Belt(p, On);
    for (double x : {16.0, 27.0, 38.0}) Line(p, {{x, 38}, {x + 4, 41}, {x, 44}}, White, 2);
}
// What is wrong lies on the belt, each in its place.
void TooLittle(QPainter& p) {
    AlarmMark(p, {25, 41}, 6.5);
}
void Emergency(QPainter& p) {
    Fill(p, Poly({{49, 34}, {54, 34}, {57.5, 37.5}, {57.5, 43.5}, {54, 47}, {49, 47}, {45.5, 43.5}, {45.5, 37.5}}),
         White);
    Fill(p, Poly({{49.5, 35}, {53.5, 35}, {56.5, 38}, {56.5, 43}, {53.5, 46}, {49.5, 46}, {46.5, 43}, {46.5, 38}}),
         Red.Base);
    Fill(p, Rect(48, 39.2, 7, 2.8), White);
}
void RunOff(QPainter& p) {
    for (const auto& [width, color] : {std::pair(5.0, White), {2.6, Red.Base}}) {
        Line(p, {{33, 36}, {40, 46}}, color, width);
        Line(p, {{40, 36}, {33, 46}}, color, width);
    }
}
void Hopper(QPainter& p) {
    Body(p, Poly({{1.5, 18.5}, {17.5, 18.5}, {13, 33.5}, {6, 33.5}}), Steel, 1.4);
}

constexpr TStatePicture feeder[] = {{u"TooLittle", TooLittle}, {u"Emergency", Emergency}, {u"RunOff", RunOff},
                                    {u"Stopped", Stands},      {u"Running", Runs},        {u"Hopper", Hopper}};

}  // namespace

const std::span<const TStatePicture> Art::FeederPictures = feeder;
