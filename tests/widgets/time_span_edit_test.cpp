#include "widgets/time_span_edit.h"

#include <gtest/gtest.h>

#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>

#include "base/pattern.h"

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
