// Draws the pictures of the folder Lib that the elements name by default: draw_lib data/Lib
#include <QDir>
#include <QGuiApplication>

#include "base/disk_file.h"
#include "base/text.h"
#include "frames/lib_pictures/emf_writer.h"
#include "frames/pictures/art/marks.h"

using namespace Art;

namespace {

// The bare valve, 40 by 40; its state is drawn over it. A vertical valve is a horizontal one turned.
struct TValvePicture {
    const char* File;
    TTone Tone;
    void (*Sign)(QPainter& p);
};

void Shut(QPainter& p) {
    Fill(p, Rect(18, 9, 4, 22), Ink);
}
void Through(QPainter& p) {
    Line(p, {{6, 20}, {34, 20}}, White, 3);
}
void Moves(QPainter& p) {  // to the right
    Line(p, {{6, 20}, {27, 20}}, White, 3);
    Fill(p, Poly({{25, 13}, {35, 20}, {25, 27}}), White);
}
void MovesBack(QPainter& p) {
    p.translate(40, 0);
    p.scale(-1, 1);
    Moves(p);
}
void Wrong(QPainter& p) {
    Fill(p, Circle(20, 20, 9), White);
    Fill(p, Circle(20, 20, 7.5), Red.Base);
    Fill(p, Rect(18.5, 14.5, 3, 6.5), White);
    Fill(p, Circle(20, 24, 1.7), White);
}
void Out(QPainter& p) {
    Crossed(p, {9, 9, 22, 22});
}
void Works(QPainter& p) {
    for (double x : {9.0, 20.0, 31.0}) Fill(p, Circle(x, 20, 2.6), White);
}
void Done(QPainter& p) {
    Line(p, {{12, 20}, {18, 26}, {29, 12}}, White, 6);
    Line(p, {{12, 20}, {18, 26}, {29, 12}}, Ink, 3);
}

const TValvePicture valves[] = {
    {"gray", Off, Shut},  {"gren", On, Through}, {"red", Red, Wrong},
    {"brau", Brown, Out}, {"blue", Blue, Works}, {"yell", Yellow, Done},
};

void Valve(QPainter& p, TTone tone, bool isUpright) {
    const auto at = [&](double x, double y) { return isUpright ? QPointF(y, x) : QPointF(x, y); };
    const auto body = Poly({at(3, 6), at(20, 17), at(37, 6), at(37, 34), at(20, 23), at(3, 34)});
    isUpright ? Column(p, body, tone, 1.4) : Body(p, body, tone, 1.4);
    for (double x : {0.5, 36.5}) Fill(p, isUpright ? Rect(4, x, 32, 3) : Rect(x, 4, 3, 32), Ink);
}

// An upright motor, 50 by 70, its shaft below.
void Motor(QPainter& p, TTone tone) {
    Body(p, Rect(21, 56, 8, 13), Steel);
    Fill(p, Rect(6, 52, 38, 5), Ink);
    Body(p, Rect(13.5, 1.5, 23, 8, 2), tone);
    Column(p, Rect(6.5, 7.5, 37, 46, 4), tone, 1.4);
}
void Runs(QPainter& p) {
    const auto sign = Poly({{16, 17}, {37, 30}, {16, 43}});
    Line(p, sign, On.Dark, 2.4);
    Fill(p, sign, White);
}
void Stands(QPainter& p) {
    for (double x : {15.0, 21.5, 28.0, 34.5}) Line(p, {{x, 14}, {x, 46}}, Off.Dark, 1.6);
}
void Fails(QPainter& p) {
    AlarmMark(p, {25, 30}, 14);
}

void Bunker(QPainter& p) {
    Column(p, Poly({{3, 3}, {47, 3}, {47, 40}, {31, 64}, {19, 64}, {3, 40}}), Steel, 1.6);
    Line(p, {{3, 40}, {47, 40}}, Ink, 1);
    Line(p, {{3, 10}, {47, 10}}, Ink, 1);
    Fill(p, Rect(16, 63, 18, 5), Ink);
}

}  // namespace

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication app(argc, argv);
    const QString folder = QString::fromLocal8Bit(argc > 1 ? argv[1] : "data/Lib");
    QDir().mkpath(folder);
    const auto draw = [&](const QString& name, QSize size, auto&& paint) {
        TEmfDevice device(size);
        QPainter p(&device);
        paint(p);
        p.end();
        WriteDiskFile(folder + u'/' + name + u".emf"_s, device.File());
    };
    const auto valve = [&](const QString& name, TTone tone, bool isUpright, void (*sign)(QPainter&)) {
        draw(u"valv1_"_s + name, {40, 40}, [&](QPainter& p) {
            Valve(p, tone, isUpright);
            if (isUpright && sign != Wrong && sign != Done) p.setTransform({0, 1, 1, 0, 0, 0});
            sign(p);
        });
    };
    for (const TValvePicture& v : valves) {
        const QString color = QString::fromLatin1(v.File);
        valve(color + u"_vert"_s, v.Tone, true, v.Sign);
        valve(color + u"_grzt"_s, v.Tone, false, v.Sign);
    }
    valve(u"gren_down"_s, On, true, Moves);
    valve(u"gren_up"_s, On, true, MovesBack);
    valve(u"gren_righ"_s, On, false, Moves);
    valve(u"gren_left"_s, On, false, MovesBack);

    const auto motor = [&](const QString& name, TTone tone, void (*sign)(QPainter&)) {
        draw(name, {50, 70}, [&](QPainter& p) {
            Motor(p, tone);
            sign(p);
        });
    };
    motor(u"motor_on"_s, On, Runs);
    motor(u"motor_off"_s, Off, Stands);
    motor(u"motor1_on"_s, Red, Fails);
    draw(u"Bunker"_s, {50, 70}, Bunker);
}
