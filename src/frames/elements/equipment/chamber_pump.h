// A pneumatic pump with one chamber: the vessel, its four valves and how much cement it has moved. Its menu starts and
// stops it.
#pragma once

#include <optional>

#include "frames/elements/equipment/pump_valve.h"
#include "frames/kernel/element.h"

class TChamberPumpPlate : public TGraphicElem {
public:
    static const TClassInfo Info;

    TColor OnColor = clYellow, OffColor = clGreen;          // of the valves
    TColor FullColor = clBtnFace, NormalColor = clBtnFace;  // of the vessel
    bool ShowQty = false;

    TPumpSignal IsFull;
    TPumpSignal CementIn, CementOut, AirIn, AirOut;  // above, below, right and left
    std::optional<double> Quantity;

    QRect Vessel() const;
    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override;

protected:
    TChamberPumpPlate();

private:
    int CapHeight() const;
    void DrawVessel(QPainter& p, const QColor& color) const;
    void DrawQuestion(QPainter& p) const;  // nobody has told whether it is full
    void DrawValves(QPainter& p) const;
    void DrawQuantity(QPainter& p) const;
};

class TDataPKN1 : public TBound<TChamberPumpPlate> {
public:
    static const TClassInfo Info;

    TFbName FbName;

    TMenuRows MenuRows() override;

protected:
    std::vector<TLink> Links() override;
};
