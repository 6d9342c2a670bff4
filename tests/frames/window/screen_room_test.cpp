#include "frames/window/screen_room.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QScreen>
#include <QTimerEvent>
#include <QWidget>

namespace {

struct RoomKeeper : testing::Test {
    QWidget strip, window;
    TRoomKeeper keeper{strip};

    void SetUp() override {
        strip.setGeometry(0, 0, 600, 40);
        strip.show();
        window.setGeometry(300, 300, 200, 100);
        window.show();
    }
    void Look(int times) {
        for (QTimerEvent tick(0); times > 0; --times) {
            QCoreApplication::sendEvent(&keeper, &tick);
            QCoreApplication::processEvents();
        }
    }
};

TEST_F(RoomKeeper, AWindowGoesBackToWhereItStoodWhenItsScreenIsThereAgain) {
    const QRect place = window.geometry();
    Look(3);  // at the first two all is new to it
    window.setGeometry(5000, 60, 0, 0);
    strip.move(0, 30);
    Look(2);
    EXPECT_EQ(window.geometry(), place);
}

TEST_F(RoomKeeper, WhatFillsTheScreenBelowTheMainWindowFollowsIt) {
    FillScreenBelow(window, &strip);
    Look(3);
    strip.move(0, 200);
    Look(2);
    EXPECT_EQ(window.frameGeometry().top(), strip.frameGeometry().bottom() + 1);
    EXPECT_EQ(window.frameGeometry().bottom(), window.screen()->geometry().bottom());
}

// As a frame gets none that is opened while no monitor is on.
TEST_F(RoomKeeper, AWindowWithoutASizeFillsTheScreenBelowTheMainWindow) {
    window.resize(0, 0);
    Look(3);
    EXPECT_EQ(window.frameGeometry().top(), strip.frameGeometry().bottom() + 1);
    EXPECT_EQ(window.frameGeometry().bottom(), window.screen()->geometry().bottom());
}

// Some desktops bring up a minimised window that is moved.
TEST_F(RoomKeeper, AMinimisedWindowStaysAsItIs) {
    FillScreenBelow(window, &strip);
    Look(3);
    const QRect place = window.geometry();
    window.showMinimized();
    strip.move(0, 200);
    Look(3);
    EXPECT_EQ(window.geometry(), place);
}

// As a toolbar ends its menu.
TEST_F(RoomKeeper, AWindowThatIsMovedMayEndOthers) {
    struct TOwner final : QWidget {
        std::vector<std::unique_ptr<QWidget>> Others;
        void resizeEvent(QResizeEvent*) override { Others.clear(); }
    } owner;
    FillScreenBelow(owner, &strip);
    owner.show();
    Look(3);
    for (int i = 0; i < 50; ++i) owner.Others.push_back(std::make_unique<QWidget>());
    strip.move(0, 200);
    Look(1);
    EXPECT_TRUE(owner.Others.empty());
}

}  // namespace
