#include "runner/message_counter.h"

#include <QMouseEvent>
#include <QScreen>

#include "base/text.h"
#include "widgets/dialogs_on_top.h"

TMessCount::TMessCount() : QLabel(u"0"_s) {
    setWindowTitle(u"Счетчик алармов"_s);
    // The counter never has the keyboard, so Alt+F4 cannot close it.
    setWindowFlags(Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::WindowDoesNotAcceptFocus);
    setAttribute(Qt::WA_ShowWithoutActivating);
    TDialogsOnTop::LetThrough(*this);
    setWindowOpacity(100 / 255.0);
    setFrameStyle(Panel | Raised);
    setLineWidth(2);
    setAlignment(Qt::AlignCenter);
    QFont font(u"Arial"_s);
    font.setBold(true);
    font.setPixelSize(27);
    setFont(font);
    setAutoFillBackground(true);
    setFixedSize(90, sizeHint().height());
    const QRect desk = screen()->geometry();
    move(desk.right() + 1 - CornerWidth, desk.top());
    connect(&blinkTimer, &QTimer::timeout, this, &TMessCount::ShowPhase);
    ShowPhase();
}

void TMessCount::SetCount(int n) {
    if (n != std::exchange(count, n)) setText(QString::number(n));
}

void TMessCount::SetBlinking(bool on) {
    if (on == blinkTimer.isActive()) return;
    on ? blinkTimer.start() : blinkTimer.stop();
    if (!on) ShowPhase();
}

void TMessCount::ShowPhase() {
    if (blinkTimer.isActive()) raise();  // a tall dialog may lie over it
    const bool inverted = blinkPhase && blinkTimer.isActive();
    blinkPhase = !blinkPhase;
    QPalette colors(Qt::red);
    colors.setColor(QPalette::Window, inverted ? Qt::yellow : Qt::red);
    colors.setColor(QPalette::WindowText, inverted ? Qt::red : Qt::yellow);
    setPalette(colors);
}

void TMessCount::mousePressEvent(QMouseEvent* e) {
    grip = e->position().toPoint();
}

void TMessCount::mouseMoveEvent(QMouseEvent* e) {
    move(e->globalPosition().toPoint() - grip);
}

void TMessCount::mouseDoubleClickEvent(QMouseEvent*) {
    if (OnDblClick) OnDblClick();
}
