// Motors: one that only runs or stands, and one with the whole control of its block.
#pragma once

#include "frames/elements/equipment/mnemo_elem.h"
#include "frames/kernel/element.h"

class TStatMotor : public TProtoMnemoElem {
public:
    bool Running = false;
    bool Inverse = false;

    std::vector<int> Shown() const override { return {Running == Inverse}; }

protected:
    TStatMotor() : TProtoMnemoElem(u"StatMotorPix") {}
};

class TDataStatMotor : public TBound<TStatMotor> {
public:
    static const TClassInfo Info;

    TFbName FbName;

protected:
    std::vector<TLink> Links() override { return {{FbName.Field(u"XT"), &Running}}; }
};

// How a control unit is commanded, as its field Mode says. In the start mode it looks for its state, after a restart of
// the server for instance: what it says of that state is a guess, so it is painted blank.
enum TUnitView : quint8 { uvFaulty, uvLocal, uvStart, uvAlarm, uvOverride, uvBlocked, uvManual, uvAuto };

class TDrawMotor : public TProtoMnemoElem {
public:
    static const TClassInfo Info;
    TDrawMotor() : TProtoMnemoElem(u"MotorPix") {}

    quint8 Mode = uvAuto;
    bool SSF = false;  // the state that it was last steady in: it runs
    bool GS = false;   // on its way to the other one

    std::vector<int> Shown() const override;
    void Paint(QPainter& p) override { Mode == uvStart ? PaintBlank(p) : TProtoMnemoElem::Paint(p); }
};

class TDataMotor : public TBound<TDrawMotor> {
public:
    static const TClassInfo Info;

    TFbName FbName;
    TDetailPath DetailFramePath;
    bool ForceShowDetail = false;

    TMenuRows MenuRows() override;
    QString DetailFrame() const override { return DetailFramePath; }

protected:
    std::vector<TLink> Links() override;
};
