// A mouse as the window system tells of it: open menus get its events, and the program knows which buttons are down.
#pragma once

#include <QCoreApplication>
#include <QMouseEvent>
#include <QWidget>
#include <QWindow>

Q_GUI_EXPORT void qt_handleMouseEvent(QWindow* window, const QPointF& local, const QPointF& global,
                                      Qt::MouseButtons state, Qt::MouseButton button, QEvent::Type type,
                                      Qt::KeyboardModifiers mods, int timestamp);

class TPointer {
public:
    explicit TPointer(QWidget& window) : window(window) {}

    void MoveTo(QPoint screen) { at = screen, Tell(QEvent::MouseMove, Qt::NoButton); }
    void Press(Qt::MouseButton button) { held |= button, Tell(QEvent::MouseButtonPress, button); }
    void Release(Qt::MouseButton button) { held &= ~button, Tell(QEvent::MouseButtonRelease, button); }
    void Click(Qt::MouseButton button) { Press(button), Release(button); }

private:
    void Tell(QEvent::Type type, Qt::MouseButton button) {
        const QPoint local = window.windowHandle()->mapFromGlobal(at);
        qt_handleMouseEvent(window.windowHandle(), local, at, held, button, type, {}, time += 1000);
        QCoreApplication::processEvents();
    }

    QWidget& window;
    QPoint at;
    Qt::MouseButtons held;
    int time = 0;  // far enough apart to be no double clicks for Qt
};
