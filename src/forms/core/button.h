// The buttons of the forms: Enter does not press them, and what their work throws is told.
#pragma once

#include <QPushButton>

#include "base/ask.h"

inline QPushButton* NewFormButton(const QString& caption, std::function<void()> click) {
    auto* button = new QPushButton(caption);
    button->setAutoDefault(false);
    QObject::connect(button, &QPushButton::clicked, button, [click = std::move(click)] { Guarded(click); });
    return button;
}
