#include "widgets/message_box.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QKeyEvent>
#include <QMessageBox>
#include <QPushButton>
#include <QScreen>
#include <QTimer>

#include "base/ask.h"
#include "base/scoped.h"
#include "base/text.h"
#include "base/ticks.h"
#include "support/mouse.h"

namespace {

quint32 boxClock = 0;

struct MessageBox : testing::Test {
    const TScoped<TTickSource> clock{TickSource, +[] { return boxClock; }};

    // Asks a question and lets act work on the open box; a box that is still open afterwards is closed, which means
    // «Нет».
    TAnswer AnswerAfter(const std::function<void(QWidget& box)>& act) {
        const TAskScope restored({});
        InstallMessageBoxes();
        QTimer::singleShot(0, [&] {
            QApplication::processEvents();  // until it is painted
            QWidget* box = QApplication::activeModalWidget();
            act(*box);
            if (box->isVisible()) box->close();
        });
        return Ask(akConfirm, u"Подтверждаете ввод?"_s, anYes | anNo);
    }
};

void SendEnter(QWidget& box, QEvent::Type type, quint64 time, bool flagged = false) {
    QKeyEvent e(type, Qt::Key_Return, Qt::NoModifier, {}, flagged);
    e.setTimestamp(time);
    QApplication::sendEvent(box.findChild<QPushButton*>(), &e);
}

}  // namespace

TEST_F(MessageBox, AHeldKeyDoesNotAnswer) {
    const auto hold = [](QWidget& box) {
        boxClock += 50;
        SendEnter(box, QEvent::KeyPress, 500, true);
        SendEnter(box, QEvent::KeyRelease, 540);  // a repeat that Qt did not recognise
        SendEnter(box, QEvent::KeyPress, 540);
        SendEnter(box, QEvent::KeyRelease, 560);
    };
    EXPECT_EQ(AnswerAfter(hold), anNo);
    EXPECT_EQ(AnswerAfter([&](QWidget& box) { hold(box), SendEnter(box, QEvent::KeyPress, 900); }), anYes);
}

// Half of a double click would answer what nobody has read, or press what lies below the box.
TEST_F(MessageBox, TakesNothingUntilItCanHaveBeenReadAndNorDoesWhatLiesBelowIt) {
    const auto answer = [](bool isKey) {
        return [isKey](QWidget& box) {
            auto& yes = *box.findChild<QPushButton*>();
            isKey ? SendEnter(box, QEvent::KeyPress, 1) : ClickMouse(yes, yes.rect().center(), {}, 1);
        };
    };
    QWidget frame;
    frame.setGeometry(frame.screen()->geometry());
    QPushButton below(&frame);
    below.resize(frame.size());
    frame.show();
    int presses = 0;
    QObject::connect(&below, &QPushButton::clicked, &below, [&presses] { ++presses; });
    for (const bool isKey : {true, false}) {
        const auto after = [&](quint32 ticks) {
            return AnswerAfter([&, ticks](QWidget& box) { boxClock += ticks, answer(isKey)(box); });
        };
        EXPECT_EQ(after(49), anNo);
        EXPECT_EQ(after(50), anYes);
        const auto again = [&] {
            if (!isKey) return ClickMouse(below, below.rect().center(), {}, 1);
            for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
                QKeyEvent e(type, Qt::Key_Space, Qt::NoModifier, u" "_s);
                e.setTimestamp(1);
                QApplication::sendEvent(&below, &e);
            }
        };
        presses = 0;
        boxClock += 49;
        again();
        EXPECT_EQ(presses, 0);
        ++boxClock;
        again();
        EXPECT_EQ(presses, 1);
    }
}

TEST_F(MessageBox, LooksLockedUntilItTakesAnAnswer) {
    AnswerAfter([](QWidget& box) {
        auto& yes = *box.findChild<QPushButton*>();
        boxClock += 49;
        const QImage early = yes.grab().toImage();
        ++boxClock;
        const QImage live = yes.grab().toImage();
        yes.setEnabled(false);
        EXPECT_EQ(early, yes.grab().toImage());
        EXPECT_NE(early, live);
    });
}

TEST_F(MessageBox, StandsInTheMiddleOfTheScreenNotOfItsWindow) {
    QWidget strip;
    strip.setGeometry(0, 0, 600, 35);
    strip.show();
    strip.activateWindow();
    QApplication::processEvents();
    AnswerAfter([&](QWidget& box) {
        EXPECT_EQ(box.parentWidget(), &strip);
        EXPECT_LT((box.geometry().center() - box.screen()->availableGeometry().center()).manhattanLength(), 10);
    });
}
