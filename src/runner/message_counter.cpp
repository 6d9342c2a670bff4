#include "runner/message_counter.h"

#include <QMouseEvent>

#include "base/text.h"
#include "widgets/dialogs_on_top.h"
#include "widgets/placement.h"

TMessCount::TMessCount() : QLabel(u"0"_s) {
    setWindowTitle(u"Счетчик алармов"_s);
    // The counter never has the keyboard, so Alt+F4 cannot close it. Desktops pass the keyboard of a closed dialog on
    // to other dialogs, even to such a one, but never to a notification. They hide tool windows while another is worked
    // with.
    setWindowFlags(Qt::Dialog | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::WindowDoesNotAcceptFocus);
    winId();  // Qt forgets to tell the type of a window that is made later
    setAttribute(Qt::WA_X11NetWmWindowTypeNotification);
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
    KeepPlaced(*this, [this](const QRect& room) { move(room.right() + 1 - CornerWidth, room.top()); });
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

// A taskbar may offer to minimise it.
void TMessCount::changeEvent(QEvent* e) {
    QLabel::changeEvent(e);
    if (e->type() == QEvent::WindowStateChange && isMinimized())
        QTimer::singleShot(0, this, [this] { ShowWithoutKeyboard(*this); });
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
