#include "frames/pictures/system_pictures.h"

#include <map>
#include <span>

#include "frames/pictures/art/brush.h"

using namespace Art;

namespace {

using TDraw = void (*)(QPainter& p);  // on a field of 16 by 16

void Sheet(QPainter& p) {
    Fill(p, Poly({{3, 1}, {10, 1}, {13, 4}, {13, 15}, {3, 15}}), White);
    Line(p, Poly({{3.5, 1.5}, {9.8, 1.5}, {12.5, 4.2}, {12.5, 14.5}, {3.5, 14.5}}), Ink, 1);
    Line(p, {{9.5, 1.5}, {9.5, 4.5}, {12.5, 4.5}}, Ink, 1);
}
void Lines(QPainter& p, std::initializer_list<double> rows, double left = 5.5, double right = 10.5) {
    for (double y : rows) Line(p, {{left, y}, {right, y}}, Blue.Dark, 1);
}
void Disc(QPainter& p, TTone tone, const char16_t* letter) {
    Body(p, Circle(8, 8, 6.5), tone, 1, 0, 1);
    Fill(p, Letter(letter, {8, 8}, 8), White);
}

void Detail(QPainter& p) {
    Sheet(p);
    Lines(p, {6.5, 8.5}, 5.5, 8.5);
    Fill(p, Circle(10.5, 10.5, 4.5), Blue.Base);
    Fill(p, Rect(9.75, 9.8, 1.6, 3.4), White);
    Fill(p, Circle(10.55, 8.2, 0.95), White);
}
void Frame(QPainter& p) {
    Body(p, Rect(1.5, 2.5, 13, 9, 1), Steel, 1, 0, 1);
    Fill(p, Rect(3, 4, 10, 6), Blue.Dark);
    Line(p, {{4, 8.5}, {6.5, 8.5}, {6.5, 5.5}, {9.5, 5.5}, {9.5, 8.5}, {12, 8.5}}, On.Light, 1);
    Line(p, {{5, 14}, {11, 14}}, Ink, 1.6);
    Line(p, {{8, 12}, {8, 14}}, Ink, 1.6);
}
void Trend(QPainter& p) {
    Line(p, {{2.5, 1.5}, {2.5, 13.5}, {14.5, 13.5}}, Ink, 1);
    Line(p, {{4, 11}, {6.5, 6.5}, {9, 9}, {13.5, 3}}, Red.Base, 1.5);
    Line(p, {{4, 6}, {7, 9.5}, {10, 5.5}, {13.5, 8.5}}, Blue.Base, 1.5);
}
void Reports(QPainter& p) {
    Sheet(p);
    Lines(p, {6.5, 8.5, 10.5, 12.5});
}
void ReportList(QPainter& p) {
    Sheet(p);
    Lines(p, {6.5, 8.5}, 5.5, 8.5);
    Line(p, {{5.5, 11}, {7.5, 13}, {11, 8}}, On.Dark, 1.8);
}
void Print(QPainter& p) {
    Fill(p, Rect(4, 1, 8, 6), White);
    Line(p, Rect(4.5, 1.5, 7, 6), Ink, 1);
    Body(p, Rect(1.5, 5.5, 13, 6, 1), Steel);
    Fill(p, Rect(4, 10, 8, 5), White);
    Line(p, Rect(4.5, 9.5, 7, 5), Ink, 1);
    Lines(p, {12}, 6, 10);
    Fill(p, Rect(11.5, 7, 1.6, 1.6), On.Base);
}
void Archive(QPainter& p) {
    Body(p, Rect(2.5, 1.5, 11, 13, 1), Amber, 1, 0, 1);
    Line(p, {{2.5, 5.8}, {13.5, 5.8}}, Ink, 1);
    Line(p, {{2.5, 10.2}, {13.5, 10.2}}, Ink, 1);
    for (double y : {3.6, 8.0, 12.3}) Line(p, {{6.5, y}, {9.5, y}}, Ink, 1.4);
}
void About(QPainter& p) {
    Disc(p, Blue, u"i");
}
void Project(QPainter& p) {
    Body(p, Poly({{1.5, 3.5}, {6, 3.5}, {7.5, 5.5}, {14.5, 5.5}, {14.5, 13.5}, {1.5, 13.5}}), Amber, 1, 0.35, 1);
}
void Settings(QPainter& p) {
    QPainterPath gear = Circle(8, 8, 4.8);
    for (int i = 0; i < 8; ++i) {
        QTransform t;
        t.translate(8, 8).rotate(45 * i);
        gear = gear.united(t.map(Rect(-1.3, -6.8, 2.6, 4)));
    }
    Body(p, gear.subtracted(Circle(8, 8, 2)), Steel, 1, 0.4, 1);
}
void Close(QPainter& p) {
    Body(p, Rect(2.5, 1.5, 8, 13), Brown, 1, 0, 1);
    Fill(p, Circle(8.6, 8.2, 0.9), Amber.Light);
    Line(p, {{11.5, 8}, {15, 8}}, Red.Base, 1.6);
    Line(p, {{13.2, 6}, {15.2, 8}, {13.2, 10}}, Red.Base, 1.6);
}
void Process(QPainter& p) {
    Body(p, Rect(1.5, 2.5, 13, 11, 1), {White, White, White}, 1, 0, 1);
    Fill(p, Rect(2, 3, 12, 2.5), Blue.Base);
    Line(p, {{4, 7.5}, {6, 9.5}, {4, 11.5}}, Ink, 1.3);
    Line(p, {{7.5, 11.5}, {11, 11.5}}, Ink, 1.3);
}
void Bell(QPainter& p) {
    QPainterPath bell(QPointF(3, 11.5));
    bell.cubicTo(5, 9, 3.5, 3, 8, 2.5);
    bell.cubicTo(12.5, 3, 11, 9, 13, 11.5);
    bell.closeSubpath();
    Fill(p, Circle(8, 12.6, 1.9), Ink);
    Body(p, bell, Amber, 1, 0.4, 1);
}
void Table(QPainter& p) {
    Fill(p, Rect(1, 2, 14, 12), White);
    Fill(p, Rect(1, 2, 14, 3), Blue.Light);
    Line(p, Rect(1.5, 2.5, 13, 11), Ink, 1);
    for (double y : {5.5, 8.5, 11.0}) Line(p, {{2, y}, {14, y}}, Ink, 0.8);
    Line(p, {{6.5, 3}, {6.5, 13}}, Ink, 0.8);
}
void Person(QPainter& p) {
    QPainterPath body(QPointF(2.5, 14.5));
    body.cubicTo(2.5, 7, 13.5, 7, 13.5, 14.5);
    body.closeSubpath();
    Body(p, body, Blue, 1, 0, 1);
    Body(p, Circle(8, 5, 3.2), {0, 0xFFF2C9A0, 0}, 1, 0, 1);
}
void Search(QPainter& p) {
    Line(p, {{9.8, 9.8}, {14, 14}}, Ink, 2.4);
    Body(p, Circle(6.5, 6.5, 4.5), {0, 0xFFDCEBFF, 0}, 1.4, 0, 1);
}
void Motor(QPainter& p) {
    Line(p, {{12, 8}, {15.5, 8}}, Ink, 2);
    Fill(p, Rect(3, 12, 8, 2), Ink);
    Body(p, Rect(1.5, 3.5, 11, 9, 1.5), On);
    for (double y : {6.0, 8.0, 10.0}) Line(p, {{3.5, y}, {10.5, y}}, On.Dark, 0.8);
}
void Valve(QPainter& p) {
    Line(p, {{8, 9}, {8, 3}}, Ink, 1);
    Line(p, {{5.5, 2.5}, {10.5, 2.5}}, Ink, 1.8);
    Body(p, Poly({{1.5, 5.5}, {8, 9.5}, {14.5, 5.5}, {14.5, 13.5}, {8, 9.5}, {1.5, 13.5}}), Off, 1, 0.4, 1);
}
void Mill(QPainter& p) {
    Fill(p, Poly({{3, 15}, {5, 10}, {7, 15}}), Ink);
    Fill(p, Poly({{9, 15}, {11, 10}, {13, 15}}), Ink);
    Body(p, Rect(1.5, 3.5, 13, 8, 2), Steel);
    Line(p, {{5.5, 4}, {5.5, 11}}, Ink, 0.8);
    Line(p, {{10.5, 4}, {10.5, 11}}, Ink, 0.8);
}
void Kiln(QPainter& p) {
    for (double x : {4.0, 11.0}) Fill(p, Poly({{x - 1.5, 15}, {x, 8}, {x + 1.5, 15}}), Ink);
    Body(p, Poly({{1, 3.5}, {15, 6.5}, {14.3, 11.5}, {0.8, 8.5}}), Steel);
    Fill(p, Circle(13.2, 9, 1.6), Amber.Base);
}
void Silo(QPainter& p) {
    Body(p, Poly({{3.5, 1.5}, {12.5, 1.5}, {12.5, 9.5}, {9, 14.5}, {7, 14.5}, {3.5, 9.5}}), Steel, 1, 0, 1);
    Fill(p, Poly({{4, 6}, {12, 6}, {12, 9.3}, {8.8, 14}, {7.2, 14}, {4, 9.3}}), Brown.Light);
}
void Fan(QPainter& p) {
    Body(p, Circle(8, 8, 6.5), Steel, 1, 0, 1);
    for (int i = 0; i < 3; ++i) {
        QPainterPath blade(QPointF(0, 0));
        blade.cubicTo(-3.5, -2, -2, -6, 1, -5.6);
        blade.cubicTo(2.4, -4, 1, -2, 0, 0);
        QTransform t;
        t.translate(8, 8).rotate(120 * i);
        Fill(p, t.map(blade), Blue.Dark);
    }
    Fill(p, Circle(8, 8, 1.2), Ink);
}
void Pump(QPainter& p) {
    Fill(p, Poly({{3, 15}, {8, 8}, {13, 15}}), Ink);
    Body(p, Rect(8, 2.5, 6.5, 3.5), Steel, 1, 0, 1);
    Body(p, Circle(7.5, 7.5, 5), Steel, 1, 0, 1);
    Line(p, {{5.5, 5}, {10.5, 7.5}, {5.5, 10}}, Ink, 1);
}
void Belt(QPainter& p) {
    Fill(p, Poly({{5, 6}, {7, 3.5}, {9, 5}, {11, 6}}), Brown.Base);
    Line(p, Rect(1.5, 6.5, 13, 5, 2.5), Ink, 1.4);
    Fill(p, Circle(4, 9, 1.4), Ink);
    Fill(p, Circle(12, 9, 1.4), Ink);
}

void Box(QPainter& p) {
    Fill(p, Rect(2, 2, 12, 12), White);
    Line(p, Rect(2.5, 2.5, 11, 11), Ink, 1);
}
void BoxSet(QPainter& p) {
    Box(p);
    Line(p, {{5, 8}, {7, 10.5}, {11, 5.5}}, Ink, 2);
}
void BoxMixed(QPainter& p) {
    Box(p);
    Fill(p, Rect(5, 5, 6, 6), Off.Dark);
}

void Funnel(QPainter& p, TTone tone) {
    Body(p, Poly({{1.5, 2.5}, {14.5, 2.5}, {9.5, 8}, {9.5, 14}, {6.5, 11.5}, {6.5, 8}}), tone, 1, 0.25, 1);
}
void FilterOff(QPainter& p) {
    Funnel(p, Off);
}
void FilterOn(QPainter& p) {
    Funnel(p, Blue);
}

// The five levels of access, by their first letters.
void Operator(QPainter& p) {
    Disc(p, {0, 0xFF6B7680, 0}, u"О");
}
void Adjuster(QPainter& p) {
    Disc(p, On, u"Н");
}
void Administrator(QPainter& p) {
    Disc(p, Blue, u"А");
}
void Simulator(QPainter& p) {
    Disc(p, Brown, u"С");
}
void Designer(QPainter& p) {
    Disc(p, Red, u"П");
}

constexpr TDraw mainList[] = {Detail,  Frame,    Trend, Reports, ReportList, Print, Archive, About,
                              Project, Settings, Close, Process, Bell,       Table, Person,  Search,
                              Motor,   Valve,    Mill,  Kiln,    Silo,       Fan,   Pump,    Belt};
constexpr TDraw checkBoxes[] = {Box, BoxSet, BoxMixed};
constexpr TDraw filters[] = {FilterOff, FilterOn};
constexpr TDraw userRights[] = {Operator, Adjuster, Administrator, Simulator, Designer};
constexpr std::span<const TDraw> lists[] = {mainList, checkBoxes, filters, userRights};

}  // namespace

int SystemPictureCount(TSystemPictures list) {
    return int(lists[list].size());
}

QIcon SystemPicture(TSystemPictures list, int index) {
    if (index < 0 || index >= SystemPictureCount(list)) return {};
    static std::map<std::pair<int, int>, QIcon> drawn;
    QIcon& icon = drawn[{list, index}];
    if (icon.isNull())
        for (int size : {16, 24, 32, 48}) {
            QPixmap pixmap(size, size);
            pixmap.fill(Qt::transparent);
            QPainter p(&pixmap);
            p.setRenderHint(QPainter::Antialiasing);
            p.scale(size / 16.0, size / 16.0);
            lists[list][size_t(index)](p);
            icon.addPixmap(pixmap);
        }
    return icon;
}
