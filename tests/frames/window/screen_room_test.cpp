#include "frames/window/screen_room.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QTimerEvent>
#include <QWidget>

namespace {

TEST(RoomKeeper, AWindowGoesBackToWhereItStoodWhenItsScreenIsThereAgain) {
    QWidget strip, list;
    strip.show();
    list.setGeometry(300, 300, 200, 100);
    list.show();
    const QRect place = list.geometry();
    TRoomKeeper keeper(strip);
    const auto look = [&keeper](int times) {
        for (QTimerEvent tick(0); times > 0; --times) QCoreApplication::sendEvent(&keeper, &tick);
    };
    look(3);  // at the first two all is new to it
    list.move(5000, 60);
    strip.move(0, 30);
    look(2);
    EXPECT_EQ(list.geometry(), place);
}

}  // namespace
