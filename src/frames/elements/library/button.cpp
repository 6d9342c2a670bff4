#include "frames/elements/library/button.h"

#include <QMouseEvent>
#include <QPushButton>

#include "frames/kernel/order.h"

namespace {

class TPressedButton : public QPushButton {
public:
    TPressedButton(TButton& owner, QWidget* parent) : QPushButton(parent), owner(owner) {}
    ~TPressedButton() override { EndPress({}); }

private:
    bool event(QEvent* e) override {
        switch (e->type()) {
            // A press can end without a release: the button is hidden or locked, a box or a menu takes the mouse.
            case QEvent::Hide:
            case QEvent::UngrabMouse:
            case QEvent::WindowDeactivate:
            case QEvent::FocusOut:
            case QEvent::EnabledChange:
                if (pressed != Qt::NoButton) setDown(false);
                EndPress({});
                break;
            default: break;
        }
        return QPushButton::event(e);
    }
    void mousePressEvent(QMouseEvent* e) override {
        QPushButton::mousePressEvent(e);
        e->accept();  // or the release of another button than the left one would go to the parent
        if (pressed != Qt::NoButton) return;
        pressed = e->button();
        Operate([&] { owner.MouseDown({e->pos(), e->button(), e->buttons(), e->modifiers()}); });
    }
    void mouseReleaseEvent(QMouseEvent* e) override {
        if (e->button() == pressed) EndPress({e->pos(), e->button(), e->buttons(), e->modifiers()});
        QPushButton::mouseReleaseEvent(e);
    }
    void EndPress(TMouse m) {
        m.Button = std::exchange(pressed, Qt::NoButton);
        if (m.Button != Qt::NoButton) Operate([&] { owner.MouseUp(m); });
    }

    TButton& owner;
    Qt::MouseButton pressed = Qt::NoButton;
};

}  // namespace

TButton::TButton() {
    Width = 75, Height = 25;
    TabStop = true;
}

QWidget* TButton::MakeWidget(QWidget* parent) {
    auto* button = new TPressedButton(*this, parent);
    QObject::connect(button, &QPushButton::clicked, button, [this] { Operate([this] { Click(); }); });
    return button;
}

void TButton::ShowState() {
    TWindowElem::ShowState();
    auto* button = static_cast<QPushButton*>(Widget());
    button->setText(Caption);
    button->setShortcut({});  // an "&" in the caption would give Alt and a letter the power of a click
    button->setDefault(Default);
}

const TClassInfo TButton::Info = Published<TButton>("TButton", TWindowElem::Info,
                                                    {
                                                        P<&TButton::Cancel>("Cancel"),
                                                        P<&TButton::Caption>("Caption"),
                                                        P<&TButton::Default>("Default"),
                                                    });
