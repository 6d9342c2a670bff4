#include "forms/programs/reference_box.h"

#include <QBoxLayout>
#include <QKeyEvent>
#include <QToolButton>

#include "base/ask.h"
#include "base/text.h"

TReferenceBox::TReferenceBox(std::function<void()> onChoose, std::function<void()> onClear)
    : choose(std::move(onChoose)), clear(std::move(onClear)) {
    auto* button = new QToolButton;
    button->setText(u"…"_s);
    button->setFocusPolicy(Qt::NoFocus);
    connect(button, &QToolButton::clicked, this, [this] { Guarded(choose); });
    line->setReadOnly(true);
    line->installEventFilter(this);
    setFocusProxy(line);
    auto* both = new QHBoxLayout(this);
    both->setContentsMargins({});
    both->setSpacing(2);
    both->addWidget(line, 1);
    both->addWidget(button);
}

void TReferenceBox::SetText(const QString& text) {
    if (text != line->text()) line->setText(text);
}

bool TReferenceBox::eventFilter(QObject*, QEvent* e) {
    switch (e->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(e)->key() : 0) {
        case Qt::Key_Return:
        case Qt::Key_Enter: Guarded(choose); return true;
        case Qt::Key_Delete:
        case Qt::Key_Backspace:
        case Qt::Key_Escape: Guarded(clear); return true;
        default: return false;
    }
}
