#include "widgets/placement.h"

#include <algorithm>

#include <QEvent>
#include <QScreen>
#include <QWidget>
#include <QWindow>

namespace {

class TScreenCentring final : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* object, QEvent* e) override {
        if (e->type() != QEvent::Show || e->spontaneous()) return false;
        // The dialog gets the event first: a message box finds its size only now.
        object->event(e);
        auto* dialog = static_cast<QWidget*>(object);
        const QRect screen = (dialog->parentWidget() ? dialog->parentWidget() : dialog)->screen()->availableGeometry();
        const QPoint corner = screen.center() - dialog->rect().center();
        dialog->move(std::max(corner.x(), screen.left()), std::max(corner.y(), screen.top()));
        return true;
    }
};

}  // namespace

void CenterOnScreen(QWidget& dialog) {
    dialog.installEventFilter(new TScreenCentring(&dialog));
}

void MoveOntoScreen(QWidget& window) {
    if (window.windowState() & (Qt::WindowMaximized | Qt::WindowMinimized)) return;
    const QRect desk = window.screen()->availableGeometry();
    if (desk.contains(window.frameGeometry())) return;
    const QPoint corner = window.pos();
    const QSize border = window.frameSize() - window.size();
    window.resize(window.size().boundedTo(desk.size() - border));
    const QSize room = (desk.size() - border - window.size()).expandedTo({0, 0});
    window.move(std::clamp(corner.x(), desk.left(), desk.left() + room.width()),
                std::clamp(corner.y(), desk.top(), desk.top() + room.height()));
}

void ShowWithoutKeyboard(QWidget& window) {
    const bool wasSet = window.testAttribute(Qt::WA_ShowWithoutActivating);
    window.setAttribute(Qt::WA_ShowWithoutActivating);
    if (window.isMinimized()) {
        // A window manager gives the keyboard to a window that it restores, but not to one that is new to it.
        const QPoint corner = window.pos();
        window.hide();
        if (QWindow* native = window.windowHandle()) {
            native->destroy();
            native->setWindowStates(native->windowStates() & ~Qt::WindowMinimized);
        }
        window.overrideWindowState(window.windowState() & ~Qt::WindowMinimized);
        window.move(corner);
    }
    window.show();
    window.raise();
    window.setAttribute(Qt::WA_ShowWithoutActivating, wasSet);
}
