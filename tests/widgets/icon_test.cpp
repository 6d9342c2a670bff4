#include "widgets/icon.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDirIterator>
#include <QPalette>

#include "base/text.h"
#include "widgets/system_pictures.h"

TEST(Icon, EveryFileAndEverySystemPictureDrawsSomething) {
    QImage blank(24, 24, QImage::Format_ARGB32_Premultiplied);
    blank.fill(Qt::transparent);
    const auto draws = [&](const QIcon& icon) { return !icon.isNull() && icon.pixmap(24).toImage() != blank; };
    for (QDirIterator files(u":/icons"_s, QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
        const QString name = files.next().section(u'/', 2).remove(u".svg"_s);
        EXPECT_TRUE(draws(NamedIcon(name))) << name;
    }
    for (TSystemPictures list : {SystemMain, SystemCheckBox, SystemFilters, SystemUserRights})
        for (int i = 0; i < SystemPictureCount(list); ++i)
            EXPECT_TRUE(draws(SystemPicture(list, i))) << int(list) << ' ' << i;
    EXPECT_TRUE(NamedIcon("no such").isNull());
}

TEST(Icon, TakesTheColourOfTheTexts) {
    const QPalette before = QApplication::palette();
    const QIcon cross = NamedIcon("close_page");
    for (const QColor ink : {Qt::black, Qt::yellow}) {
        QPalette palette = before;
        palette.setColor(QPalette::ButtonText, ink);
        QApplication::setPalette(palette);
        EXPECT_EQ(cross.pixmap(64).toImage().pixelColor(32, 32), ink);
    }
    QApplication::setPalette(before);
}
