#include "frames/kernel/keyboard.h"

#include <QEvent>

#include "frames/kernel/canvas.h"

namespace {

class TKeyboardGuard : public QObject {
public:
    explicit TKeyboardGuard(TWindowElem& element) : QObject(element.Widget()), element(element) {}

    bool eventFilter(QObject*, QEvent* e) override {
        switch (e->type()) {
            case QEvent::KeyPress:
            case QEvent::KeyRelease:
            case QEvent::Shortcut:
                if (!element.IsDesigning()) return false;
                e->ignore();  // on to the designer's window
                return true;
            // Qt gives the keyboard back when the window comes forward again, which may be hours later.
            case QEvent::WindowDeactivate:
                if (element.Widget()->window()->focusWidget() == element.Widget() && !element.IsBeingTyped())
                    ReleaseKeyboard(*element.Widget());
                return false;
            default: return false;
        }
    }

private:
    TWindowElem& element;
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
    element.Widget()->installEventFilter(new TKeyboardGuard(element));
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
