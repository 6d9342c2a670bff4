#include "widgets/placement.h"

#include <algorithm>
#include <memory>
#include <xcb/xcb.h>

#include <QEvent>
#include <QGuiApplication>
#include <QScreen>
#include <QTimer>
#include <QWidget>
#include <QWindow>

using namespace std::chrono_literals;

namespace {

class TScreenCentring final : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* object, QEvent* e) override {
        if (e->type() != QEvent::Show || e->spontaneous()) return false;
        // The dialog gets the event first: a message box finds its size only now.
        object->event(e);
        auto* dialog = static_cast<QWidget*>(object);
        const QRect screen = FreeRoom(*(dialog->parentWidget() ? dialog->parentWidget() : dialog)->screen());
        const QPoint corner = screen.center() - dialog->rect().center();
        dialog->move(std::max(corner.x(), screen.left()), std::max(corner.y(), screen.top()));
        return true;
    }
};

template <class T>
auto Own(T* reply) {
    return std::unique_ptr<T, decltype(&std::free)>(reply, &std::free);
}

// Null on other systems than X11.
xcb_connection_t* Server() {
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

// So many numbers that the window manager tells of the whole desktop, or none.
std::vector<qint32> AskWindowManager(std::string_view name, quint32 count) {
    xcb_connection_t* server = Server();
    if (!server) return {};
    const auto atom = Own(xcb_intern_atom_reply(server, xcb_intern_atom(server, 1, name.size(), name.data()), nullptr));
    if (!atom) return {};
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
    const auto asked = xcb_get_property(server, 0, root, atom->atom, XCB_GET_PROPERTY_TYPE_ANY, 0, count);
    const auto told = Own(xcb_get_property_reply(server, asked, nullptr));
    if (!told || xcb_get_property_value_length(told.get()) != int(count * sizeof(qint32))) return {};
    const auto* numbers = static_cast<const qint32*>(xcb_get_property_value(told.get()));
    return {numbers, numbers + count};
}

// Xfce's window manager gives the keyboard to a window that is raised, unless it lies uppermost already. So it is first
// asked to lay the window above another one, for which it gives no keyboard. The root stands for all others. A window
// on another desktop, which is not exposed, comes over only when it is merely raised.
void RaiseWithoutKeyboard(QWidget& window) {
    if (xcb_connection_t* server = Server(); server && window.windowHandle()->isExposed()) {
        struct : xcb_configure_request_event_t {
            quint32 Rest = 0;  // every event has 32 bytes
        } wish{};
        wish.response_type = XCB_CONFIGURE_REQUEST;
        wish.window = xcb_window_t(window.winId());
        wish.parent = wish.sibling = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
        wish.stack_mode = XCB_STACK_MODE_ABOVE;
        wish.value_mask = XCB_CONFIG_WINDOW_SIBLING | XCB_CONFIG_WINDOW_STACK_MODE;
        xcb_send_event(server, 0, wish.parent, XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                       reinterpret_cast<const char*>(&wish));
    }
    window.raise();
}

// It looks by itself, since with several screens nobody tells of a panel.
class TPlaceKeeper final : public QObject {
public:
    TPlaceKeeper(QWidget& window, std::function<void(const QRect& room)> place)
        : QObject(&window), window(window), place(std::move(place)) {
        startTimer(1s);
        Look();
    }

protected:
    void timerEvent(QTimerEvent*) override { Look(); }

private:
    void Look() {
        const QScreen* screen = QGuiApplication::primaryScreen();
        if (!screen) return;
        // While no monitor is on, only a new window is placed. Others would be squeezed, and openbox may leave them so:
        // they are placed anew when one is on again.
        if (!IsOn(*screen) && !seen.second.isEmpty()) return void(seen.first = {});
        const QRect free = FreeRoom(*screen), now(free.topLeft(), free.size() - (window.frameSize() - window.size()));
        const auto before = std::exchange(seen, {now, QGuiApplication::screens()});
        const bool changed = before != seen;
        // Then once more, when the window manager has done with moving it too.
        if (std::exchange(settles, changed) || changed) place(now);
    }

    QWidget& window;
    const std::function<void(const QRect& room)> place;
    std::pair<QRect, QList<QScreen*>> seen;
    bool settles = false;
};

}  // namespace

QRect FreeRoom(const QScreen& screen) {
    const QRect whole = screen.geometry();
    if (screen.virtualSiblings().size() < 2) return screen.availableGeometry();
    // With several screens Qt knows no panels. The window manager tells one area for all screens, without the panels'
    // edges, but a panel between two screens would leave nothing of one of them.
    const std::vector<qint32> told = AskWindowManager("_NET_WORKAREA", 4);
    if (told.empty()) return screen.availableGeometry();
    const QRect area(told[0], told[1], told[2], told[3]);
    const double scale = screen.devicePixelRatio();
    const QRect free = whole & QRect(whole.topLeft() + (area.topLeft() - whole.topLeft()) / scale, area.size() / scale);
    return free.width() > whole.width() / 2 && free.height() > whole.height() / 2 ? free : whole;
}

bool IsOn(const QScreen& screen) {
    constexpr int narrowest = 400;  // of all desktops that people work at
    // Of several screens one is on, though a panel between them may leave nothing free of another.
    return screen.virtualSiblings().size() > 1 || screen.availableSize().width() >= narrowest;
}

void KeepPlaced(QWidget& window, std::function<void(const QRect& room)> place) {
    new TPlaceKeeper(window, std::move(place));
}

void CenterOnScreen(QWidget& dialog) {
    dialog.installEventFilter(new TScreenCentring(&dialog));
}

void MoveOntoScreen(QWidget& window) {
    if (window.windowState() & (Qt::WindowMaximized | Qt::WindowMinimized)) return;
    const QRect desk = FreeRoom(*window.screen());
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
    if (!window.isVisible()) {
        // Some window managers give the keyboard to any new window that takes it, and others lay a new window that does
        // not want it below the one that has it.
        const auto takesNoKeyboard = [&window](bool yes) {
            window.windowHandle()->setFlag(Qt::WindowDoesNotAcceptFocus, yes);
        };
        window.winId();
        takesNoKeyboard(true);
        QTimer::singleShot(500ms, &window, [&window, takesNoKeyboard] {
            takesNoKeyboard(window.windowFlags().testFlag(Qt::WindowDoesNotAcceptFocus));
            if (window.isVisible()) RaiseWithoutKeyboard(window);
        });
    }
    // Qt closes the open menu when a window is shown, unless that is a tool.
    const Qt::WindowFlags flags = window.windowFlags();
    window.overrideWindowFlags((flags & ~Qt::WindowType_Mask) | Qt::Tool);
    window.show();
    window.overrideWindowFlags(flags);
    RaiseWithoutKeyboard(window);
    window.setAttribute(Qt::WA_ShowWithoutActivating, wasSet);
}
