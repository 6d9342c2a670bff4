// The left button of a mouse, as a widget that is shown would get it. At time 0 it is the program itself that clicks.
#pragma once

#include <QCoreApplication>
#include <QMouseEvent>
#include <QWidget>

// Pressed at one point of the widget, on whichever child stands there, and let go at another.
inline void DragMouse(QWidget& widget, QPoint from, QPoint to, Qt::KeyboardModifiers keys = {}, quint64 time = 0) {
    QWidget* const target = widget.childAt(from) ? widget.childAt(from) : &widget;
    const auto send = [&](QEvent::Type type, QPoint at, Qt::MouseButton button, Qt::MouseButtons held) {
        QMouseEvent event(type, target->mapFrom(&widget, at), widget.mapToGlobal(at), button, held, keys);
        event.setTimestamp(time);
        QCoreApplication::sendEvent(target, &event);
    };
    send(QEvent::MouseButtonPress, from, Qt::LeftButton, Qt::LeftButton);
    if (to != from) send(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton);
    send(QEvent::MouseButtonRelease, to, Qt::LeftButton, Qt::NoButton);
}

inline void ClickMouse(QWidget& widget, QPoint at, Qt::KeyboardModifiers keys = {}, quint64 time = 0) {
    DragMouse(widget, at, at, keys, time);
}
