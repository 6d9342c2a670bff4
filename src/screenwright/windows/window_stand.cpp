#include "screenwright/windows/window_stand.h"

#include <QGuiApplication>
#include <QWindow>

TWindowStand::TWindowStand(QWidget& window, std::function<void(const QRect&)> follow)
    : window(window), follow(std::move(follow)) {
    quiet.setSingleShot(true);
    quiet.setInterval(150);
    connect(&quiet, &QTimer::timeout, this, &TWindowStand::Follow);
    window.installEventFilter(this);
}

void TWindowStand::Placed(const QRect& storedBounds) {
    stored = storedBounds;
    asked = window.pos();
    size = window.size();
    corner.reset();
    quiet.start();
}

void TWindowStand::Commit() {
    if (quiet.isActive() && HasStood()) Follow();
}

bool TWindowStand::eventFilter(QObject*, QEvent* e) {
    const auto type = e->type();
    if (type == QEvent::Move || type == QEvent::Resize || type == QEvent::WindowStateChange) quiet.start();
    return false;
}

// Everything is reckoned from where the window first stood, so a window that comes back, as from being maximised, gives
// the old bounds again. A window manager may take its time to place a window, and Wayland never tells where.
void TWindowStand::Follow() {
    quiet.stop();
    if (!window.isVisible() || window.windowState() & ~Qt::WindowActive) return;
    if (!corner) {
        if (!window.windowHandle()->isExposed()) return quiet.start();
        corner = window.geometry().topLeft();
        size = window.size();
    }
    const bool hasMoved = window.geometry().topLeft() != *corner && window.pos() != asked &&
                          !QGuiApplication::platformName().startsWith(u"wayland");
    const QSize grown = window.size() - size;
    follow({hasMoved ? window.pos() : stored.topLeft(),
            grown.isNull() ? stored.size() : (stored.size() + grown).expandedTo({1, 1})});
}
