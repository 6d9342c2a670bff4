// A slider: a value between two limits, set by dragging, by a click on the track, by the buttons at its ends or by the
// arrow keys.
#pragma once

#include <QTimer>

#include "frames/kernel/float_format.h"
#include "frames/kernel/window_elem.h"

FRAME_ENUM(TSliderOrientation, soHorizontal, soVertical)

struct TSliderAttributes : TObj {
    static const TClassInfo Info;

    TFont LabelFont;
    TFloatFormat LabelFormat{u"0.00"_s};
    bool LabelVisible = true;
    TColor DraggerColor = clGrayText, ButtonColor = clSilver;
    quint8 LinesPercentSize = 10;       // the length of the hair lines, of the slider's breadth
    quint32 ChangeMouseInterval = 200;  // milliseconds between the steps of a held button
    quint8 HairLinesRate = 10;          // steps between two hair lines
    TColor HairLinesColor = clBlack;

private:
    void SetLabelFormat(const TFloatFormat& format);
    void SetLinesPercentSize(quint8 percent) { LinesPercentSize = quint8(CheckRange(percent, 0, 100)); }
};

class TProtoSlider : public TWindowElem {
public:
    static const TClassInfo Info;
    TProtoSlider() { Width = 20, Height = 150; }

    double AValue = 0, Min = 0, Max = 100, PrecisionStep = 1;
    TSliderOrientation Orientation = soVertical;
    TSliderAttributes Attributes;

    void SetValue(double v);  // rounds it to the step
    void Step(int direction);
    int Position() const { return PositionOf(AValue); }  // of the dragger along the track
    std::vector<int> HairLines() const;

    void Loaded() override;
    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override;
    void MouseDown(const TMouse& m) override;
    void MouseMove(const TMouse& m) override;
    void MouseUp(const TMouse& m) override;

    virtual bool KeyDown(int key);  // true when it has made a step
    virtual void KeyboardLeft() {}

protected:
    virtual void Change() {}         // the operator has let go of the mouse
    virtual void PressCutShort() {}  // he has not: the value is nobody's wish
    bool IsPressed() const { return isPressed; }
    QWidget* MakeWidget(QWidget* parent) override;

private:
    bool IsUpright() const { return Orientation == soVertical; }
    int Length() const { return IsUpright() ? Height : Width; }
    int Along(QPoint at) const { return IsUpright() ? at.y() : at.x(); }
    QRect Band(int from, int size) const;  // right across the slider
    QRect Button(int direction) const;
    QRect Dragger() const;
    int PositionOf(double v) const;
    double ValueAt(int position) const;
    void MoveTo(double v);  // by the operator's hand: never beyond the limits
    void Repeat(int direction);
    void PaintScale(QPainter& p, const QString& label) const;
    void PaintButton(QPainter& p, int direction) const;
    void SetMin(double v);
    void SetMax(double v);
    void SetPrecisionStep(double step);

    bool isPressed = false, isDragging = false;
    std::unique_ptr<QTimer> repeat;  // while a button is held
};

// With a stored value, and tied to nothing.
class TTestedSlider : public TProtoSlider {
public:
    static const TClassInfo Info;
};
