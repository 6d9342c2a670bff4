#include "frames/pictures/art/sets.h"

using namespace Art;

namespace {

// A valve in a pipe that runs across; its drive stands above. In a pipe that runs down both change places.
template <bool Down>
struct TValve {
    static QPointF At(double along, double over) { return Down ? QPointF(over, along) : QPointF(along, over); }
    static QPainterPath Box(double x, double y, double w, double h) {
        return Down ? Rect(y, x, h, w) : Rect(x, y, w, h);
    }
    static inline const QPointF neck = At(30, 41), drive = At(30, 12);

    static void Casing(QPainter& p, TTone tone) {
        Line(p, {neck, drive}, Ink, 3);
        Body(p, Circle(drive.x(), drive.y(), 9.5), Steel, 1.4);
        const auto body = Poly({At(4, 28), At(30, 38.5), At(56, 28), At(56, 54), At(30, 43.5), At(4, 54)});
        Down ? Column(p, body, tone, 1.4) : Body(p, body, tone, 1.4);
        for (double x : {1.0, 55.0}) Fill(p, Box(x, 26, 4, 30), Ink);
    }

    static void Base(QPainter& p) {
        Casing(p, Steel);
        NotReady(p);
    }
    static void Stop(QPainter& p) {
        Casing(p, Off);
        Fill(p, Box(27, 29, 6, 24), Ink);
    }
    static void Start(QPainter& p) {
        Casing(p, On);
        Line(p, {At(9, 41), At(51, 41)}, White, 4);
    }
    static void Switch(QPainter& p) { MovingMark(p, neck, 10); }
    static void Block(QPainter& p) { BlockMark(p, drive, 11); }
    static void Alarm(QPainter& p) {
        Line(p, Box(1.5, 25.5, 57, 31), Red.Base, 3);
        AlarmMark(p, At(49, 13), 10);
    }
    static void NotReady(QPainter& p) { Crossed(p, {At(16, 28), At(44, 54)}); }
    static void Local(QPainter& p) { LocalMark(p, drive, 11); }
    static void Manual(QPainter& p) { ManualMark(p, drive, 11); }
    static void BlRefuse(QPainter& p) { OverrideMark(p, drive, 11); }
};
using TAcross = TValve<false>;
using TDown = TValve<true>;

constexpr TStatePicture valve[] = {
    {u"BasePicVert", TAcross::Base},
    {u"StopPicVert", TAcross::Stop},
    {u"StartPicVert", TAcross::Start},
    {u"SwitchPicVert", TAcross::Switch},
    {u"BlockPicVert", TAcross::Block},
    {u"AlarmPicVert", TAcross::Alarm},
    {u"NotReadyPicVert", TAcross::NotReady},
    {u"LocalPicVert", TAcross::Local},
    {u"ManualPicVert", TAcross::Manual},
    {u"BasePicHor", TDown::Base},
    {u"StopPicHor", TDown::Stop},
    {u"StartPicHor", TDown::Start},
    {u"SwitchPicHor", TDown::Switch},
    {u"BlockPicHor", TDown::Block},
    {u"AlarmPicHor", TDown::Alarm},
    {u"NotReadyPicHor", TDown::NotReady},
    {u"LocalPicHor", TDown::Local},
    {u"ManualPicHor", TDown::Manual},
};
constexpr TStatePicture plain[] = {
    {u"BasePic", TAcross::Base},         {u"StopPic", TAcross::Stop},   {u"StartPic", TAcross::Start},
    {u"SwitchPic", TAcross::Switch},     {u"BlockPic", TAcross::Block}, {u"AlarmPic", TAcross::Alarm},
    {u"NotReadyPic", TAcross::NotReady}, {u"LocalPic", TAcross::Local}, {u"ManualPic", TAcross::Manual},
    {u"BlRefusePic", TAcross::BlRefuse},
};

}  // namespace

const std::span<const TStatePicture> Art::ValvePictures = valve, Art::PlainValvePictures = plain;
