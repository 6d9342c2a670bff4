#include "frames/kernel/canvas.h"

#include <QApplication>
#include <QHelpEvent>
#include <QMouseEvent>
#include <QPaintEvent>
#include <QPointer>
#include <QToolTip>

#include "frames/kernel/order.h"

TCanvas::TCanvas(TWindowElem& owner, QWidget* parent) : QWidget(parent), owner(owner), pressed(owner), over(owner) {
    setMouseTracking(true);
    setAttribute(Qt::WA_OpaquePaintEvent, owner.IsOpaque());
}

TCanvas::~TCanvas() {
    Release({});
}

TControl& TCanvas::At(QPoint at) const {
    TControl* g = owner.GraphicAt(at);
    return g ? *g : owner;
}

TMouse TCanvas::Mouse(const TControl& target, const QMouseEvent& e) const {
    const QPoint origin = &target == &owner ? QPoint() : target.Bounds().topLeft();
    return {e.pos() - origin, e.button(), e.buttons(), e.modifiers()};
}

void TCanvas::Release(const TMouse& m) {
    TControl* was = pressed.Get();
    if (!was) return;
    pressed = nullptr;
    TMouse up = m;
    up.Button = button;
    Operate([&] { was->MouseUp(up); }, pressedUnder);
}

void TCanvas::Over(TControl* c) {
    TControl* was = over.Get();
    if (c == was) return;
    over = c;
    Guarded([&] {
        if (was) was->MouseOver(false);
        if (c) c->MouseOver(true);
    });
}

bool TCanvas::event(QEvent* e) {
    switch (e->type()) {
        case QEvent::ToolTip: {
            const auto* help = static_cast<QHelpEvent*>(e);
            const TControl& c = At(help->pos());
            const QString hint = c.ShowHint ? c.ShownHint() : QString();
            if (hint.isEmpty()) break;
            QToolTip::showText(help->globalPos(), hint, this);
            return true;
        }
        // A press can end without a release: the element is hidden or locked, another window takes the mouse.
        case QEvent::Hide:
        case QEvent::UngrabMouse:
        case QEvent::WindowDeactivate:
        case QEvent::EnabledChange: Release({}); break;
        case QEvent::Leave: Over(nullptr); break;
        default: break;
    }
    return QWidget::event(e);
}

void TCanvas::paintEvent(QPaintEvent* e) {
    QPainter p(this);
    owner.PaintAll(p, e->rect());
}

void TCanvas::mousePressEvent(QMouseEvent* e) {
    TControl& c = At(e->pos());
    if (!c.Enabled) return;
    Release({});
    pressed = &c;
    button = e->button();
    pressedUnder = PresentConnection();
    const QPointer<QWidget> alive(this);
    Operate([&] { c.MouseDown(Mouse(c, *e)); });
    if (alive && QApplication::activePopupWidget()) Release({});  // what has dropped down gets the release of the mouse
}

void TCanvas::mouseMoveEvent(QMouseEvent* e) {
    if (pressed && !(e->buttons() & button)) Release({});  // a menu got the release
    TControl& c = pressed ? *pressed.Get() : At(e->pos());
    setCursor((c.Cursor.Number ? c : owner).Cursor.Q());
    Over(&c);
    Operate([&] { c.MouseMove(Mouse(c, *e)); }, pressed ? pressedUnder : PresentConnection());
}

void TCanvas::mouseReleaseEvent(QMouseEvent* e) {
    if (pressed && e->button() == button) Release(Mouse(*pressed.Get(), *e));
}

void TCanvas::mouseDoubleClickEvent(QMouseEvent* e) {
    mousePressEvent(e);
    if (pressed) Operate([&] { pressed->DoubleClick(Mouse(*pressed.Get(), *e)); }, pressedUnder);
}
