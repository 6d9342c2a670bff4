#include "frames/pictures/metafile.h"

#include <gtest/gtest.h>

#include <QFile>

#include "frames/lib_pictures/emf_writer.h"
#include "support/hex.h"
#include "support/paths.h"

namespace {

QImage Shown(const TMetaFileEx& picture, QSize size) {
    QImage image(size, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter p(&image);
    picture.Draw(p, image.rect());
    return image;
}

TEST(Metafile, StretchesItsCommandsIntoThePlace) {
    TEmfDevice device({40, 20});
    QPainter p(&device);
    p.fillRect(0, 0, 20, 20, Qt::red);
    p.translate(20, 0);
    QPainterPath ring;
    ring.addEllipse(0, 0, 20, 20);
    ring.addEllipse(5, 5, 10, 10);
    p.fillPath(ring, Qt::blue);
    p.strokePath(QPainterPath(QPointF(0, 10)), QPen(Qt::green));
    p.end();

    const auto picture = TMetaFileEx::FromFile(device.File());
    EXPECT_EQ(picture.Size(), QSize(40, 20));
    const QImage image = Shown(picture, {80, 60});
    EXPECT_EQ(image.pixelColor(2, 2), QColor(Qt::red));
    EXPECT_EQ(image.pixelColor(37, 57), QColor(Qt::red));
    EXPECT_EQ(image.pixelColor(60, 3), QColor(Qt::blue));
    EXPECT_EQ(image.pixelColor(60, 30), QColor(Qt::white));  // the hole shows what is behind
    EXPECT_EQ(image.pixelColor(78, 2), QColor(Qt::white));
}

// A placeable one of 100 by 100 units: a blue pen of one unit, a solid red brush, a rectangle from (0, 0) to (50, 50).
TMetaFileEx OldPicture(const QByteArray& beforeRectangle) {
    return TMetaFileEx::FromFile(
        Hex("d7cdc69a 0000 0000 0000 6400 6400 6000 00000000 0000"
            "0100 0900 0003 20000000 0200 07000000 0000"
            "08000000 fa02 0000 0100 0000 0000ff00"
            "07000000 fc02 0000 ff000000 0000"
            "04000000 2d01 0000  04000000 2d01 0100" +
            beforeRectangle +
            "07000000 1b04 3200 3200 0000 0000"
            "03000000 0000"));
}

TEST(Metafile, PlaysTheOldKindToo) {
    const auto picture = OldPicture({});
    EXPECT_EQ(picture.Size(), QSize(100, 100));
    const QImage image = Shown(picture, {200, 200});
    EXPECT_EQ(image.pixelColor(50, 50), QColor(Qt::red));
    EXPECT_EQ(image.pixelColor(100, 50), QColor(Qt::blue));
    EXPECT_EQ(image.pixelColor(150, 50), QColor(Qt::white));
}

TEST(Metafile, TheOldKindMovesAndScalesWhatFollows) {
    const struct {
        const char* Record;
        QPoint Red, White;
    } cases[] = {{"05000000 1102 3200 3200", {150, 150}, {50, 50}},            // the view's origin
                 {"05000000 0f02 ceff 0000", {50, 150}, {50, 50}},             // the window's origin
                 {"07000000 1204 0100 0100 0100 0200", {150, 50}, {50, 150}},  // the view is twice as wide
                 {"07000000 1004 0100 0100 0200 0100", {150, 50}, {50, 150}},  // the window is half as wide
                 {"05000000 0e02 c800 6400", {50, 150}, {150, 50}}};           // the view's extent
    for (const auto& c : cases) {
        const QImage image = Shown(OldPicture(c.Record), {200, 200});
        EXPECT_EQ(image.pixelColor(c.Red), QColor(Qt::red)) << c.Record;
        EXPECT_EQ(image.pixelColor(c.White), QColor(Qt::white)) << c.Record;
    }
}

TEST(Metafile, StoredFormKeepsItsBytes) {
    TEmfDevice device({10, 10});
    const auto picture = TMetaFileEx::FromFile(device.File());
    const QByteArray block = picture.Stored();
    const auto again = TMetaFileEx::FromStored(block);
    EXPECT_EQ(again.File(), device.File());
    EXPECT_EQ(again.Stored(), block);
    EXPECT_TRUE(TMetaFileEx::FromStored(Hex("0c000000 00000040 789c6361606000000014 0005")).IsEmpty());
}

TEST(Metafile, DamageIsRefusedOrLeftOut) {
    TEmfDevice device({10, 10});
    QPainter p(&device);
    p.fillRect(0, 0, 10, 10, Qt::red);
    p.end();
    const QByteArray file = device.File(), block = TMetaFileEx::FromFile(file).Stored();
    for (const QByteArray& bad : {QByteArray(), block.left(7), block.left(40), QByteArray(200, 'x')})
        EXPECT_THROW(TMetaFileEx::FromStored(bad), EValue);
    EXPECT_THROW(TMetaFileEx::FromFile("BM"), EValue);
    EXPECT_THROW(TMetaFileEx::FromFile(file + QByteArray(64 << 20, 0)), EValue) << "A frame could not give it back";
    // Any byte may be wrong in a picture that has a good head: what can be drawn is drawn.
    for (qsizetype i = 88; i < file.size(); ++i)
        for (char c : {'\xFF', '\x80', '\x00'}) {
            QByteArray damaged = file;
            damaged[i] = c;
            Shown(TMetaFileEx::FromFile(damaged), {10, 10});
        }
}

}  // namespace
