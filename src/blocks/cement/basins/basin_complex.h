// The slurry department: a table whose rows are its basins. It chooses which vertical basin the mills fill, has blends
// calculated, and runs a dosing, in which vertical basins drain one after another into a horizontal one whose chemistry
// then follows from the mixing law. Basins and operators talk to it by events: bits of VIMs and of InpQuit.
//
// Rows 1 to 5 vertical, 6 to 9 horizontal, 10 the agitator and 11 the calculated basin is the layout that its dose
// inputs and the mixing library are made for.
//
// basin_complex.cpp is the cycle; the files beside it hold the rows, the events, the dosing and the calculations.
#pragma once

#include <deque>
#include <functional>
#include <ranges>

#include "blocks/aggregates/table_aggregate.h"
#include "blocks/cement/basins/basin.h"
#include "blocks/cement/basins/calc_thread.h"

constexpr TFBKey kyBasComplex{fkAggregate, 8};

// The members that a complex makes by itself, by their numbers. The basins follow them.
enum TComplexMember : quint8 {
    cxEdHm = 1,
    cxEdWet,
    cxEdDens,
    cxEdPPP,
    cxEdTK,
    cxFirstDose,  // VDose2 to VDose6, of the first five vertical basins
    cxOPMenu = cxFirstDose + 5,
    cxNameAn,
    cxFirstOxide,  // in the order of a basin's fields
    cxEdKH = cxFirstOxide + AllOxides.size(),
    cxEdP,
    cxEdN,
    cxHA702,
    cxHP307,
    cxSB001,
    cxEdInpVOL,
    cxAlarmStop,
    cxDeadRestInp,
};
constexpr int DoseInputCount = cxOPMenu - cxFirstDose;
constexpr double LeastDose = 0.01;  // m³; less is none

// The bits of InpQuit.
enum TComplexInput : quint8 {
    inpNone,
    inpWetAndDensity,
    inpSampleName,
    inpTechCard,
    inpValue,
    inpUnlockName,
    inpStartDosing,
    inpCalculate,
    inpSpectrometer,
    inpOxidesByHand,
    inpEmptiness,
    inpVolume,
    inpDeadRest,
    inpForbidden,
    inpFirstDose,
    inpInterruptDosing = inpFirstDose + DoseInputCount,
    inpFixAnalyses,
    inpTransferDoses,
    inpTestSignal,
};

enum TComplexMessage : quint8 {
    xmNoVertical = 1,
    xmNoHorizontal,
    xmNoDoses,
    xmNoCalcChosen = 5,
    xmTooLittleSlurry = 7,
    xmNoCard,
    xmUnknownInput,
    xmCannotWork,
    xmCalculated,
    xmReceiverOutletOpen,
    xmNoSolution,
    xmNoVolume,
    xmUnexplained,
    xmNegativeDeviation,
    xmAlreadyDosing = 19,
    xmNotDosing,
    xmDrainedInAdvance,
};

// The lines of OPMenu.
enum TCalcOper : quint8 { clctNone, clctOptimalBlend, clctBlend };

class TBasComplex final : public TFBType<TBasComplex, TTableAgr> {
public:
    qint32 VIMs = 0, InpQuit = 0;
    quint16 AVBH = 0, GBLoad = 0, SinkVBs = 0, SinkCandidats = 0;  // masks of basins
    qint32 Pumps = 0, Mills = 0, nFillVBs = 0;
    float VMills = 0;
    TBool NewAnalys, HandOxidInput, Tst, StatPumpGBA, Reserve;
    TBool InpAcsHand, InpAcsVdoses, InpAcsNameAn, InpAcsOxids, InpAcsTK;  // True: locked
    quint8 TechCardIndex = 1;
    quint16 GBAOpenWaitTime = 180, GBOpenWaitTime = 30, SIM = 0;
    TBool CloseGBIfGBAClosed = true;
    QString ShiftStartDateTime, ShiftEndDateTime;
    TBool DosingInProgress, DosingFinished;
    qint32 LoadId = 0;
    TTableAgr *TechCards = nullptr, *DoseSet = nullptr;

