// The edit of a moment, its calendar, and the dialog of an interval.
#include <cmath>

#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QKeyEvent>
#include <QSpinBox>
#include <QTimeEdit>
#include <QTimer>

#include "reports/dates/calendar_dialog.h"
#include "reports/dates/date_time_edit.h"
#include "reports/dates/interval_dialog.h"
#include "reports/report_desk.h"
#include "support/mouse.h"

namespace {

using Dates = TReportDesk;

TEST_F(Dates, AnIntervalMustEndAfterItsStart) {
    TFrm_ChoiceInterval equal(nullptr, true, InJanuary(10, 12), InJanuary(10, 12));
    equal.accept();
    EXPECT_EQ(boxes, QStringList(u"Дата начала интервала больше даты его окончания"_s));
    EXPECT_EQ(equal.result(), QDialog::Rejected);
    equal.EndDate->setText(u"10.01.2005 12:01"_s);
    equal.accept();
    EXPECT_EQ(equal.result(), QDialog::Accepted);
    EXPECT_EQ(equal.EndDate->Value(), InJanuary(10, 12, 1));

    TFrm_ChoiceInterval days(nullptr, false, InJanuary(10, 15), InJanuary(11, 9));
    days.accept();
    EXPECT_EQ(days.StartDate->Value(), InJanuary(10));
    EXPECT_EQ(days.EndDate->Value(), InJanuary(11));
}

TEST_F(Dates, AnotherMonthLimitsTheDay) {
    TCalendarFrm calendar(nullptr, true, JoinDateTime({2004, 3, 31, 7, 30}));
    calendar.MonthBox->setCurrentText(u"Апрель"_s);
    EXPECT_EQ(calendar.Value(), JoinDateTime({2004, 4, 30, 7, 30}));
    calendar.MonthBox->setCurrentText(u"Февраль"_s);
    EXPECT_EQ(calendar.Value(), JoinDateTime({2004, 2, 29, 7, 30}));
    calendar.YearEdit->setValue(2005);
    EXPECT_EQ(calendar.Value(), JoinDateTime({2005, 2, 28, 7, 30}));
}

TEST_F(Dates, AWrongEntryIsToldAndGivesWay) {
    TQvDBDTEdit edit;
    edit.SetEditFormat(u"DD.MM.YYYY HH:NN"_s);
    const auto type = [&](const QString& text) {
        edit.setText(text);
        return FailureOf([&] { edit.UpdateData(); });
    };
    EXPECT_EQ(type(u"31.02.2005 10:00"_s), u"Неправильно введена дата и время");
    EXPECT_EQ(edit.Value(), std::floor(Now()));
    EXPECT_EQ(type(u"10.01.2005 08:05"_s), u"no failure");
    EXPECT_NE(type(u"10.01.2005 25:00"_s), u"no failure");
    EXPECT_EQ(edit.text(), u"10.01.2005 08:05");
    type({});
    EXPECT_EQ(edit.Value(), 0);
}

TEST_F(Dates, AMomentIsWhatWasTypedWhateverWasClicked) {
    struct {
        QString Keys, Shown;
    } const cases[] = {{u"22:30"_s, u"10.11.2005 22:30"_s},
                       {u"6:30"_s, u"10.11.2005 06:30"_s},
                       {u"5.1.2027"_s, u"05.01.2027 18:41"_s},
                       {u"05.01.2027 06:30"_s, u"05.01.2027 06:30"_s}};
    for (const int place : {1, 4, 8, 11, 12, 15})
        for (const auto& [keys, shown] : cases) {
            TQvDBDTEdit edit;
            edit.SetEditFormat(u"DD.MM.YYYY HH:NN"_s);
            edit.SetValue(JoinDateTime({2005, 11, 10, 18, 41}));
            edit.resize(300, edit.sizeHint().height());
            edit.setCursorPosition(place);
            ClickMouse(edit, edit.inputMethodQuery(Qt::ImCursorRectangle).toRect().center());
            for (const QChar key : keys) {
                QKeyEvent shift(QEvent::KeyPress, Qt::Key_Shift, Qt::ShiftModifier);
                if (key == u':') QCoreApplication::sendEvent(&edit, &shift);
                QKeyEvent press(QEvent::KeyPress, 0, Qt::NoModifier, key);
                QCoreApplication::sendEvent(&edit, &press);
            }
            edit.UpdateData();
            EXPECT_EQ(edit.text(), shown) << "after a click at " << place;

            QGuiApplication::clipboard()->setText(keys);
            edit.setCursorPosition(place);
            ClickMouse(edit, edit.inputMethodQuery(Qt::ImCursorRectangle).toRect().center());
            QKeyEvent paste(QEvent::KeyPress, Qt::Key_V, Qt::ControlModifier, u"\x16"_s);
            QCoreApplication::sendEvent(&edit, &paste);
            edit.UpdateData();
            EXPECT_EQ(edit.text(), shown) << "pasted after a click at " << place;
        }
}

TEST_F(Dates, AMomentIsWhatWasTypedAlsoWhenTheHandSlips) {
    const struct {
        QString Keys, Shown;  // after a click on the minutes
    } cases[] = {{u"3ф"_s, u"10.11.2005 18:03"_s},
                 {u"\x7f"
                  "22:30"_s,
                  u"10.11.2005 22:30"_s},
                 {u"18:23\b5"_s, u"10.11.2005 18:25"_s},
                 {u"22\b1:30"_s, u"10.11.2005 21:30"_s}};
    TQvDBDTEdit edit;
    edit.SetEditFormat(u"DD.MM.YYYY HH:NN"_s);
    edit.resize(300, edit.sizeHint().height());
    const auto type = [&edit](const QString& keys) {
        for (const QChar c : keys) {
            const int key = c == u'\b' ? Qt::Key_Backspace : c == u'\x7f' ? Qt::Key_Delete : 0;
            QKeyEvent press(QEvent::KeyPress, key, Qt::NoModifier, c);
            QCoreApplication::sendEvent(&edit, &press);
        }
    };
    for (const auto& [keys, shown] : cases) {
        edit.SetValue(JoinDateTime({2005, 11, 10, 18, 41}));
        edit.setCursorPosition(15);
        ClickMouse(edit, edit.inputMethodQuery(Qt::ImCursorRectangle).toRect().center());
        type(keys);
        edit.UpdateData();
        EXPECT_EQ(edit.text(), shown) << keys;
    }
    type(u"7"_s);
    edit.SetValue(JoinDateTime({2006, 2, 3}));  // from the calendar
    edit.selectAll();
    type(u"6:30"_s);
    edit.UpdateData();
    EXPECT_EQ(edit.text(), u"03.02.2006 06:30");
    type(u"5.1.2027 7:152"_s);  // a digit too many
    edit.UpdateData();
    EXPECT_EQ(edit.text(), u"05.01.2027 07:15");
}

TEST_F(Dates, TheButtonOfAnEmptyDateOpensTodayWithoutTime) {
    TQvDBDTEdit edit;
    edit.SetKind(dtkDateEh);
    QTimer::singleShot(0, [] {
        auto* calendar = dynamic_cast<TCalendarFrm*>(QApplication::activeModalWidget());
        EXPECT_FALSE(calendar->TimeEdit->isVisible());
        calendar->accept();
    });
    edit.ButtonClick();
    EXPECT_EQ(edit.Value(), std::floor(Now()));
}

}  // namespace
