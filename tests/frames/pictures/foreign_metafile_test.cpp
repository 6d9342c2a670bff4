// Commands that other drawing programs write into metafiles, in pictures of 100 by 100 pixels made here by hand.
#include <gtest/gtest.h>

#include <QPainter>

#include "base/bytes.h"
#include "base/log.h"
#include "frames/pictures/metafile.h"

namespace {

using TWords = QList<quint32>;
constexpr quint32 redRef = 0x0000FF, blueRef = 0xFF0000, minus = quint32(-1);

TWords Record(quint32 kind, const TWords& words) {
    return TWords{kind, quint32(8 + 4 * words.size())} + words;
}
TWords SolidBrush(quint32 color) {
    return Record(39, {1, 0, color, 0}) + Record(37, {1});
}
TWords Box(quint32 left, quint32 right) {
    return Record(43, {left, 0, right, 100});
}
TWords Mix(quint32 mode) {
    return Record(20, {mode});
}
// A bitmap of two pixels, one above the other, stretched over the whole width.
TWords TwoPixels(quint32 kind, quint32 operation, QRgb top, QRgb bottom, quint32 y = 0, quint32 height = 100) {
    return Record(kind, TWords(4) + TWords{0, y, 100, height, operation} + TWords(10) + TWords{108, 40, 148, 8, 1, 2} +
                            TWords{40, 1, 2, 0x200001} + TWords(6) + TWords{bottom, top});
}
TWords ClipRegion(quint32 mode, quint32 left, quint32 right) {
    return Record(75, TWords{48, mode, 32, 1, 1, 16} + TWords(4) + TWords{left, 0, right, 100});
}
TWords Letter(quint32 height, quint32 width) {
    return Record(18, {1}) +
           Record(82, TWords{2, height, 0, 0, 0, 700, 0, 0, 'A' | 'r' << 16, 'i' | 'a' << 16, 'l'} + TWords(13)) +
           Record(37, {2}) + Record(84, TWords(9) + TWords{1, 76} + TWords(5) + TWords{80, 'I', width});
}

// The colours in the middle of the four quarters, on a green ground: upper left, upper right, lower left, lower right.
std::string Quarters(const TWords& records) {
    const TWords head = TWords(6) + TWords{10000, 10000, 0x464D4520} + TWords(7) + TWords{100, 100, 100, 100};
    TByteWriter file;
    for (quint32 word : Record(1, head) + Record(37, {0x80000008}) + records) file.U32(word);
    QImage image(100, 100, QImage::Format_RGB32);
    image.fill(Qt::green);
    QPainter p(&image);
    TMetaFileEx::FromFile(file.Data()).Draw(p, image.rect());
    std::string seen;
    for (const QPoint at : {QPoint(25, 25), QPoint(75, 25), QPoint(25, 75), QPoint(75, 75)}) {
        const QColor c = image.pixelColor(at);
        seen += "kb.crmyw"[(c.red() > 127) * 4 + (c.green() > 127) * 2 + (c.blue() > 127)];
    }
    return seen;
}

TEST(ForeignMetafile, IsDrawnAsItWasMeant) {
    constexpr quint32 stretch = 77, copy = 0xCC0020, paint = 0xEE0086, cut = 0x8800C6, xorPen = 7, copyPen = 13;
    const TWords allRed = SolidBrush(redRef) + Box(0, 100);
    const struct {
        const char* What;
        TWords Records;
        const char* Seen;
    } cases[] = {
        {"mask by OR, picture by AND",
         TwoPixels(stretch, paint, 0xFFFFFF, 0) + TwoPixels(stretch, cut, 0xFF0000, 0xFFFFFF), "rr.."},
        {"mask by AND, picture by OR", TwoPixels(stretch, cut, 0, 0xFFFFFF) + TwoPixels(stretch, paint, 0xFF0000, 0),
         "rr.."},
        {"a shape between two XORs",
         Mix(xorPen) + allRed + Mix(copyPen) + SolidBrush(0) + Box(0, 50) + Mix(xorPen) + allRed, "r.r."},
        {"mirrored", TwoPixels(stretch, copy, 0xFF0000, 0x0000FF, 100, minus * 100), "bbrr"},
        {"alpha", TwoPixels(114, 0x01FF0000, 0xFFFF0000, 0), "rr.."},
        {"a transparent colour", TwoPixels(116, blueRef, 0xFF0000, 0x0000FF), "rr.."},
        {"a rectangle excluded", Record(29, {0, 0, 50, 50}) + allRed, ".rrr"},
        {"regions: or", ClipRegion(5, 0, 50) + ClipRegion(2, 50, 100) + allRed, "rrrr"},
        {"regions: xor", ClipRegion(5, 0, 50) + ClipRegion(3, 0, 100) + allRed, ".r.r"},
        {"regions: difference", ClipRegion(4, 50, 100) + allRed, "r.r."},
        {"gradient", Record(118, TWords(4) + TWords{2, 1, 1, 0, 0, 0xFF00, 0, 100, 100, 0, 0xFF00, 0, 1}), "rrbb"},
        {"gradient of a triangle",
         Record(118, TWords(4) + TWords{3, 1, 2, 0, 0, 0xFF00, 0, 140, 0, 0, 0xFF00, 0, 140, 0xFF00, 0, 0, 1, 2}),
         "rbr."},
        {"a letter of 9000 units",
         Record(17, {8}) + Record(9, {10000, 10000}) + Record(11, {100, 100}) + Letter(minus * 9000, 5000), "k.k."},
        {"a window and a view that are scaled",
         Record(17, {8}) + Record(9, {100, 100}) + Record(11, {100, 100}) + Record(32, {2, 1, 1, 1}) +
             Record(31, {1, 1, 1, 2}) + allRed,
         "r..."},
        {"a clip that moves", ClipRegion(5, 0, 50) + Record(26, {50, 0}) + allRed, ".r.r"},
        {"a small text", Letter(minus * 100, 50).first(32) + Record(108, {11, 0, 1, 0x300, 1, 0, 0, 'I'}), "k.k."},
        {"a letter of a damaged width", Letter(minus * 20, 0x7FFFFFFF), "...."},
    };
    for (const auto& c : cases) EXPECT_EQ(Quarters(c.Records), c.Seen) << c.What;
}

TEST(ForeignMetafile, WhatIsLeftOutIsToldOnce) {
    QStringList log;
    const TLogScope scope([&](const QString& line, quint8) { log << line; });
    for (int i = 0; i < 2; ++i) Quarters(Record(56, {}) + Record(41, {}) + Record(56, {}));
    EXPECT_EQ(log, QStringList{u"Метафайл 100 на 100 точек: не отображаются команды PolyDraw, AngleArc"_s});
}

// The sanitizers watch: no number of a record may overflow a sum.
TEST(ForeignMetafile, SurvivesExtremeNumbers) {
    for (const TWords& record : {TwoPixels(77, 0xCC0020, 1, 2), TwoPixels(114, 0x01FF0000, 1, 2), Letter(20, 20)})
        for (qsizetype i = 2; i < record.size(); ++i)
            for (quint32 extreme : {0x7FFFFFFFu, 0x80000000u}) {
                TWords damaged = record;
                damaged[i] = extreme;
                Quarters(damaged);
            }
}

}  // namespace
