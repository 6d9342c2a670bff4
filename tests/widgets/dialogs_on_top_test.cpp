#include "widgets/dialogs_on_top.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDialog>

namespace {

// Whether a window gets the user's clicks, as Qt tells the window itself.
struct TAnswering final : QObject {
    explicit TAnswering(QWidget& window) {
        window.winId();
        window.windowHandle()->installEventFilter(this);
    }
    bool eventFilter(QObject*, QEvent* e) override {
        if (e->type() == QEvent::WindowBlocked) Answers = false;
        if (e->type() == QEvent::WindowUnblocked) Answers = true;
        return false;
    }
    bool Answers = true;
};

TEST(DialogsOnTop, TheAlarmsAnswerUnderEveryDialogAndNothingElseDoes) {
    QWidget strip, frame, alarms;
    TDialogsOnTop dialogs(&strip);
    TDialogsOnTop::LetThrough(alarms);
    QDialog form, question(&form), settings(&alarms);
    const TAnswering frameAnswers(frame), alarmsAnswer(alarms), formAnswers(form), settingsAnswer(settings);
    const auto state = [&] {
        QString answering;
        if (frameAnswers.Answers) answering += u"frame ";
        if (alarmsAnswer.Answers) answering += u"alarms ";
        if (form.isVisible() && formAnswers.Answers) answering += u"form ";
        if (settings.isVisible() && settingsAnswer.Answers) answering += u"settings ";
        return answering.trimmed();
    };
    for (QWidget* window : {&strip, &frame, &alarms}) window->show();
    for (QDialog* dialog : {&form, &question, &settings}) dialog->setModal(true);

    form.show();
    EXPECT_TRUE(form.windowHandle()->flags().testFlag(Qt::WindowStaysOnTopHint));
    EXPECT_EQ(state(), u"alarms form");
    question.show();
    EXPECT_EQ(state(), u"alarms");
    question.hide();
    EXPECT_EQ(state(), u"alarms form");
    settings.show();  // opened from the list itself
    EXPECT_EQ(state(), u"alarms settings");
    alarms.hide();
    alarms.show();
    EXPECT_EQ(state(), u"alarms settings");
    form.hide();  // as when the link is lost
    EXPECT_EQ(state(), u"alarms settings");
    settings.hide();
    EXPECT_EQ(state(), u"frame alarms");
}

// Otherwise it answers no key until somebody clicks into it.
TEST(DialogsOnTop, AClickOnWhatADialogBlocksLeavesTheKeyboardWithTheDialog) {
    QWidget strip, frame;
    TDialogsOnTop dialogs(&strip);
    QDialog dialog(&frame);
    frame.show();
    dialog.open();  // it blocks the frame alone
    frame.activateWindow();
    QApplication::processEvents();
    EXPECT_TRUE(dialog.isActiveWindow());
}

// The desktop may pass it to the alarm list.
TEST(DialogsOnTop, FromAClosedDialogTheKeyboardGoesWhereItWasOpenedFrom) {
    QWidget strip, frame;
    TDialogsOnTop dialogs(&strip);
    QDialog form(&strip);
    frame.show();
    form.open();  // it blocks the strip alone
    for (QWidget* owner : std::initializer_list<QWidget*>{&form, &frame}) {
        QDialog question(owner);
        question.open();
        question.activateWindow();
        QApplication::processEvents();
        question.hide();
        QApplication::processEvents();
        EXPECT_TRUE(owner->isActiveWindow());
    }

    QWidget other;  // where somebody types while the dialog closes by itself
    QDialog question(&frame);
    question.open();
    other.show();
    other.activateWindow();
    QApplication::processEvents();
    question.hide();
    QApplication::processEvents();
    EXPECT_TRUE(other.isActiveWindow());
}

}  // namespace
