#include "widgets/slips.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QSlider>
#include <QSpinBox>
#include <QWheelEvent>

#include "base/scoped.h"
#include "base/text.h"
#include "base/ticks.h"
#include "support/pointer.h"

namespace {

quint32 slipClock = 0;

// A list with three lines, and the same lines in a menu under the right button.
struct Slips : testing::Test {
    const TScoped<TTickSource> clock{TickSource, +[] { return slipClock; }};
    QWidget window;
    QComboBox list{&window};
    QMenu menu{&window};
    QStringList chosen;
    TPointer pointer{window};

    Slips() {
        GuardAgainstSlips();
        list.setGeometry(20, 20, 100, 20);
        for (const QString& line : {u"Пуск"_s, u"Стоп"_s, u"Сброс"_s}) {
            list.addItem(line);
            menu.addAction(line, [this, line] { chosen << line; });
        }
        QObject::connect(&list, &QComboBox::textActivated, &list, [this](const QString& line) { chosen << line; });
        window.setContextMenuPolicy(Qt::CustomContextMenu);
        QObject::connect(&window, &QWidget::customContextMenuRequested, &window,
                         [this](QPoint at) { menu.popup(window.mapToGlobal(at)); });
        window.setGeometry(100, 100, 400, 300);
        window.show();
        QApplication::processEvents();
    }
};

TEST_F(Slips, LettingGoOfThePressThatOpenedAMenuOrAListChoosesNothing) {
    const struct {
        Qt::MouseButton Opens;
        QPoint At;
        quint32 SecondClick;  // is one for so long
    } cases[] = {{Qt::RightButton, {200, 100}, 50}, {Qt::LeftButton, {40, 30}, 40}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Opens);
        const auto open = [&] {
            slipClock += 1000;
            pointer.MoveTo(window.mapToGlobal(c.At));
            pointer.Press(c.Opens);
        };
        const auto toLine = [&](int line) {
            QWidget& popup = *QApplication::activePopupWidget();
            const int height = popup.height() / 3;
            pointer.MoveTo(popup.mapToGlobal(QPoint(10, line * height + height / 3)));
            pointer.MoveTo(popup.mapToGlobal(QPoint(12, line * height + height / 2)));
        };
        open();
        toLine(1);
        slipClock += 1000;
        pointer.Release(c.Opens);
        EXPECT_EQ(chosen, QStringList()) << "the press was dragged";
        pointer.Click(Qt::LeftButton);
        EXPECT_EQ(std::exchange(chosen, {}), QStringList{u"Стоп"_s}) << "a click of its own";

        open();
        toLine(0);
        slipClock += 1000;
        pointer.Click(c.Opens == Qt::LeftButton ? Qt::RightButton : Qt::LeftButton);
        EXPECT_EQ(chosen, QStringList()) << "two fingers came down";
        pointer.Release(c.Opens);
        QApplication::activePopupWidget()->close();

        open();
        pointer.Release(c.Opens);
        for (const int way : {6, 8}) pointer.MoveTo(window.mapToGlobal(c.At + QPoint(way, way)));
        slipClock += c.SecondClick - 1;
        pointer.Click(c.Opens);
        EXPECT_EQ(chosen, QStringList()) << "a double click";
        ++slipClock;
        pointer.Click(Qt::LeftButton);
        EXPECT_EQ(std::exchange(chosen, {}).size(), 1);

        open();
        pointer.Release(c.Opens);
        toLine(0);
        pointer.Click(Qt::LeftButton);
        EXPECT_EQ(std::exchange(chosen, {}), QStringList{u"Пуск"_s}) << "another line";
    }
}

// As in the cells of a list, whose editors drop theirs by a later event.
TEST_F(Slips, AListThatOpensWhenItsClickIsOverTakesNoDoubleClickEither) {
    slipClock += 1000;
    pointer.MoveTo(window.mapToGlobal(QPoint(200, 100)));
    pointer.Click(Qt::LeftButton);
    slipClock += 2;
    menu.popup(window.mapToGlobal(QPoint(190, 95)));
    pointer.MoveTo(menu.mapToGlobal(QPoint(10, 5)));
    pointer.MoveTo(menu.mapToGlobal(QPoint(12, 8)));
    slipClock += 39;
    pointer.Click(Qt::LeftButton);
    EXPECT_EQ(chosen, QStringList());
    ++slipClock;
    pointer.Click(Qt::LeftButton);
    EXPECT_EQ(std::exchange(chosen, {}), QStringList{u"Пуск"_s});

    pointer.MoveTo(window.mapToGlobal(QPoint(100, 100)));
    pointer.Click(Qt::LeftButton);
    menu.popup(window.mapToGlobal(QPoint(200, 110)));
    pointer.MoveTo(menu.mapToGlobal(QPoint(10, 5)));
    pointer.MoveTo(menu.mapToGlobal(QPoint(12, 8)));
    pointer.Click(Qt::LeftButton);
    EXPECT_EQ(chosen, QStringList{u"Пуск"_s}) << "the hand went there on purpose";
}

TEST_F(Slips, TheMainMenuIsChosenFromByLettingGo) {
    QMenuBar bar(&window);
    menu.setTitle(u"Меню"_s);
    bar.addMenu(&menu);
    bar.setGeometry(0, 200, 200, 30);
    bar.show();
    pointer.MoveTo(bar.mapToGlobal(bar.actionGeometry(menu.menuAction()).center()));
    pointer.Press(Qt::LeftButton);
    const QPoint line = menu.mapToGlobal(menu.actionGeometry(menu.actions()[1]).center());
    pointer.MoveTo(line);
    pointer.MoveTo(line + QPoint(2, 1));
    pointer.Release(Qt::LeftButton);
    EXPECT_EQ(chosen, QStringList{u"Стоп"_s});
}

TEST_F(Slips, AHeldKeyAnswersOnlyWhatItWasPressedFor) {
    QLineEdit first(&window), next(&window);
    for (QLineEdit* line : {&first, &next}) {
        QObject::connect(line, &QLineEdit::returnPressed, line, [this, line, &next] {
            chosen << (line == &next ? u"next"_s : u"first"_s);
            next.setFocus();
        });
        line->show();
    }
    window.activateWindow();
    first.setFocus();
    const auto enter = [](bool isRepeat) {
        QKeyEvent press(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier, u"\r"_s, isRepeat);
        press.setTimestamp(1);
        QApplication::sendEvent(QApplication::focusWidget(), &press);
    };
    enter(false), enter(true), enter(true);
    EXPECT_EQ(std::exchange(chosen, {}), QStringList{u"first"_s});
    enter(false), enter(true);
    EXPECT_EQ(chosen, QStringList(2, u"next"_s));
}

TEST_F(Slips, TheWheelTurnsNothingOver) {
    QSpinBox number(&window);
    QSlider slider(&window);
    for (QWidget* w : {static_cast<QWidget*>(&list), static_cast<QWidget*>(&number), static_cast<QWidget*>(&slider)}) {
        w->setFocus();
        for (const int way : {120, -240}) {
            QWheelEvent turn({5, 5}, w->mapToGlobal(QPointF(5, 5)), {}, {0, way}, {}, {}, Qt::NoScrollPhase, false);
            turn.setTimestamp(1);
            QApplication::sendEvent(w, &turn);
        }
    }
    EXPECT_EQ(std::tuple(list.currentIndex(), number.value(), slider.value()), std::tuple(0, 0, 0));
}

}  // namespace
