// A toggle switch: its handle lies at the top while it is on, and a lamp beside the mark says the same.
#pragma once

#include "frames/kernel/window_elem.h"

FRAME_ENUM(TTextPosition, tpNone, tpLeft, tpRight, tpAbove, tpBelow)

class TSwitch : public TWindowElem {
public:
    static const TClassInfo Info;
    TSwitch() { Width = 50, Height = 60, TabStop = true; }

    QString Caption;
    TTextPosition TextPosition = tpNone;
    TBorderStyle BorderStyle = bsNone;
    bool StateOn = false;

    void Paint(QPainter& p) override;
    bool TurnsOver() const override { return true; }
};
