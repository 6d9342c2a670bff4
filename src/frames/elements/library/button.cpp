#include "frames/elements/library/button.h"

#include <QPushButton>

#include "frames/kernel/order.h"

TButton::TButton() {
    Width = 75, Height = 25;
    TabStop = true;
}

QWidget* TButton::MakeWidget(QWidget* parent) {
    auto* button = new QPushButton(parent);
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
