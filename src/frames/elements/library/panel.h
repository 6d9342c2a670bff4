// A raised or sunken plate that carries other elements.
#pragma once

#include "frames/kernel/window_elem.h"

FRAME_ENUM(TBevelCut, bvNone, bvLowered, bvRaised, bvSpace)

class TPanel : public TWindowElem {
public:
    static const TClassInfo Info;
    TPanel();

    QString Caption;
    TAlignment Alignment = taCenter;
    TBevelCut BevelInner = bvNone, BevelOuter = bvRaised;
    qint32 BevelWidth = 1, BorderWidth = 0;
    TBorderStyle BorderStyle = bsNone;

    void Paint(QPainter& p) override;
    QRect LayoutRect() const override;

private:
    int EdgeWidth() const;
};
