// Control units as pictures of the folder Lib: a valve and a motor whose ground tells who commands them, with marks for
// a lock and for an alarm, and the commands of the block in their menu.
#pragma once

#include "frames/elements/equipment/motor.h"
#include "frames/elements/pictures/metafile_obj.h"
#include "frames/kernel/element.h"

struct TUnitOptions : TObj {
    bool ShowMenu = true;  // the commands, too
    bool ForceShowDetail = true;
    bool UseExtAlarm = false;  // the alarm that the project makes of several, where the block has one
    bool UseAlarmPic = false;  // a picture of its own instead of an outline
    TColor LocalColor = clInfoBk, ManualColor = clGreen, AlarmColor = clRed, BlockColor = clBlack;
};
struct TMotorOptions : TUnitOptions {
    static const TClassInfo Info;
};
struct TValveOptions : TUnitOptions {
    static const TClassInfo Info;

    bool Vertical = true;
    bool UseBlockPic = true;  // a dot instead of an outline
};

class TProtoFBComp : public TMetaFileObj {
public:
    static const TClassInfo Info;

    TFbIdentity FbIdentity;

    quint8 Mode = uvFaulty, AlarmNo = 0;
    bool ExtAlarm = false, HasExtAlarm = false;

    TMenuRows MenuRows() override;
    void CheckDesign(QStringList& problems) override;

protected:
    TProtoFBComp(const char* linkName, std::span<const TStateImage> states)
        : TMetaFileObj(states), FbIdentity(linkName, {{fkUlu, 0}}) {}

    virtual const TUnitOptions& Unit() const = 0;
    virtual std::vector<const char16_t*> CheckedFields() const = 0;

    bool IsBound() const;  // to a block of the right kind
    bool IsAlarm() const { return Unit().UseExtAlarm && HasExtAlarm ? ExtAlarm : AlarmNo != 0; }
    std::vector<TLink> LinksWith(std::vector<TLink> own);
    void PaintGround(QPainter& p) const;
    void PaintMarks(QPainter& p, bool hasDot) const;
};

class TUnitValve : public TProtoFBComp {
public:
    TValveOptions Options;
    TDetailPath DetailFramePath;
    quint8 UnitState = 0;  // SSF * 2 + GS; 4 and 5: a set point is being reached, is reached

    void UpdateState();
    void Paint(QPainter& p) override;
    QString DetailFrame() const override { return DetailFramePath; }

protected:
    TUnitValve();
    const TUnitOptions& Unit() const override { return Options; }
    std::vector<const char16_t*> CheckedFields() const override { return {u"State", u"Mode", u"Alm"}; }
};

class TData_Valve : public TBound<TUnitValve> {
public:
    static const TClassInfo Info;

protected:
    std::vector<TLink> Links() override {
        return LinksWith({TLink(FbIdentity.FbName.Field(u"State"), &UnitState).Needed()});
    }
    void ValuesTaken() override { UpdateState(); }
};

class TUnitMotor : public TProtoFBComp {
public:
    TMotorOptions Options;
    bool SSF = false, GS = false;

    void UpdateState();
    void Paint(QPainter& p) override;

protected:
    TUnitMotor();
    const TUnitOptions& Unit() const override { return Options; }
    std::vector<const char16_t*> CheckedFields() const override { return {u"SSF", u"GS", u"Alm"}; }
};

class TData_Motor : public TBound<TUnitMotor> {
public:
    static const TClassInfo Info;

protected:
    std::vector<TLink> Links() override {
        const TFbName& fb = FbIdentity.FbName;
        return LinksWith({TLink(fb.Field(u"SSF"), &SSF).Needed(), TLink(fb.Field(u"GS"), &GS).Needed()});
    }
    void ValuesTaken() override { UpdateState(); }
};
