// A bar that fills with the value and turns to the alarm colour from the alarm value on.
#pragma once

#include "frames/elements/library/shape.h"
#include "frames/kernel/element.h"

FRAME_ENUM(TOrientation, bgVertical, bgHorizontal)
FRAME_ENUM(TShowType, stFilling, stEmptiness)

class TBarGraph : public TShape {
public:
    static const TClassInfo Info;
    TBarGraph() { Width = 25, Height = 200; }

    TOrientation Orientation = bgVertical;
    TShowType ShowType = stFilling;
    double Max = 100, Min = 0, Value = 50, AlarmValue = 80;
    TColor AlarmColor = clRed, NormalColor = clBlue, BackGroundColor = clBtnFace, FrameColor = clBtnShadow;
    TFloatFormat ValueFormat{u"0.00"_s};
    bool ShowScalar = false;
    TFont ScalarFont;

    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override;

private:
    int Scale(double x, int length) const;
    void SetValueFormat(const TFloatFormat& format);
};

// Follows XT of a block on the block's own scale, or one field on the stored scale.
class TDataBarGraph : public TBound<TBarGraph> {
public:
    static const TClassInfo Info;

    TFbName FbName;
    TFieldIdentity FieldName{"FieldName", 1 << fdtFloat};
    TDetailPath DetailFramePath;
    bool ForceShowDetail = false;

    TMenuRows MenuRows() override;
    QString DetailFrame() const override { return DetailFramePath; }

protected:
    std::vector<TLink> Links() override;

private:
    void SetFbName(const TFbName& name);
    void FieldNameSet();
};
