// A pneumatic pump with two chambers, which fill and blow out by turns: their levels, their valves for cement and air,
// and the pipe between them.
#pragma once

#include "frames/elements/equipment/pump_valve.h"
#include "frames/elements/library/shape.h"
#include "frames/kernel/element.h"

class TTwinPump : public TShape {
public:
    quint16 TankHeight = 120, TankLength = 100;
    quint16 Distance = 250;  // from the first chamber to the same place of the second
    quint16 ValveHeight = 16, ValveLength = 30;
    TColor ValveColorOff = clGray, ValveColorOn = clGreen, AirValveColorOff = clGray, AirValveColorOn = clBlue;
    TColor FullCellColor = clYellow, EmptyCellColor = clGray;
    TColor PipeColorOff = clBlack, PipeColorOn = clBlack, AlarmColor = clRed;

    struct TChamber {
        TPumpSignal IsFull, IsEmpty;
        TPumpSignal Inlet, Outlet, Air;  // its valves are open
    };
    TChamber Chambers[2];
    TPumpSignal IsOk, HasPressure;

    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override { Paint(p); }  // it has a look for what it does not know

protected:
    TTwinPump();

private:
    TPumpSignal Shown(TPumpSignal signal) const;
    void DrawChamber(QPainter& p, const TChamber& chamber, int left) const;
    void DrawValves(QPainter& p) const;
};

class TDataPKN : public TBound<TTwinPump> {
public:
    static const TClassInfo Info;

    TFbName FbName;
    TDetailPath DetailFramePath;  // without effect, both; they stay in the frames that have them
    bool ForceShowDetail = false;

protected:
    std::vector<TLink> Links() override;
};
