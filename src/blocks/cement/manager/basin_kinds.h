// The basins that hold slurry: three kinds that stand in the works, and one that is only data.
#pragma once

#include "blocks/cement/manager/basin.h"
#include "blocks/cement/vessel_shape.h"

class TUlu;

// A basin of the works: it has a level meter, and perhaps valves.
class TMeteredSilo : public TSilo {
public:
    TIn<float> HI;
    TUlu *VLVIn = nullptr, *VLVOut = nullptr;

    void Serve() override;

protected:
    static TRefRow MeterRef();
    static TRefRow InletRef();
    static TRefRow OutletRef();
};

// A flat round basin with a tower in its middle.
class TTowerSilo : public TMeteredSilo {
public:
    float DTower = 0;

    double VolumeAt(double emptiness) const override;
    double LevelByVolume(double volume) const override;

protected:
    static TFieldRow TowerField();

private:
    double Area() const;
};

// Receives the doses: its slurry is what a calculation corrects.
class THorSilo final : public TFBType<THorSilo, TTowerSilo> {
public:
    TBool UsedInCalc;

    static TTypeDesc Describe();
    void Constructed() override { LayOutOrder = 2; }
    void Serve() override;
    void UpdateMenu() override;

protected:
    QString TableCommands() const override { return u"Не использовать;Использовать ;"_s; }
    void TableCommand(int item) override;
};

// Only tells its level and its volume.
class TAgitatorSilo final : public TFBType<TAgitatorSilo, TTowerSilo> {
public:
    TBool RESERV1;

    static TTypeDesc Describe();
    void Constructed() override { LayOutOrder = 3; }
    void UpdateStatus() override {}

protected:
    QString TableCommands() const override { return u"Уровнемер;"_s; }
};

// A cylinder on a cone, which gives the doses.
class TVertSilo final : public TFBType<TVertSilo, TMeteredSilo> {
public:
    TBool RESERV1;
    float HCon = 0, DCon = 0;
    TBool IsDefArg, IsDefArgFur;  // always chosen for a flow, for batching
    float SinkSpeed = 0;          // m³/h, for the simulator

    bool FlowSelected = false, FurSelected = false;  // the same, by the operator and for one variant

    static TTypeDesc Describe();
    void Constructed() override { LayOutOrder = 1, VMinSink = 12; }
    double VolumeAt(double emptiness) const override { return Shape().VolumeAt(emptiness); }
    double LevelByVolume(double volume) const override { return Shape().LevelByVolume(volume); }
    void UpdateMenu() override;
    void UpdateStatus() override;

    bool InFlow() const { return FlowSelected || IsDefArg; }
    bool InBatching() const { return FurSelected || IsDefArgFur; }

protected:
    QString TableCommands() const override { return u"Не использовать;Полный слив;Дозирование;Поток;Шихтовка;"_s; }
    void TableCommand(int item) override;
    bool IsShared(int n) const override;

private:
    TVesselShape Shape() const;
};

// A dose whose volume and analysis somebody has entered, to be averaged into a horizontal basin.
class TVirtualSilo final : public TFBType<TVirtualSilo, TSilo> {
public:
    TBool RESERV1;

    static TTypeDesc Describe();
    void Constructed() override { LayOutOrder = 4; }
    void Start() override {}
    void Serve() override;
    void SetVolume(float volume) override { StoreIfFinite(Vnet, volume); }
    void SetLevel(float emptiness) override { StoreIfFinite(LCur, emptiness); }
    void UpdateMenu() override;

    void Empty();

protected:
    QString TableCommands() const override { return u"Не использовать;Использовать;"_s; }
    void TableCommand(int item) override;
};
