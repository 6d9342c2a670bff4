#include "widgets/time_span_edit.h"

#include <gtest/gtest.h>

#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>

#include "base/pattern.h"
#include "support/mouse.h"

namespace {

void Type(QWidget& into, const char* keys) {
    for (; *keys; ++keys) {
        QKeyEvent shift(QEvent::KeyPress, Qt::Key_Shift, Qt::ShiftModifier);
        if (*keys == ':') QCoreApplication::sendEvent(&into, &shift);
        QKeyEvent press(QEvent::KeyPress, 0, {}, QString(QLatin1Char(*keys)));
        QCoreApplication::sendEvent(&into, &press);
    }
}

}  // namespace

TEST(TimeSpanEdit, AWrongTimeIsUndoneAndALoneDigitIsANumber) {
    TTimeSpanEdit edit(new QLabel, new QLabel);
    edit.SetMoment(seTo, JoinDateTime({2008, 3, 15, 20, 59, 59, 500}));
    auto* time = edit.findChild<QLineEdit*>("TimeTo");
    const auto type = [&](int place, const char* digit) {
        time->setCursorPosition(place);
        QKeyEvent key(QEvent::KeyPress, 0, {}, digit);
        QCoreApplication::sendEvent(time, &key);
    };
    type(1, "5");
    EXPECT_EQ(time->displayText(), "20:59:59");
    EXPECT_EQ(edit.Moment(seTo), JoinDateTime({2008, 3, 15, 20, 59, 59, 500}));

    time->clear();
    type(0, "1"), type(3, "2"), type(6, "3");
    EXPECT_EQ(edit.Moment(seTo), JoinDateTime({2008, 3, 15, 1, 2, 3}));
}

TEST(TimeSpanEdit, ATimeIsTypedOverAnyOther) {
    struct {
        const char *Keys, *Time;
    } const cases[] = {{"20:30", "20:30:59"}, {"2030", "20:30:59"},   {"6:30", "06:30:59"}, {"1:5:7", "01:05:07"},
                       {"23:07", "23:07:59"}, {"063000", "06:30:00"}, {"5:2", "05:02:59"},  {"1:2:3", "01:02:03"}};
    for (const char* before : {"08:59:59", "19:59:59", "20:59:59"})
        for (const auto& [keys, expected] : cases) {
            TTimeSpanEdit edit(new QLabel, new QLabel);
            auto* time = edit.findChild<QLineEdit*>("TimeTo");
            const QTime old = QTime::fromString(before);
            edit.SetMoment(seTo, JoinDateTime({2008, 3, 15, old.hour(), old.minute(), old.second()}));
            Type(*time, keys);
            EXPECT_EQ(time->displayText(), expected) << keys << " over " << before;
            EXPECT_EQ(FormatDateTime(u"hh:nn:ss", edit.Moment(seTo)), expected) << keys << " over " << before;
        }
}

TEST(TimeSpanEdit, ATimeIsWhatWasTypedWhateverWasClicked) {
    struct {
        const char *Keys, *Time;
    } const cases[] = {{"22:30", "22:30:59"},
                       {"6:30", "06:30:59"},
                       {"1:5:7", "01:05:07"},
                       {"063000", "06:30:00"},
                       {"0520", "05:20:59"}};
    for (const int place : {1, 4, 7, 8})
        for (const auto& [keys, expected] : cases) {
            TTimeSpanEdit edit(new QLabel, new QLabel);
            edit.resize(400, 80);
            auto* time = edit.findChild<QLineEdit*>("TimeTo");
            edit.SetMoment(seTo, JoinDateTime({2008, 3, 15, 8, 59, 59}));
            time->setCursorPosition(place);
            ClickMouse(*time, time->inputMethodQuery(Qt::ImCursorRectangle).toRect().center());
            Type(*time, keys);
            EXPECT_EQ(time->displayText(), expected) << keys << " after a click at " << place;
            EXPECT_EQ(FormatDateTime(u"hh:nn:ss", edit.Moment(seTo)), expected)
                << keys << " after a click at " << place;

            ClickMouse(*time, time->inputMethodQuery(Qt::ImCursorRectangle).toRect().center());
            QGuiApplication::clipboard()->setText(u"17:45"_s);
            QKeyEvent paste(QEvent::KeyPress, Qt::Key_V, Qt::ControlModifier, u"\x16"_s);
            QCoreApplication::sendEvent(time, &paste);
            EXPECT_EQ(time->displayText().left(5), "17:45") << "pasted after a click at " << place;
            if (place != 4) continue;
            time->setCursorPosition(place);
            ClickMouse(*time, time->inputMethodQuery(Qt::ImCursorRectangle).toRect().center());
            QGuiApplication::clipboard()->setText(u"05"_s);
            QCoreApplication::sendEvent(time, &paste);
            EXPECT_EQ(time->displayText().left(5), "17:05") << "the minutes alone";
        }
}

TEST(TimeSpanEdit, ItsMenuPastesLikeTheKeys) {
    TTimeSpanEdit edit(new QLabel, new QLabel);
    edit.SetMoment(seTo, JoinDateTime({2008, 3, 15}));
    auto* date = edit.findChild<QLineEdit*>("DateTo");
    date->setSelection(0, 2);  // as a click leaves it
    QGuiApplication::clipboard()->setText(u"29.12.2026"_s);
    QContextMenuEvent click(QContextMenuEvent::Mouse, {}, {});
    QCoreApplication::sendEvent(date, &click);
    auto* menu = date->findChild<QMenu*>();
    ASSERT_TRUE(menu);
    for (QAction* action : menu->actions())
        if (action->text().startsWith(QLineEdit::tr("&Paste"))) action->trigger();
    EXPECT_EQ(date->text(), "29.12.2026");
}

TEST(TimeSpanEdit, ADateIsTakenWhileTheKeyboardIsStillInIt) {
    TTimeSpanEdit edit(new QLabel, new QLabel);
    edit.findChild<QLineEdit*>("DateTo")->setText("22.12.2026");
    EXPECT_EQ(FormatDateTime(u"dd.mm.yyyy", edit.Span().To), "22.12.2026");
}
