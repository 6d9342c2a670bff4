// The level of a basin or a bunker, in the colour of its filling, and crossed out while it is under repair.
#pragma once

#include <array>

#include "frames/kernel/element.h"
#include "frames/kernel/window_elem.h"

FRAME_ENUM(TBunkerShowType, bstFilling, bstEmptiness)

class TCustomDataPool2 : public TWindowElem {
public:
    static const TClassInfo Info;
    TCustomDataPool2() { Width = 300, Height = 75; }

    TColor BGColor = clBtnFace, OkColor = clBlue, FillColor = clYellow, OverFill = clRed;
    TBunkerShowType ShowType = bstFilling;
    float Max = 0, Min = 0;  // only their difference counts: the bar begins at 0
    float CurValue = 0;      // files hold it; what is shown is the plant's level

    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override;

protected:
    double level = 0;
    bool isInRepair = false, isFilling = false, isOverfilled = false;

private:
    int LevelPixels() const;
    void PaintEdge(QPainter& p) const;
};

class TDataPool2 : public TBound<TCustomDataPool2> {
public:
    static const TClassInfo Info;
    TDataPool2();

    TFieldIdentity ValueID{"CurMeasure", 1 << fdtFloat}, RepairID{"Repair", 1 << fdtBool};
    TFieldIdentity FillId{"FillValue", 1 << fdtBool}, OverFillId{"OverFillValue", 1 << fdtBool};
    TFieldIdentity DeadRestID{"DeadRest", 1 << fdtFloat};  // checked, but not drawn

    void CheckDesign(QStringList& problems) override;

protected:
    std::vector<TLink> Links() override;

private:
    std::array<TFieldIdentity*, 5> Identities() { return {&ValueID, &RepairID, &FillId, &OverFillId, &DeadRestID}; }
};
