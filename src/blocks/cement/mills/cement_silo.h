// A cement silo. Its level is computed from what the mills grind into it and what leaves it, and corrected by hand;
// the quality of its contents comes from the complex in which it stands.
#pragma once

#include <map>

#include "blocks/cement/mills/mill_keys.h"
#include "blocks/cement/vessel_shape.h"
#include "blocks/operator/inputs.h"
#include "blocks/operator/menus.h"

class TCemComplexDemo;
class TFBPAPT;

class TCemSiloDemo final : public TFBType<TCemSiloDemo, TFB> {
public:
    struct TIndicator {
        float Mean = 0;
        TFBInpFP* Input = nullptr;
        std::optional<float> Entered;  // a final analysis that waits for the button
    };

    // Levels are emptiness, in metres; masses are tonnes.
    float Hmin = 0, HSilo = 0, Ltube = 0, DCell = 0, DCon = 0, HCon = 0, VCon = 0;
    float LCalc = 0, LCur = 0, Hman = 0, CfLvl = 0;
    qint32 SiloCommand = 0;
    float Dens = 0;  // t/m³
    quint16 Party = 0;
    float Wnet = 0, WNetThrHld = 20;
    TBool MarkInpLock, FaBtnLock;
    TByAnalysisKind<TIndicator> Indicators;
    float R2 = 0, Slag = 0;
    quint16 SiloIdentifier = 0;
    TBool Passing, Load, UnLoad;
    float OutSpeed = 0;  // t/h
    TBool RESERV1, AirOn, Repair;
    QString SiloName, MarkName;
    TBool LHH, LDH;
    TIn<TBool> AirOnRef, LoadRef, UnloadRef;
    TFBPAPT* HI = nullptr;
    TFBMenuDin* MarksMenu = nullptr;
    TFBInpFP* LevInp = nullptr;
    TFBBtn* FixBTN = nullptr;

    static TTypeDesc Describe();
    void Start() override;
    void Serve() override;
    void ExecCommand(int n) override;
    std::span<const TTableColumn> GetTableRef() const override;
    std::optional<TMsgInfo> MessageInfo(int n) const override;

    double VolumeAt(double emptiness) const { return shape.VolumeAt(emptiness); }
    float LevelByVolume(double volume) const;

private:
    enum TMessage { mustBeEmptied = 1 };

    TCemComplexDemo* Complex() const;
    void DeriveShape();
    void SetUp();
    bool MeterDisagrees() const;
    bool TakeMeasuredLevel();
    void TakeFinalAnalyses();
    void TakeGrade();
    void SelectGrade(quint16 line);
    float GradeDensity() const;
    double Volume();
    void SetVolume(double now);
    std::optional<double> ArrivedMass();
    void MoveLevel(double arrived, double left);

    TVesselShape shape;
    quint16 gradeLine = 0;  // of the menu; 0: no grade
    double volume = 0;      // at this level
    float levelOfVolume = std::numeric_limits<float>::quiet_NaN();
    int cyclesSinceLoad = 0;
    std::map<quint16, quint32> seenPortions;  // of each mill
};
