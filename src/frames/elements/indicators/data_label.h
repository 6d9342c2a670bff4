// The value of an analog point as a number, with its unit if wanted, on a background that tells the alarm state.
#pragma once

#include "frames/elements/library/label.h"
#include "frames/kernel/element.h"

class TQvDrawLabel : public TLabel {
public:
    static const TClassInfo Info;
    TQvDrawLabel() { AutoSize = false; }

    TColor NormalColor = clBtnFace, AlarmColor = clRed, WarningColor = clYellow;
    double LowWarningValue = 10, HighWarningValue = 90, LowAlarmValue = 0, HighAlarmValue = 100;
    double CurrentValue = 50;
    TFloatFormat ValueFormat;

    void SetCurrentValue(double v);
    void SetEUText(const QString& text);  // stands right behind the number

    void Loaded() override;
    void Paint(QPainter& p) override { PaintText(p, Caption, StateColor()); }
    void PaintBlank(QPainter& p) override { PaintText(p, NoValueText, NormalColor); }

protected:
    void ShowValue();
    bool ShowsValue() const override { return true; }
    virtual TColor StateColor() const;  // a limit itself is still inside

private:
    void SetValueFormat(const TFloatFormat& format);

    QString unit;
};

// Follows a point and the alarms that the plant has found on it, or one number of any block.
class TDataLabel : public TBound<TQvDrawLabel> {
public:
    static const TClassInfo Info;

    TFbName FbName;            // with BindToField the name of the field
    bool BindToField = false;  // such a label knows no alarms
    TDetailPath DetailFramePath;
    bool ShowEU = false, DrawFrame = false, HideIfNoAlarm = false, ForceShowDetail = false;
    TColor FrameColor = clBlack;  // frames hold it; the rectangle has always been black

    void ForgetValues() override;
    void Paint(QPainter& p) override { PaintFramed(p, Caption, StateColor()); }
    void PaintBlank(QPainter& p) override { PaintFramed(p, NoValueText, StateColor()); }
    bool ClipsItself() const override { return Width > 1 && Height > 1; }  // a thinner frame would stick out
    TMenuRows MenuRows() override;
    QString DetailFrame() const override { return DetailFramePath; }
    void CheckDesign(QStringList& problems) override;

protected:
    std::vector<TLink> Links() override;
    void ValuesTaken() override;
    bool StopsAtMissing() const override { return true; }
    TColor StateColor() const override;

private:
    void PaintFramed(QPainter& p, const QString& text, TColor paper);
    void BindToFieldSet() { FbName.IsField = BindToField; }
    void DrawFrameSet() { Layout = DrawFrame ? tlCenter : tlTop; }

    bool highHigh = false, lowLow = false, high = false, low = false;
};
