#include "widgets/slips.h"

#include <algorithm>

#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QHash>
#include <QMenu>
#include <QMessageBox>
#include <QMouseEvent>
#include <QPointer>
#include <QScrollBar>

#include "base/ticks.h"
#include "widgets/key_repeats.h"

namespace {

constexpr quint32 timeToRead = 50, timeToSee = 30, doubleClick = 40, justNow = 10;  // ticks
constexpr int nearBy = 60;                                                          // pixels

class TSlipGuard final : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* object, QEvent* e) override {
        if (!object->isWidgetType() || IsMadeByProgram(*e)) return false;
        auto& widget = static_cast<QWidget&>(*object);
        switch (e->type()) {
            case QEvent::Show:
                if (widget.windowType() == Qt::Popup) MenuOpened(widget);
                return false;
            case QEvent::Paint:
                if (IsMessage(widget) && !messages.contains(&widget)) messages[&widget].Start();
                return false;
            case QEvent::Hide:
                if (!e->spontaneous() && (messages.remove(&widget) || (widget.isWindow() && widget.isModal()))) {
                    closed.Start();
                    closedAt = widget.frameGeometry();
                }
                return false;
            case QEvent::MouseButtonPress:
            case QEvent::MouseButtonDblClick:
            case QEvent::MouseButtonRelease: return IsSlip(widget, static_cast<QMouseEvent&>(*e));
            case QEvent::KeyRelease: repeats.Released(static_cast<QKeyEvent&>(*e)); return false;
            case QEvent::KeyPress:
            case QEvent::ShortcutOverride:
                if (!IsSlip(widget, static_cast<QKeyEvent&>(*e))) return false;
                e->accept();
                return true;
            case QEvent::Wheel:
                if (!TurnsOver(widget)) return false;
                e->ignore();  // it is left to what scrolls around the widget
                return true;
            default: return false;
        }
    }

    bool IsSlipAt(const QWidget& widget, QPoint at, Qt::MouseButton button) const {
        if (widget.window()->windowType() == Qt::Popup) return IsSecondClick(at, button);
        return IsUnread(*widget.window()) || (IsJustClosed() && closedAt.contains(at)) ||
               (widget.window() == newest && cameUp.Elapsed() < timeToSee);
    }

    // It may be raised again until it stands above all others.
    void CameUp(const QWidget& window) {
        if (newest == &window && cameUp.Elapsed() < 2 * timeToRead) return;
        newest = &window;
        cameUp.Start();
        while (QWidget* popup = QApplication::activePopupWidget())
            if (!popup->close()) break;
    }

private:
    // The main menu drops down from the left button, and is chosen from by letting it go, as everywhere on the desktop.
    void MenuOpened(const QWidget& menu) {
        const QWidget* before = QApplication::activePopupWidget();
        const Qt::MouseButtons held = QGuiApplication::mouseButtons();
        if (!before || before == &menu) isMainMenu = held == Qt::LeftButton && qobject_cast<const QMenu*>(&menu);
        toLetGo = isMainMenu ? Qt::NoButton : held;
        // The list of a cell opens only when the click is over.
        openers = !held && released.Elapsed() < justNow ? lastReleased : toLetGo;
        opened.Start();
        openedAt = pressedPoint;
    }

    bool IsSlip(const QWidget& widget, const QMouseEvent& e) {
        const bool isRelease = e.type() == QEvent::MouseButtonRelease;
        if (isRelease) lastReleased = e.button(), released.Start();
        const bool isSlip =
            isRelease ? bool(toLetGo & e.button()) : IsSlipAt(widget, e.globalPosition().toPoint(), e.button());
        toLetGo.setFlag(e.button(), isSlip && !isRelease);
        if (!isRelease) pressedPoint = e.globalPosition().toPoint();
        return isSlip;
    }

    // Who knows a list chooses fast from it, by the button that opened it, but nobody by the right one. And a hand that
    // has gone far on purpose, as into a submenu, did not slip.
    bool IsSecondClick(QPoint at, Qt::MouseButton button) const {
        if (toLetGo & QGuiApplication::mouseButtons()) return true;  // two fingers came down
        return openers & button && opened.Elapsed() < (button == Qt::RightButton ? timeToRead : doubleClick) &&
               (at - openedAt).manhattanLength() <= nearBy;
    }

    // After a dialog only the keys that answer one: who goes on typing a number must not lose its first digit. One that
    // is held answers what it was pressed for, and not what comes up next.
    bool IsSlip(const QWidget& widget, const QKeyEvent& e) {
        static constexpr int answers[] = {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Space, Qt::Key_Escape};
        const QWidget* popup = QApplication::activePopupWidget();
        const QWidget* at = popup ? popup : QApplication::focusWidget();
        const bool isHeld = repeats.IsRepeat(e);
        // What the widget leaves goes on to its parents, when the keyboard may be elsewhere already.
        if (!isHeld && (&widget == at || widget.window() == popup)) pressedAt = at;
        if (IsMessage(*widget.window())) return IsUnread(*widget.window()) || isHeld;
        return (IsJustClosed() || (isHeld && at != pressedAt)) &&
               std::ranges::find(answers, e.key()) != std::end(answers);
    }

    static bool IsMadeByProgram(const QEvent& e) {
        return e.isInputEvent() && static_cast<const QInputEvent&>(e).timestamp() == 0;
    }
    static bool IsMessage(const QWidget& window) { return qobject_cast<const QMessageBox*>(&window); }
    bool IsUnread(const QWidget& window) const {
        return IsMessage(window) && messages.value(&window).Elapsed() < timeToRead;
    }
    bool IsJustClosed() const { return closed.Running() && closed.Elapsed() < timeToRead; }

    static bool TurnsOver(const QWidget& widget) {
        return qobject_cast<const QComboBox*>(&widget) || qobject_cast<const QAbstractSpinBox*>(&widget) ||
               (qobject_cast<const QAbstractSlider*>(&widget) && !qobject_cast<const QScrollBar*>(&widget));
    }

    QHash<const QWidget*, TTickTimer> messages;  // since when each can be read
    TTickTimer closed;                           // since the last dialog has gone
    QRect closedAt;
    QPointer<const QWidget> newest;  // of the windows that tell when they come up
    TTickTimer cameUp;
    bool isMainMenu = false;            // the open menus are, and not those of a right click or a list
    TTickTimer opened;                  // since the newest of them stands open
    QPoint pressedPoint, openedAt;      // of the last press, and of the one that opened it
    Qt::MouseButtons openers, toLetGo;  // whose click opened it; whose next release chooses nothing
    TTickTimer released;                // since the last button was let go
    Qt::MouseButton lastReleased = Qt::NoButton;
    TKeyRepeats repeats;
    QPointer<const QWidget> pressedAt;  // had the keyboard when the last key went down
};

QPointer<TSlipGuard> guard;

}  // namespace

void GuardAgainstSlips() {
    if (guard) return;
    guard = new TSlipGuard(qApp);
    qApp->installEventFilter(guard);
}

void HasComeUp(const QWidget& window) {
    if (guard) guard->CameUp(window);
}

bool IsSlipAt(const QWidget& widget, QPoint at) {
    return guard && guard->IsSlipAt(widget, at, Qt::LeftButton);
}
