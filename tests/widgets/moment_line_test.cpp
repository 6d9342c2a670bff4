// What people type into the lines for dates and times, and what they mean by it.
#include "widgets/moment_line.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QKeyEvent>
#include <QLabel>

#include "base/pattern.h"
#include "base/text.h"
#include "support/mouse.h"
#include "widgets/time_edit.h"
#include "widgets/time_span_edit.h"

namespace {

// "<" is Backspace, "x" Delete, "a" selects all and "v" pastes.
void Type(QWidget& into, const QString& keys) {
    static const QHash<QChar, QKeyCombination> named{{u'<', QKeyCombination(Qt::Key_Backspace)},
                                                     {u'x', QKeyCombination(Qt::Key_Delete)},
                                                     {u'a', Qt::CTRL | Qt::Key_A},
                                                     {u'v', Qt::CTRL | Qt::Key_V}};
    for (const QChar key : keys) {
        QKeyEvent shift(QEvent::KeyPress, Qt::Key_Shift, Qt::ShiftModifier);
        if (key == u':') QCoreApplication::sendEvent(&into, &shift);
        const auto code = named.value(key, QKeyCombination(Qt::Key(key.unicode())));
        QKeyEvent press(QEvent::KeyPress, code.key(), code.keyboardModifiers(), named.contains(key) ? QString() : key);
        QCoreApplication::sendEvent(&into, &press);
    }
}

TEST(MomentLine, TakesWhatIsTypedAsPeopleMeanIt) {
    QApplication::setDoubleClickInterval(0);
    TTimeSpanEdit span(new QLabel, new QLabel);
    span.resize(500, 80);
    TOrvTimeEdit arrows;
    TMomentLine both;  // as for the period of a report
    both.SetPattern(u"dd.mm.yyyy hh:nn"_s);
    both.setInputMask(u"99.99.9999 99:99;_"_s);
    for (QWidget* edit : std::initializer_list<QWidget*>{&arrows, &both}) edit->resize(300, 30);
    auto *date = span.findChild<QLineEdit*>("DateTo"), *time = span.findChild<QLineEdit*>("TimeTo");

    constexpr int anywhere = -1, all = -2;
    const struct {
        QLineEdit* Line;
        int Place;  // of the click
        QString Keys, Shown;
    } cases[] = {
        {date, anywhere, u"25.11.2027"_s, u"25.11.2027"_s},
        {date, anywhere, u"25112027"_s, u"25.11.2027"_s},
        {date, anywhere, u"5/3/27"_s, u"05.03.27"_s},
        {date, anywhere, u"1 12"_s, u"01.12.2026"_s},
        {date, all, u"25.11"_s, u"25.11.2026"_s},
        {date, 1, u"5"_s, u"05.10.2026"_s},
        {date, 4, u"12"_s, u"27.12.2026"_s},
        {date, 4, u"3."_s, u"27.03.2026"_s},
        {date, 4, u"0112"_s, u"01.12.2026"_s},
        {date, 4, u"122031"_s, u"27.12.2031"_s},  // no month 20
        {date, 8, u"2031"_s, u"27.10.2031"_s},

        {time, anywhere, u"22:30"_s, u"22:30:07"_s},
        {time, anywhere, u"6:30"_s, u"06:30:07"_s},
        {time, anywhere, u"0520"_s, u"05:20:07"_s},
        {time, anywhere, u"1.5.7"_s, u"01:05:07"_s},
        {time, anywhere, u"22:3015"_s, u"22:30:15"_s},
        {time, all, u"6:30"_s, u"06:30:00"_s},
        {time, all, u"8"_s, u"08:00:00"_s},
        {time, 2, u"22"_s, u"22:59:07"_s},
        {time, 4, u"45"_s, u"20:45:07"_s},

        {&both, anywhere, u"22:30"_s, u"27.10.2026 22:30"_s},
        {&both, anywhere, u"5.1.2027"_s, u"05.01.2027 20:59"_s},
        {&both, anywhere, u"5.1 22:30"_s, u"05.01.2026 22:30"_s},
        {&both, anywhere, u"5.1 2027"_s, u"05.01.2027 20:59"_s},
        {&both, anywhere, u"1 1 2027 8:00"_s, u"01.01.2027 08:00"_s},
        {&both, anywhere, u"5 1 8:00"_s, u"05.01.2026 08:00"_s},
        {&both, all, u"6:30"_s, u"27.10.2026 06:30"_s},
        {&both, 15, u"5"_s, u"27.10.2026 20:05"_s},
    };
    const auto expect = [&](QWidget& edit, QLineEdit& line, int place, bool isDouble, const QString& keys,
                            const QString& shown) {
        // Also with a mistake that is taken back, pasted, and over a number that was deleted.
        QStringList ways{keys, u"3<"_s + keys, u"12<<"_s + keys, u"v"_s};
        if (place != all) ways << u"x"_s + keys << u"xx"_s + keys << u"<<"_s + keys;
        QApplication::clipboard()->setText(keys);
        for (const QString& way : ways) {
            span.SetMoment(seTo, JoinDateTime({2026, 10, 27, 20, 59, 7}));
            arrows.setTime({20, 59, 7});
            both.setText(u"27.10.2026 20:59"_s);
            QCoreApplication::processEvents();  // the clicks of the last entry are over
            QPoint at(0, line.height() / 2);
            while (line.cursorPositionAt(at) < place) ++at.rx();
            ClickMouse(line, at);
            // The second of two clicks takes no other number, and a third one takes all.
            QMouseEvent again(QEvent::MouseButtonDblClick, at, line.mapToGlobal(at), Qt::LeftButton, Qt::LeftButton,
                              {});
            if (isDouble) QCoreApplication::sendEvent(&line, &again);
            if (place == all) isDouble ? ClickMouse(line, at) : Type(edit, u"a"_s);
            Type(edit, way);
            const QString taken = &edit == time      ? FormatDateTime(u"hh:nn:ss", span.Moment(seTo))
                                  : &edit == &arrows ? arrows.time().toString(u"HH:mm:ss")
                                                     : shown;
            EXPECT_EQ(line.displayText(), shown) << way << " typed at " << place;
            EXPECT_EQ(taken, shown) << way << " typed at " << place;
        }
    };
    for (const auto& [line, place, keys, shown] : cases) {
        const int first = place == anywhere ? 0 : place, last = place == anywhere ? int(shown.size()) : place;
        for (int at = first; at <= last; ++at) {
            for (const bool isDouble : {false, true}) {
                expect(*line, *line, at, isDouble, keys, shown);
                if (line == time) expect(arrows, *arrows.findChild<QLineEdit*>(), at, isDouble, keys, shown);
            }
        }
    }
}

}  // namespace
