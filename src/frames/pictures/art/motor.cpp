#include "frames/pictures/art/sets.h"

using namespace Art;

namespace {

constexpr QPointF mark{48.5, 11};

void Casing(QPainter& p, TTone tone) {
    Body(p, Rect(44, 25.5, 11, 5), Steel, 1);
    Fill(p, Rect(11, 40, 9, 5), Ink);
    Fill(p, Rect(33, 40, 9, 5), Ink);
    Body(p, Rect(19.5, 9.5, 14, 7, 1), tone, 1, 0, 1);
    Body(p, Rect(5.5, 18.5, 6, 20, 2), tone, 1);
    Body(p, Rect(9.5, 15.5, 36, 26, 4), tone, 1.4);
}
void Ribs(QPainter& p, TTone tone) {
    for (double y : {22.5, 26.5, 30.5, 34.5}) Line(p, {{15, y}, {40, y}}, tone.Dark, 1.4);
}

void Base(QPainter& p) {
    Casing(p, Steel);
}
void Stop(QPainter& p) {
    Casing(p, Off);
    Ribs(p, Off);
}
void Start(QPainter& p) {
    Casing(p, On);
    const QPainterPath runs = Poly({{20, 19.5}, {37, 28.5}, {20, 37.5}});
    Line(p, runs, On.Dark, 2.4);
    Fill(p, runs, White);
}
void Switch(QPainter& p) {
    MovingMark(p, {48, 39}, 10);
}
void Block(QPainter& p) {
    BlockMark(p, mark, 10);
}
void Alarm(QPainter& p) {
    Line(p, Rect(1.5, 6.5, 57, 42, 5), Red.Base, 3);
    AlarmMark(p, {47.5, 11}, 9.5);
}
void NotReady(QPainter& p) {
    Crossed(p, {11, 13, 33, 31});
}
void Local(QPainter& p) {
    LocalMark(p, mark, 10);
}
void Manual(QPainter& p) {
    ManualMark(p, mark, 10);
}
void BlRefuse(QPainter& p) {
    OverrideMark(p, mark, 10);
}

constexpr TStatePicture motor[] = {
    {u"BasePic", Base},     {u"StopPic", Stop},         {u"StartPic", Start},       {u"SwitchPic", Switch},
    {u"BlockPic", Block},   {u"AlarmPic", Alarm},       {u"NotReadyPic", NotReady}, {u"LocalPic", Local},
    {u"ManualPic", Manual}, {u"BlRefusePic", BlRefuse},
};
constexpr TStatePicture statusMotor[] = {{u"MotorStarted", Start}, {u"MotorStopped", Stop}};

}  // namespace

const std::span<const TStatePicture> Art::MotorPictures = motor, Art::StatusMotorPictures = statusMotor;
