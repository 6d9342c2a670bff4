#include "frames/elements/library/button.h"

#include <QPushButton>

#include "base/ask.h"

TButton::TButton() {
    Width = 75, Height = 25;
    TabStop = true;
}

QWidget* TButton::MakeWidget(QWidget* parent) {
    auto* button = new QPushButton(parent);
    QObject::connect(button, &QPushButton::clicked, button, [this] { Guarded([this] { Click(); }); });
    return button;
}

void TButton::ShowState() {
    TWindowElem::ShowState();
    auto* button = static_cast<QPushButton*>(Widget());
    button->setText(Caption);
    button->setDefault(Default);
}

using T = TButton;

const TClassInfo T::Info = Published<T>("TButton", TWindowElem::Info,
                                        {
                                            P<&T::Cancel>("Cancel"),
                                            P<&T::Caption>("Caption"),
                                            P<&T::Default>("Default"),
                                        });
