#include "frames/pictures/art/sets.h"

using namespace Art;

namespace {

void ServoCasing(QPainter& p, TTone tone) {
    Body(p, Circle(15, 15, 11), tone, 1.4, 0.3, 0.78);
}
void Up(QPainter& p) {
    ServoCasing(p, On);
    Fill(p, Poly({{15, 6.5}, {22, 15}, {17.5, 15}, {17.5, 23}, {12.5, 23}, {12.5, 15}, {8, 15}}), White);
}
void Down(QPainter& p) {
    ServoCasing(p, On);
    Fill(p, Poly({{15, 23.5}, {22, 15}, {17.5, 15}, {17.5, 7}, {12.5, 7}, {12.5, 15}, {8, 15}}), White);
}
void ServoStands(QPainter& p) {
    ServoCasing(p, Off);
    Fill(p, Rect(9, 10.5, 12, 3), Ink);
    Fill(p, Rect(9, 16.5, 12, 3), Ink);
}
// It does not go on: a wall across its way.
void Wall(QPainter& p, double y) {
    Body(p, Rect(1.5, y, 27, 5), Red, 1, 0, 1);
    for (double x : {6.0, 12.0, 18.0, 24.0}) Line(p, {{x - 1.5, y + 4}, {x + 1.5, y + 1}}, White, 1.4);
}
void NoUp(QPainter& p) {
    Wall(p, 0.5);
}
void NoDown(QPainter& p) {
    Wall(p, 24.5);
}
void NoWork(QPainter& p) {
    AlarmMark(p, {21.5, 21.5}, 7);
}

constexpr TStatePicture servo[] = {{u"StartPic", Up},     {u"StopPic", Down},     {u"DBPic", ServoStands},
                                   {u"NoStartPic", NoUp}, {u"NoStopPic", NoDown}, {u"NOWRKALRM", NoWork}};

}  // namespace

const std::span<const TStatePicture> Art::ServoPictures = servo;
