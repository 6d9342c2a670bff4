// A button that is painted like a label: many of them cost no windows, and none takes the focus from an entry.
#pragma once

#include "frames/kernel/control.h"
#include "frames/kernel/stored_image.h"

FRAME_ENUM(TButtonLayout, blGlyphLeft, blGlyphRight, blGlyphTop, blGlyphBottom)

class TSpeedButton : public TGraphicElem {
public:
    static const TClassInfo Info;
    TSpeedButton() { Width = 23, Height = 22; }

    QString Caption;
    TBitmap Glyph;  // NumGlyphs pictures side by side: released, disabled, pressed, held down
    qint32 NumGlyphs = 1;
    TButtonLayout Layout = blGlyphLeft;
    qint32 Margin = -1, Spacing = 4;  // −1: in the middle
    bool Flat = false;                // an edge only under the mouse
    qint32 GroupIndex = 0;            // buttons of one number release each other; 0 never stays down
    bool Down = false, AllowAllUp = false;

    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override { Paint(p); }  // a button shows no value
    void MouseDown(const TMouse& m) override;
    void MouseMove(const TMouse& m) override;
    void MouseUp(const TMouse& m) override;
    void MouseOver(bool on) override;

protected:
    virtual void Click() {}

private:
    void Press(bool on);
    void DownSet();

    bool pressed = false, under = false;  // the mouse
};
