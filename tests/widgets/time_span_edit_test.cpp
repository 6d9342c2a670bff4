#include "widgets/time_span_edit.h"

#include <gtest/gtest.h>

#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>

TEST(TimeSpanEdit, BlanksAreZerosAndAWrongTimeIsUndone) {
    TTimeSpanEdit edit(new QLabel, new QLabel);
    edit.SetMoment(seTo, JoinDateTime({2008, 3, 15, 19, 59, 59, 500}));
    auto* time = edit.findChild<QLineEdit*>("TimeTo");
    const auto type = [&](int place, const char* digit) {
        time->setCursorPosition(place);
        QKeyEvent key(QEvent::KeyPress, 0, {}, digit);
        QCoreApplication::sendEvent(time, &key);
    };
    type(0, "2");
    EXPECT_EQ(time->displayText(), "19:59:59");
    EXPECT_EQ(edit.Moment(seTo), JoinDateTime({2008, 3, 15, 19, 59, 59, 500}));

    time->clear();
    type(0, "1"), type(3, "2"), type(6, "3");
    EXPECT_EQ(edit.Moment(seTo), JoinDateTime({2008, 3, 15, 10, 20, 30}));
}
