// The basin manager: a table whose rows are the basins that it refers to. It takes what the operator types and what the
// laboratory reports into the basins, and on a button calculates a blend, which it lays into a free working basin as a
// variant. It moves no valve, and it calculates inside the cycle.
#pragma once

#include <array>

#include "blocks/aggregates/table_aggregate.h"
#include "blocks/cement/laboratory/spectrometer.h"
#include "blocks/cement/manager/basin.h"
#include "blocks/cement/manager/blend_calc.h"

class TFBBtn;
class TFBInpStr;
class TFBMenuDin;
class TFBStrMenu;
class TWrkSilo;

constexpr TFBKey kySiloComplex{fkAggregate, 11};

enum TCplxType : quint8 {
    cxBatching,  // in which shares the chosen basins give the card's slurry
    cxFlow,      // the same for an addition to a receiver that is still filling
    cxPortion,   // the least doses that correct a receiver
};

class TSiloComplex final : public TFBType<TSiloComplex, TTableAgr> {
public:
    static constexpr size_t MaxBasins = 30;

    TBool Reserv;
    TBool SampleNameLock = true, OnWrongName, OnHandAN;
    float LastOxide = 0;
    qint32 CalcId = 0;   // under which the next variant is archived; the same in all managers of a project
    TBool CalcFinished;  // for one cycle, with the code
    quint8 CalcResult = 0;
    TBool UseFileLogging;
    qint32 CurSiloIdent = -1;
    QString SiloName;
    float FlowClcVol = 500, FlowVolTRHLD = 1000;  // m³ of a flow; the room that it leaves for a later portion
    TCplxType CplxType = cxBatching;
    // Screens name these; the manager gives them no meaning.
    TBool LibIsNotInited, InpParamsLock;
    quint8 MenuCalcType = 1;
    float MinSinkVolume = 0;
    quint8 NoCorBas = 0, NoVBas = 0, NoAvailVolume = 0, NoAvailWrkBas = 0;

    TFBBtn *CalcBtn = nullptr, *SimLabXBtn = nullptr, *BtnAccept = nullptr, *AvgBtn = nullptr;
    TTableAgr *DosesAgr = nullptr, *CardsAgr = nullptr;
    TFBLabX* LabX = nullptr;
    TFBInpStr* NameSample = nullptr;
    TFBInpFP *WetIn = nullptr, *DensIn = nullptr, *FrIn = nullptr, *FabIn = nullptr;
    TFBInpFP *CurLev = nullptr, *CurVol = nullptr;
    std::array<TFBInpFP*, AllOxides.size()> OxideIn = {};  // by TOxide
    TFBStrMenu* CalcTypeMenu = nullptr;
    TFBMenuDin* CardsMenu = nullptr;
    std::array<TSilo*, MaxBasins> Places = {};

    TLabXResList LabResults;

    static TTypeDesc Describe();
    const TRefInfo* RefInfo(int n) const override { return TFB::RefInfo(n); }  // it has no flag of execution
    void InitRefs() override;
    void Start() override;
    void Serve() override;
    QString CheckConfig() override;

    const std::vector<TSilo*>& Basins() const { return basins; }  // the rows
    template <class T>
    std::vector<T*> BasinsOf() const {
        std::vector<T*> found;
        for (TSilo* basin : basins)
            if (auto* typed = dynamic_cast<T*>(basin)) found.push_back(typed);
        return found;
    }
    std::vector<TSilo*> AllBasins() const;       // of the project
    TFB* DoseRowOf(const TSilo& working) const;  // the row of the table of doses that bears its name
    void ClearSelections();
    static TDateTime PlantTime();

private:
    void FieldWritten(int n) override;
    void AcceptTable(TTableAgr*& table, int ref, TFBKey rowType);
    void SetUp();
    void FollowActiveRow();
    void TakeTypedValues();
    void TakeMeasurement(TFBInpFP& input, float known, double most, void (TSilo::*store)(float));
    void AcceptProperties();

    // ── basin_manager_laboratory.cpp
    void SimulateLaboratory();
    void TakeLabResult();
    void TakeTypedSample();
    void TakeOxides(TSilo& basin);
    void ShowSampleName(const QString& text);

    // ── basin_manager_blends.cpp
    void Average();
    void CalculateVariant();
    void BeginArguments(TCalcType type);
    TBlendRecord& AddGiver(TSilo& basin);
    void AddReceiver(TSilo* basin);
    TSilo* Receiver() const;
    void PreparePortion();
    void PrepareFlow();
    void PrepareBatching();
    bool Calculate();
    void StoreVariant(TWrkSilo& working);
    void FillDoseRow(TFB& row) const;

    std::vector<TSilo*> basins;
    TSilo* curSilo = nullptr;
    quint16 lastRow = 0;
    bool started = false;
    TCalcParam param;
};

void ClearDoseRow(TFB& row);
