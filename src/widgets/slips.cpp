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
#include <QPushButton>
#include <QScrollBar>
#include <QTimer>

#include "base/ticks.h"
#include "widgets/key_repeats.h"

namespace {

constexpr quint32 timeToRead = 50, timeToSee = 30, doubleClick = 40;  // ticks
constexpr QPoint nearBy(10, 10);

// Something has come or gone just now, so a click there may be meant for what was there before.
struct TNews {
    quint32 Ticks = 0;
    Qt::MouseButtons Buttons = Qt::AllButtons;
    QRect At = {};  // null: everywhere
    TTickTimer Since = {};

    bool IsFresh() const { return Since.Elapsed() < Ticks; }
    bool IsMetBy(QPoint at, Qt::MouseButton button) const {
        return IsFresh() && Buttons & button && (At.isNull() || At.contains(at));
    }
};

class TSlipGuard final : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* object, QEvent* e) override {
        if (!object->isWidgetType() || IsMadeByProgram(*e)) return false;
        auto& widget = static_cast<QWidget&>(*object);
        switch (e->type()) {
            case QEvent::Show:
                if (widget.windowType() == Qt::Popup) MenuOpened(widget);
                if (IsMessage(widget) && !e->spontaneous()) news[&widget] = {timeToRead};  // until it is painted
                return false;
            case QEvent::Paint: return IsMessage(*widget.window()) && IsPaintedUnread(widget, *e);
            case QEvent::Hide:
                if (widget.isWindow() && !e->spontaneous()) Closed(widget);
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
        if (toLetGo & ~Qt::MouseButtons(button) & QGuiApplication::mouseButtons()) return true;  // two fingers
        const QWidget* window = widget.window();
        return news.value(window).IsMetBy(at, button) ||
               (window->windowType() != Qt::Popup && news.value(nullptr).IsMetBy(at, button));
    }

    // It may be raised again until it stands above all others.
    void CameUp(const QWidget& window) {
        if (newest == &window && news.value(&window).Since.Elapsed() < 2 * timeToRead) return;
        newest = &window;
        Tell(&window, {timeToSee});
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
        if (isMainMenu) return;
        // Who knows a list chooses fast from it, but not where he has just clicked.
        const QRect clicked(pressedPoint - nearBy, pressedPoint + nearBy);
        Tell(&menu, {pressed == Qt::RightButton ? timeToRead : doubleClick, pressed, clicked});
    }

    void Closed(const QWidget& window) {
        news.remove(&window);
        if (newest == &window) newest = nullptr;
        if (IsMessage(window) || window.isModal()) Tell(nullptr, {timeToRead, Qt::AllButtons, window.frameGeometry()});
    }

    // Until a message can have been read, its buttons look locked.
    bool IsPaintedUnread(QWidget& widget, QEvent& paint) {
        QWidget* message = widget.window();
        TNews& unread = news[message];
        if (!unread.IsFresh()) return false;
        if (!unread.Since.Running()) {
            unread.Since.Start();
            QTimer::singleShot(timeToRead * 10 + 20, message, qOverload<>(&QWidget::update));
        }
        if (!qobject_cast<QPushButton*>(&widget)) return false;
        widget.setAttribute(Qt::WA_Disabled);  // setEnabled would take the keyboard from it
        static_cast<QObject&>(widget).event(&paint);
        widget.setAttribute(Qt::WA_Disabled, false);
        return true;
    }

    bool IsSlip(const QWidget& widget, const QMouseEvent& e) {
        const QPoint at = e.globalPosition().toPoint();
        const bool isRelease = e.type() == QEvent::MouseButtonRelease;
        const bool isSlip = isRelease ? bool(toLetGo & e.button()) : IsSlipAt(widget, at, e.button());
        toLetGo.setFlag(e.button(), isSlip && !isRelease);
        if (!isRelease) pressed = e.button(), pressedPoint = at;
        return isSlip;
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
        const QWidget* window = widget.window();
        const bool asks = IsMessage(*window), isFresh = news.value(asks ? window : nullptr).IsFresh();
        if (asks) return isFresh || isHeld;
        return (isFresh || (isHeld && at != pressedAt)) && std::ranges::find(answers, e.key()) != std::end(answers);
    }

    void Tell(const QWidget* window, const TNews& what) { (news[window] = what).Since.Start(); }

    static bool IsMadeByProgram(const QEvent& e) {
        return e.isInputEvent() && static_cast<const QInputEvent&>(e).timestamp() == 0;
    }
    static bool IsMessage(const QWidget& window) { return qobject_cast<const QMessageBox*>(&window); }
    static bool TurnsOver(const QWidget& widget) {
        return qobject_cast<const QComboBox*>(&widget) || qobject_cast<const QAbstractSpinBox*>(&widget) ||
               (qobject_cast<const QAbstractSlider*>(&widget) && !qobject_cast<const QScrollBar*>(&widget));
    }

    QHash<const QWidget*, TNews> news;  // by its window; without one, what lay below the last dialog
    const QWidget* newest = nullptr;    // of the windows that tell when they come up
    bool isMainMenu = false;            // the open menus are, and not those of a right click or a list
    Qt::MouseButton pressed = Qt::NoButton;
    QPoint pressedPoint;
    Qt::MouseButtons toLetGo;  // whose next release chooses nothing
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
