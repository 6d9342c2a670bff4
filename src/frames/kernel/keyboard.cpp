#include "frames/kernel/keyboard.h"

#include <QLineEdit>
#include <QMouseEvent>

#include "frames/kernel/canvas.h"
#include "widgets/key_repeats.h"

namespace {

class TOperatorGuard : public QObject {
public:
    explicit TOperatorGuard(TWindowElem& element) : QObject(element.Widget()), element(element) {}

    bool eventFilter(QObject*, QEvent* e) override {
        const bool isMute = element.IsDesigning();
        switch (e->type()) {
            case QEvent::KeyPress:
            case QEvent::KeyRelease:
            case QEvent::Shortcut:
                if (isMute) e->ignore();  // on to the designer's window
                return isMute || IsHeldKey(*e);
            case QEvent::MouseButtonPress:
            case QEvent::MouseButtonDblClick: return IsSecondClick(static_cast<QMouseEvent&>(*e));
            // Qt gives the keyboard back when the window comes forward again, which may be hours later.
            case QEvent::WindowDeactivate:
                if (element.Widget()->window()->focusWidget() == element.Widget() && !element.IsBeingTyped())
                    ReleaseKeyboard(*element.Widget());
                return false;
            default: return false;
        }
    }

private:
    // An order is given once, however long its key is held.
    bool IsHeldKey(const QEvent& e) {
        if (e.type() == QEvent::KeyRelease) repeats.Released(static_cast<const QKeyEvent&>(e));
        if (e.type() != QEvent::KeyPress) return false;
        const auto& press = static_cast<const QKeyEvent&>(e);
        const bool isTyped = press.key() == Qt::Key_Space && qobject_cast<QLineEdit*>(element.Widget());
        const bool orders =
            press.key() == Qt::Key_Return || press.key() == Qt::Key_Enter || press.key() == Qt::Key_Space;
        return ((orders && !isTyped) || element.OrdersByMoves()) && repeats.IsRepeat(press);
    }

    // By the second click of a double click the plant may have put another button there, or turned the switch over.
    bool IsSecondClick(const QMouseEvent& e) const {
        constexpr int nearBy = 10;
        constexpr quint64 halfSecond = 500;
        static struct TClick {
            const void* On;
            QPoint At;
            quint64 Time;  // 0 in events that the program made itself
        } last = {};
        const TControl* under = element.GraphicAt(e.pos());
        const TClick before =
            std::exchange(last, {under ? under : &element, e.globalPosition().toPoint(), e.timestamp()});
        return before.Time != 0 && last.Time - before.Time < halfSecond &&
               (last.At - before.At).manhattanLength() < nearBy && (last.On != before.On || element.TurnsOver());
    }

    TWindowElem& element;
    TKeyRepeats repeats;
};

// The elements on a panel stand at the panel's place.
void CollectTabStops(const TComponent& parent, std::vector<QWidget*>& stops) {
    for (TWindowElem* w : TabRow(parent)) {
        if (!w->Widget()) continue;
        if (w->TabStop) stops.push_back(w->Widget());
        CollectTabStops(*w, stops);
    }
}

}  // namespace

void GuardKeyboard(TWindowElem& element) {
    element.Widget()->installEventFilter(new TOperatorGuard(element));
    if (!element.IsDesigning()) return;
    for (QWidget* part : element.Widget()->findChildren<QWidget*>()) part->setFocusPolicy(Qt::NoFocus);
}

void ReleaseKeyboard(QWidget& widget) {
    const QWidget* focus = widget.window()->focusWidget();  // also of a window that is not active
    if (!focus || !(focus == &widget || widget.isAncestorOf(focus))) return;
    QWidget* frame = nullptr;
    for (QWidget* w = &widget; !w->isWindow();) {
        w = w->parentWidget();
        if (dynamic_cast<TCanvas*>(w)) frame = w;
    }
    if (frame) frame->setFocus();
}

void ApplyTabOrder(TWindowElem& root) {
    if (!root.Widget() || root.IsDesigning()) return;
    std::vector<QWidget*> stops{root.Widget()};
    CollectTabStops(root, stops);
    for (size_t i = 1; i < stops.size(); ++i) QWidget::setTabOrder(stops[i - 1], stops[i]);
}
