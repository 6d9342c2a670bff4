// A text on a frame, and the base of the elements that show values as text.
#pragma once

#include "frames/kernel/control.h"

FRAME_ENUM(TTextLayout, tlTop, tlCenter, tlBottom)

class TLabel : public TGraphicElem {
public:
    static const TClassInfo Info;
    TLabel() { Width = 65, Height = 17; }

    QString Caption;
    TAlignment Alignment = taLeftJustify;
    bool AutoSize = true;
    TTextLayout Layout = tlTop;
    bool ShowAccelChar = true;  // "&" underlines the next letter
    bool Transparent = false, WordWrap = false;

    void SetCaption(const QString& text);
    void FitText();  // with AutoSize: takes the size of its text
    int TextWidth() const;
    // A text of the plant as a part of the caption: no "&" in it underlines a letter.
    QString Literal(QString text) const { return ShowAccelChar ? text.replace(u'&', u"&&"_s) : text; }

    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override { PaintText(p, NoValueText, Color); }
    void Loaded() override;
    void Resized() override;
    void FontChanged() override { FitText(); }
    QString ShownHint() const override;  // the whole text of a value that does not fit

protected:
    void PaintText(QPainter& p, const QString& text, TColor paper, int margin = 0) const;
    virtual bool ShowsValue() const { return false; }  // a number of the plant: it stands whole, or not at all

private:
    int Flags() const;
};
