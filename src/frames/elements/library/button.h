// A push button with a window of its own: it takes the focus and answers to the keyboard. It gets MouseDown and
// MouseUp like a painted element.
#pragma once

#include "frames/kernel/window_elem.h"

class TButton : public TWindowElem {
public:
    static const TClassInfo Info;
    TButton();

    QString Caption;
    bool Default = false, Cancel = false;

protected:
    virtual void Click() {}

    QWidget* MakeWidget(QWidget* parent) override;
    void ShowState() override;
};