    std::function<void(TComplexEvent)> OnVIM;  // a form listens here
    quint16 SpectrometerId = 0;                // whose analysis inpSpectrometer publishes again; no reference sets it

    static TTypeDesc Describe();
    void Constructed() override;
    void Done() override;
    int FixedMemberCount() const override { return cxDeadRestInp; }
    const TRefInfo* RefInfo(int n) const override { return TypeInfo().Ref(n); }
    void InitFieldState(int n) override;
    void InitRefs() override;
    void Start() override;
    void Serve() override;
    QString ValueName(int n, const TFieldValue& value) const override;
    QString CheckConfig() override;
    std::optional<QStringList> ChoiceRows(int n) const override;
    std::optional<TMsgInfo> MessageInfo(int n) const override;

    const std::vector<TRawSilo*>& Basins() const { return basins; }
    auto Basins(TBasType kind) const {
        return std::views::filter(basins, [kind](const TRawSilo* basin) { return basin->BasType == kind; });
    }
    TRawSilo* BasinByBit(quint16 bit) const;
    void AwaitCalculation() const;  // for whoever steps the clock by hand; the next cycle takes the result

    // ── For the basins
    qint64 NextFillTimeOut = 0;  // ticks
    double Given = 0;            // m³ in the givers' books, and not yet in the receiver's

    void Raise(TComplexEvent event) { VIMs |= 1 << event; }
    void Request(TComplexEvent event, const TRawSilo& basin);  // an event that concerns this basin
    void ShowDose(const TRawSilo& basin, float dose);
    void DoseDrained(TRawSilo& basin);
    TBasInfo* RunningDose(const TRawSilo& basin) const;  // its part of the receiver's mix
    bool PumpsRunning() const { return Pumps != 0; }
    bool ShiftClosed() const { return shiftClosed; }  // in this cycle
    bool TakesDoses() const;                          // some horizontal basin is open
    double HorizontalInflow() const;                  // m³/h
    double AgitatorInflow() const;

private:
    void BindBasins();
    void MoveBitsWithBasins();
    void DropWrongTables();
    void WireInputs();
    bool SetUp();
    void ServeOwnWork();
    void FollowActiveRow();
    void FollowShifts();
    void RefreshInputs();
    TRawSilo* BasinOfRow(int row) const;
    TRawSilo& EditedRow() const;
    float Entered(int member) const;
    void Show(int member, float value);
    int ChosenCalculation() const;

    void TakeInputs();
    void TakeInput(int input);
    void TakeSample();
    void TakeDose(int slot);
    void TestSignal();
    bool TakeEvents();
    bool TakeEvent(TComplexEvent event);
    void TakeRequests(TComplexEvent event);
    void TakeMeasurement(TComplexEvent event);
    void TakeDeadRest();
    void ChooseNextToFill();

    bool StartDosing();
    bool MayDose(const std::vector<TRawSilo*>& givers, const TRawSilo& receiver) const;
    void OpenMix(const std::vector<TRawSilo*>& givers, TRawSilo& receiver);
    void DrainNext();
    void InterruptDosing();
    void EndDosing();
    void FixAnalyses(TRawSilo& basin);
    void BookLateAnalysis(TRawSilo& vertical);

    void QueueCalculation();
    void DispatchCalculations();
    TBlendJob MakeJob() const;
    std::optional<TComplexMessage> Objection(TCalcOper calculation) const;
    TComplexMessage TakeResult(const TOptCalcThread& ended);

    std::vector<TRawSilo*> basins;
    std::optional<TMixingEntries> library;  // without it the complex only serves its members
    bool started = false;
    quint16 editedRow = 0;
    std::array<quint16, ComplexEventCount> requests = {};
    bool shiftClosed = false;

    std::deque<TCalcOper> calcQueue;
    TCalcOper currentCalcOper = clctNone;
    std::optional<TOptCalcThread> calcThread;
};
