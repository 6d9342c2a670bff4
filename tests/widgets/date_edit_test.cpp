#include "widgets/date_edit.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDeadlineTimer>
#include <QHash>

#include "base/ask.h"
#include "base/errors.h"
#include "base/text.h"
#include "support/mouse.h"

namespace {

// Keys are separate by nature; words between brackets are keys without a letter.
void Type(QWidget& edit, const QString& keys) {
    static const QHash<QString, QKeyCombination> named{{u"[All]"_s, Qt::CTRL | Qt::Key_A},
                                                       {u"[Back]"_s, QKeyCombination(Qt::Key_Backspace)},
                                                       {u"[End]"_s, QKeyCombination(Qt::Key_End)},
                                                       {u"[Left]"_s, QKeyCombination(Qt::Key_Left)},
                                                       {u"[Enter]"_s, QKeyCombination(Qt::Key_Return)}};
    for (qsizetype i = 0, n = 1; i < keys.size(); i += n) {
        n = keys[i] == u'[' ? keys.indexOf(u']', i) - i + 1 : 1;
        const QString key = keys.mid(i, n);
        const auto code = named.value(key, QKeyCombination(Qt::Key(key.front().unicode())));
        QKeyEvent press(QEvent::KeyPress, code.key(), code.keyboardModifiers(), n == 1 ? key : QString());
        QCoreApplication::sendEvent(&edit, &press);
    }
}

struct TTypedDate : testing::Test {
    TOrvDateEdit edit;
    TTypedDate() {
        edit.SetDate({2026, 10, 27});
        edit.resize(200, 24);
        edit.show();
        edit.activateWindow();
        for (const QDeadlineTimer limit(30'000); !edit.isActiveWindow() && !limit.hasExpired();)
            QApplication::processEvents();
    }
    void Click(const QString& before) {  // right behind this much of the text
        ClickMouse(edit, {edit.fontMetrics().horizontalAdvance(before) + 5, 12});
    }
};

TEST_F(TTypedDate, IsReadAsPeopleWriteItOrRefused) {
    const struct {
        QString ClickBehind, Keys, Date;  // without a click, the keyboard came by Tab
    } cases[] = {
        {{}, u"25.11.2027"_s, u"25.11.2027"_s},
        {u""_s, u"5.3.26"_s, u"05.03.2026"_s},
        {{}, u"[End]25112027"_s, u"25.11.2027"_s},
        {{}, u"[End][Back]7"_s, u"27.10.2027"_s},
        // None of these is a date
        {u""_s, u"31.11.2026"_s, {}},
        {u"27.1"_s, u"13"_s, {}},
        {{}, u"[All][Back]25.11"_s, {}},
        {u""_s, u"25.11.202"_s, {}},
    };
    for (const auto& c : cases) {
        edit.SetDate({2026, 10, 27});
        edit.clearFocus();
        edit.setFocus(Qt::TabFocusReason);
        if (!c.ClickBehind.isNull()) Click(c.ClickBehind);
        Type(edit, c.Keys + u"[Enter]"_s);
        const QString at = c.ClickBehind + u'|' + c.Keys;
        const QDate wanted = c.Date.isEmpty() ? QDate(2026, 10, 27) : QDate::fromString(c.Date, u"dd.MM.yyyy"_s);
        EXPECT_EQ(edit.Date(), wanted) << at << " gave " << edit.text();
        if (!c.Date.isEmpty()) {
            EXPECT_EQ(edit.text(), c.Date) << at;
            continue;
        }
        EXPECT_THROW(edit.Check(), EConvertError) << at << " gave " << edit.text();
        Type(edit, u"28.10.2026[Enter]"_s);
        EXPECT_EQ(edit.text(), u"28.10.2026") << "typed over a wrong date";
    }
}

TEST_F(TTypedDate, IsToldOnceWhenItIsWrong) {
    QStringList asked;
    const TAskScope ask([&](TAskKind, const QString& text, int) {
        asked += text;
        return anOk;
    });
    int edits = 0;
    edit.OnEdit = [&] { ++edits; };
    edit.setFocus(Qt::TabFocusReason);
    Type(edit, u"31.02.2026"_s);
    edit.clearFocus();
    const auto serveEvents = [] {
        for (const QDeadlineTimer limit(100); !limit.hasExpired();) QApplication::processEvents();
    };
    serveEvents();
    EXPECT_EQ(asked.join(u'|'), u"31.02.2026 не является правильной датой. Дату нужно задавать в формате dd.mm.yyyy");
    EXPECT_EQ(edits, 0);
    EXPECT_EQ(edit.text(), u"31.02.2026") << "to be corrected";

    edit.setFocus(Qt::TabFocusReason);
    edit.clearFocus();
    EXPECT_THROW(edit.Check(), EConvertError) << "by the dialog's button, which tells it too";
    serveEvents();
    EXPECT_EQ(asked.size(), 1);
}

}  // namespace
