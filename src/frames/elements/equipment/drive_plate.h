// The plate of a dosing drive: its output and unit, its total, who commands it, and two squares for its alarms.
#pragma once

#include <optional>

#include "frames/elements/equipment/signs.h"
#include "frames/elements/library/shape.h"
#include "frames/kernel/element.h"

class TDrivePlate : public TShape {
public:
    TFloatFormat FBValueFormat;
    std::optional<double> Output, Total;
    std::optional<quint8> Unit;
    std::optional<bool> IsManual;
    bool AL_IOFAIL = false, AL_SLEEP = false, AL_IL = false, AL_STOP = false, AL_ESC = false;

    void SetFBValueFormat(const TFloatFormat& format);

    void Loaded() override { Resized(); }
    void Resized() override;
    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override { Paint(p); }  // it has dashes for what it does not know
    void MouseMove(const TMouse& m) override { pointer = m.At; }
    QString ShownHint() const override;

protected:
    TDrivePlate();

private:
    enum TColumn { dcValue, dcWord, dcAlarm };
    enum TLine { dlOutput, dlTotal };
    QRect Cell(TColumn column, TLine line) const;
    QString ValueText(const std::optional<double>& value) const;
    void DrawOutput(QPainter& p) const;
    void DrawAlarm(QPainter& p, TLine line, TColor color, TSign sign) const;
    void DrawGrid(QPainter& p) const;

    QPoint pointer;
};

class TDataAEDriver : public TBound<TDrivePlate> {
public:
    static const TClassInfo Info;

    TFbName FbName;
    TDetailPath DetailFrameName;
    bool ForceShowDetail = false;

    TMenuRows MenuRows() override;
    QString DetailFrame() const override { return DetailFrameName; }

protected:
    std::vector<TLink> Links() override;
};
