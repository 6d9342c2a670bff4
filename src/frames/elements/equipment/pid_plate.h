// A regulator: its picture tells who drives it and whether it keeps its limits. Its menu has the block's commands, and
// opens a line for the set point below it.
#pragma once

#include "frames/elements/equipment/mnemo_elem.h"
#include "frames/elements/equipment/set_point_edit.h"
#include "frames/kernel/element.h"

class TPidPlate : public TProtoMnemoElem {
public:
    QString Caption = u"ПИД"_s;
    quint8 Mode = 0;
    bool F_Auto = false;                   // forced to work by itself
    bool HighAbs = false, LowAbs = false;  // the measured value is beyond its limits
    bool HighDV = false, LowDV = false;    // or far from the set point
    bool HighDZ = false, LowDZ = false;    // the valve is not where it should be
    bool RS = false;                       // its valve is not ready

    std::vector<int> Shown() const override;
    void Paint(QPainter& p) override;

protected:
    TPidPlate() : TProtoMnemoElem(u"PIDPix", false) {}
};

class TDataPID : public TWithOpenedSetPoint<TPidPlate> {
public:
    static const TClassInfo Info;
    TDataPID();

    bool ForceShowDetail = false;
    bool HideEdit = true;  // after an entry

    TMenuRows MenuRows() override;

protected:
    std::vector<TLink> Links() override;
    bool HidesEdit() const override { return HideEdit; }

private:
    bool TakesSetPoint() const;
};
