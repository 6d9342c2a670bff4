#include "frames/pictures/picture_list.h"

#include <gtest/gtest.h>

#include <QBuffer>

#include "frames/elements/pictures/meta_image.h"
#include "frames/kernel/stored_image.h"
#include "frames/lib_pictures/emf_writer.h"
#include "frames/pictures/image_list.h"
#include "frames/stage.h"
#include "support/hex.h"

namespace {

TMetaFileEx Plain(Qt::GlobalColor color) {
    TEmfDevice device({10, 10});
    QPainter p(&device);
    p.fillRect(0, 0, 10, 10, color);
    p.end();
    return TMetaFileEx::FromFile(device.File());
}

TEST(BitmapFile, HoldsNothingOfTheMemoryBehindARow) {
    const auto file = [](quint32 row) {
        QImage mask(reinterpret_cast<uchar*>(&row), 8, 1, QImage::Format_Mono);
        mask.setColorTable({qRgb(0, 0, 0), qRgb(255, 255, 255)});
        return BitmapFile(mask);
    };
    EXPECT_EQ(file(0xABCDEF55), file(0x55));
    EXPECT_NE(file(0xAA), file(0x55));
}

TEST(PictureList, ReferencesFollowTheirPicture) {
    auto frame = ReadFrame(
        "object T: TForm_TechKadr object Image: TMetaImage Picture.Component = Pics "
        "Picture.PictureName = 'fanon' end object Pics: TEMFPictureList end end");
    auto& list = Elem<TEMFPictureList>(*frame, u"Pics");
    auto& image = Elem<TMetaImage>(*frame, u"Image");
    EXPECT_EQ(image.Picture.Picture(), nullptr);
    const int fan = list.AddItem();
    list.SetPicName(fan, u"FanOn"_s);
    list.SetPicture(fan, Plain(Qt::red));
    EXPECT_EQ(Picture(image).pixelColor(20, 20), QColor(Qt::red));

    list.SetPicName(fan, u"Fan2"_s);
    EXPECT_EQ(image.Get(u"Picture.PictureName").Text(), u"Fan2");
    const TNode stored = StoreTree(*frame);
    auto copy = ReadFrame(WriteTextForm(stored));
    EXPECT_EQ(StoreTree(*copy), stored);
    EXPECT_EQ(Picture(Elem<TMetaImage>(*copy, u"Image")).pixelColor(20, 20), QColor(Qt::red));

    list.AddItem();
    EXPECT_THROW(list.SetPicName(1, u"FAN2"_s), EValue);
    EXPECT_THROW(list.SetPicName(1, u"2Fan"_s), EValue);
    list.SetPicName(fan, {});
    EXPECT_EQ(image.Picture.Component(), nullptr);
    EXPECT_EQ(image.Picture.PictureName(), u"");
    EXPECT_FALSE(StoreTree(image).Find(u"Picture.Component"));
}

TEST(PictureList, ADamagedPictureOrNameLeavesTheOthers) {
    QStringList problems;
    auto node = ReadTextForm(
        "object T: TForm_TechKadr object Pics: TEMFPictureList Pix = <item PicName = 'A' "
        "Picture.Data = {0102} end item PicName = 'B' end item PicName = 'b' end> end end");
    auto frame = New<TFrame>();
    ReadTree(*frame, node, {.Problem = [&](const QString& p) { problems << p; }});
    EXPECT_EQ(Elem<TEMFPictureList>(*frame, u"Pics").IndexOfName(u" b "), 1);
    EXPECT_EQ(Elem<TEMFPictureList>(*frame, u"Pics").Count(), 3);
    ASSERT_EQ(problems.size(), 2);
    EXPECT_TRUE(problems[0].startsWith(u"Pics.Pix (TEMFPictureList): Picture.Data [0]")) << problems[0];
}

// Two images of 4 by 2 pixels, red and blue, side by side in a bitmap of two lines; the mask hides the right half of
// the first one.
TEST(ImageList, CutsItsImagesOutOfOneBitmap) {
    const auto file = [](const QImage& image) {
        QByteArray bytes;
        QBuffer buffer(&bytes);
        image.save(&buffer, "BMP");
        return bytes;
    };
    QImage all(8, 2, QImage::Format_RGB888), mask(8, 2, QImage::Format_Mono);
    all.fill(Qt::red);
    mask.setColorTable({0xFF000000, 0xFFFFFFFF});
    mask.fill(0);
    for (int y = 0; y < 2; ++y) {
        for (int x = 4; x < 8; ++x) all.setPixelColor(x, y, Qt::blue);
        for (int x = 2; x < 4; ++x) mask.setPixel(x, y, 1);
    }
    const QByteArray head = Hex("494c 0101 0200 0400 0400 0400 0200 00000000 0100 0000000000000000");
    auto list = New<TImageList>();
    EXPECT_TRUE(list->Set(u"Bitmap", head + file(all) + file(mask)));
    ASSERT_EQ(list->Count(), 2);
    const QImage first = list->Image(0).toImage();
    EXPECT_EQ(first.size(), QSize(4, 2));
    EXPECT_EQ(first.pixelColor(1, 1), QColor(Qt::red));
    EXPECT_EQ(first.pixelColor(3, 1).alpha(), 0);
    EXPECT_EQ(list->Image(1).toImage().pixelColor(3, 1), QColor(Qt::blue));
    EXPECT_THROW(list->Set(u"Bitmap", head + file(all).left(60)), EValue);
    EXPECT_THROW(list->Set(u"Bitmap", head + file(all).replace(18, 12, Hex("ffffff7f ffffff7f 0100 ffff"))), EValue);
    EXPECT_EQ(list->Count(), 2);
}

}  // namespace
