// Valves: one that opens and closes, with the whole control of its block, and one that a regulator drives.
#pragma once

#include "frames/elements/equipment/motor.h"

class TQvDrawValve : public TProtoMnemoElem {
public:
    static const TClassInfo Info;
    TQvDrawValve() : TProtoMnemoElem(u"VLVPics") {}

    bool Vertical = false;  // how the pipe runs
    quint8 Mode = uvAuto;
    bool SSF = false;  // open when it last stood still
    bool GS = false;   // moving

    std::vector<int> Shown() const override;
    void Paint(QPainter& p) override { Mode == uvStart ? PaintBlank(p) : TProtoMnemoElem::Paint(p); }
};

class TDataValve : public TBound<TQvDrawValve> {
public:
    static const TClassInfo Info;

    TFbName FbName;
    QString FbName2;  // without effect; stays in the frames that have it
    TDetailPath DetailFramePath;
    bool ForceShowDetail = false;
    bool ShowMenu = true;  // without effect, too

    TMenuRows MenuRows() override;
    QString DetailFrame() const override { return DetailFramePath; }

protected:
    std::vector<TLink> Links() override;
};

class TPidValve : public TProtoMnemoElem {
public:
    quint8 Mode = 0;
    bool FHiLimOp = false, LLimOp = false;  // at an end that the operator set
    bool HighDZ = false, LowDZ = false;     // not where it should be
    bool F_Man = false;                     // forced to be driven by hand
    bool LS = false;                        // driven on the spot

    std::vector<int> Shown() const override;
    void Paint(QPainter& p) override { PaintPictures(p); }

protected:
    TPidValve() : TProtoMnemoElem(u"PIDVLVPix", false) {}
};

class TDataPIDVLV : public TBound<TPidValve> {
public:
    static const TClassInfo Info;

    TFbName FbName;

protected:
    std::vector<TLink> Links() override;
};
