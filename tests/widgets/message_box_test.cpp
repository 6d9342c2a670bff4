#include "widgets/message_box.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QKeyEvent>
#include <QMessageBox>
#include <QPushButton>
#include <QScreen>
#include <QTimer>

#include "base/ask.h"
#include "base/text.h"

namespace {

// Asks a question and lets act work on the open box; a box that is still open afterwards is closed, which means «Нет».
TAnswer AnswerAfter(const std::function<void(QWidget& box)>& act) {
    const TAskScope restored({});
    InstallMessageBoxes();
    QTimer::singleShot(0, [&] {
        QWidget* box = QApplication::activeModalWidget();
        act(*box);
        if (box->isVisible()) box->close();
    });
    return Ask(akConfirm, u"Подтверждаете ввод?"_s, anYes | anNo);
}

void SendEnter(QWidget& box, QEvent::Type type, quint64 time, bool flagged = false) {
    QKeyEvent e(type, Qt::Key_Return, Qt::NoModifier, {}, flagged);
    e.setTimestamp(time);
    QApplication::sendEvent(box.findChild<QPushButton*>(), &e);
}

}  // namespace

TEST(MessageBox, AHeldKeyDoesNotAnswer) {
    const auto hold = [](QWidget& box) {
        SendEnter(box, QEvent::KeyPress, 500, true);
        SendEnter(box, QEvent::KeyRelease, 540);  // a repeat that Qt did not recognise
        SendEnter(box, QEvent::KeyPress, 540);
        SendEnter(box, QEvent::KeyRelease, 560);
    };
    EXPECT_EQ(AnswerAfter(hold), anNo);
    EXPECT_EQ(AnswerAfter([&](QWidget& box) { hold(box), SendEnter(box, QEvent::KeyPress, 900); }), anYes);
}

TEST(MessageBox, StandsInTheMiddleOfTheScreenNotOfItsWindow) {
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
