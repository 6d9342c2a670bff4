// A basin of raw slurry, one row of a basin complex. It turns its level meter's reading into a volume, carries the
// analysis of what it holds, watches for overflow and leaks, and fills and drains itself through its valves when the
// complex says so. Every level is an emptiness: metres from the top edge down to the slurry. Volumes are m³.
//
// basin.cpp is the cycle; the files beside it hold the rows, the level, the sequences and the commands.
#pragma once

#include "blocks/cement/basins/basin_mix.h"
#include "blocks/cement/basins/basin_names.h"
#include "blocks/cement/slurry_block.h"
#include "blocks/cement/vessel_shape.h"
#include "blocks/drives/control_unit.h"
#include "blocks/logic/pulse_generator.h"
#include "mixing/entries.h"

class TBasComplex;

constexpr TFBKey kyRawSilo{fkCement, 4};

// The messages that a basin raises, or the complex in its name.
enum TBasinMessage : quint8 {
    smDoseTooLarge = 1,
    smBadDeadRest,
    smBasinFull,
    smInletNotClosed,
    smOutletNotClosed,
    smOutletByHand,
    smTooLittleRoom,
    smWasDrainedInAdvance,
    smDosedAwaitingAnalyses,
    smReceiverUnknown,
    smCannotReceive,
    smDosed,
    smCannotDrain,
    smOpenedUnanalysed,
    smBothValvesOpen,
    smAdvanceBooked,
    smDosingRuns,
    smOtherInletOpen,
    smOpenedToDrain,
    smDrainStopped,
    smPassedOver,
    smBadLevel,
    smInDosing,
    smAnalysisDropped,
};

// A valve as a basin sees it. One that is missing is neither open nor closed, so whoever waits for it goes on waiting.
struct TBasinValve {
    TUlu* Unit = nullptr;

    void Bind(const TTarget& target) { Unit = target.Info ? nullptr : dynamic_cast<TUlu*>(target.FB); }
    explicit operator bool() const { return Unit; }
    bool Open() const { return Unit && Unit->SSF; }
    bool Closed() const { return Unit && !Unit->SSF; }
    bool Moving() const { return Unit && Unit->GS; }
    bool Shut() const { return Closed() && !Moving(); }
    // A gate that jams on its way says that it is closed. Whoever clears its alarm vouches for that, since its end
    // switch alone may have failed.
    bool Jams() const { return Closed() && Unit->AlarmNo == anNotOff && !Unit->S0; }
    bool Passes() const { return Open() || Moving() || Jams(); }
    bool Order(bool open) const {  // false: there is nothing to order
        if (Unit) Unit->ADir = open;
        return Unit;
    }
    // For whoever waits. A valve that comes back from a fault or from manual forgets its last order.
    bool Reaches(bool open) const { return Order(open) && (open ? Open() : Closed() && !Jams()); }
};

class TRawSilo final : public TFBType<TRawSilo, TSlurryFB> {
public:
    // ── Project and tunings
    TBasType BasType = basUndefined;
    QString EngName;
    float D = 0, Hbas = 0, Ltube = 0, DCon = 0, TowerDiam = 0;
    float LLB = 0, Lhmg = 0, VO = 0, StopVol = 0, MinSinkVolume = 0, DVSink = 0, CloseLag = 0;
    float DLest = 0, DLLB = 0, StableMeasureZone = 0, CLF = 0, TCLF = 0, DL_OK = 0;
    float LeakCtrlTime = 720, KnownLeak = 0.1f;
    quint16 Sim = 0, DLcntHB = 0, HMGCloseDelay = 600;
    TBool Repair, IsLA, IsLS;

    // ── State
    quint16 ID = 0;
    TBasinStep Step = phUndefined;
    TBasState BasState = bvUndefined;
    THmState HmState = hmAbsent;
    quint8 Ready = 0;  // TReadyFlag
    QString StatStr = QString(8, u' ');
    float Vcon = 0, Vmax = 0, Vnet = 0, LCur = 0, LCalc = 0, DVcur = 0, DLcnt = 0, LPrecTimeAgo = 0;
    float OptCrit = 0, PPP = 0, T = 0, Hman = 0;
    TBool ProbesFixed, CanAcceptSludge;
    TBool ALeak, AVHH, AVCHH, AVCHCPLX, ALSLA, WrongGBOpening, PassingMode;

    // ── Doses and drains, for the shift's books. Whoever books DosingDone and GbSinkDone clears them.
    float VDose = 0, VDoseReal = 0, VStop = 0, OutVBVolume = 0, SunkGBVolume = 0;
    TAdvSinkState AdvSinkState = advNone;
    quint16 DestSilo = 0;
    TBool FillingDone, DosingDone, GbSinkDone;
    QString DateStart, DateEnd, DateGBStartSink, DateGBEndSink;

    TIn<float> HI;
    TIn<TBool> SSL, SinkStatus;
    TPls* PPS = nullptr;  // warns before a valve moves
    TBasinValve VLVIn, VLVOut, Hmg;

    // ── Shared with the complex and the forms
    TBasComplex* Complex = nullptr;
    quint16 Bit = 0;                  // in the complex's masks
    TUseMode UseMode = umNotUsed;     // in the next dosing
    TUseMode DosingMode = umNotUsed;  // in the one that runs
    bool CandidateFlag = false;       // the operator wants it filled next
    bool PassedOver = false;          // and knows that it could not be
    bool HasResult = false;           // of a calculation
    TBasInfos Mix;
    std::optional<float> SimEmptiness;  // once set, it stands for HI while the basin is simulated

    static TTypeDesc Describe();
    const TRefInfo* RefInfo(int n) const override;
    void InitFieldState(int n) override;
    void InitRefs() override;
    void Start() override;
    void Serve() override;
    void ExecCommand(int n) override;
    QString CommandList(TCommandListKind kind) const override;
    QString ValueName(int n, const TFieldValue& value) const override;
    QString CheckConfig() override;
    std::optional<TMsgInfo> MessageInfo(int n) const override;
    bool Accepts(int n, TFieldValue& value) override;
    std::span<const TTableColumn> GetTableRef() const override;

    TVesselShape Shape() const { return {Hbas, Ltube, D, DCon, TowerDiam}; }
    float Volume(double emptiness) const;
    float LevelByVolume(double volume) const;
    float SinkableVolume() const { return std::max(Vnet - VO, 0.f); }
    bool HasValves() const { return BasType == basVertical || BasType == basHorizontal; }
    bool HoldsSlurry() const { return HasValves() || BasType == basAgitator; }
    bool OpensInlet() const { return Step == phBeginFilling || Step == phOpenInlet || Step == phAwaitReceiverOpen; }
    bool Locked() const { return DosingMode != umNotUsed; }
    bool GivesDose() const { return BasType == basVertical && !Repair && (UseMode == umDosed || UseMode == umFull); }
    bool Receives() const { return BasType == basHorizontal && !Repair && UseMode == umReceiver; }
    bool NearlyFull() const { return Vmax - StopVol < Vnet; }
    TPoolRecord Pool() const;
    QStringList AwaitedBasins() const;  // drained into this one in advance, and not yet analysed

    void SetLevel(float emptiness);
    void MarkAnalysesComplete();
    // Before the first analysis, what the project says holds.
    bool AnalysisLost() const { return IsFieldKept(FieldNo<&TRawSilo::Ready>()) && !(Ready & rdFixed); }
    void TakeMixture();
    void OpenBook();
    void KnowLevel();                    // as beyond doubt
    void BookDose(const QString& end);   // what has left or come since the last booking
    void CorrectLevel(float emptiness);  // by a measurement
    void PassOver();                     // it cannot be filled next; the operator is told once
    void CloseShift(const QString& end);
    void OpenShift();

private:
    void DeriveFromTunings();
    bool StartDelayPassed();
    bool FinishesFlowForRepair();
    void ServePassive();
    void ServeActive();
    void ReadDevices();
    void EstimateFlows();
    void WatchValves();
    void WatchOverflow();
    void WatchLeak();
    void ServeVertical();
    void ServeHorizontal();
    void BookDrain(const QString& end);
    float Untaken(float booked) const;
    void ShowStatus();

    float NominalSinkRate() const { return DVSink / 3600; }
    bool SimulatesMeter() const { return Sim != 0 && SimPrj() && SimEmptiness; }
    bool TrustsMeter() const { return IsLA && (HI || SimulatesMeter()); }
    std::optional<float> Reading() const;
    bool IsFed() const { return BasType == basVertical ? VLVIn.Passes() : inflow > 0; }
    bool IsBooked() const { return Locked() || drainRuns; }
    bool CanHaveRun(float emptiness) const;
    bool IsLikely(float emptiness) const;
    bool Sees(float reading) const { return BasType != basVertical || reading < StableMeasureZone; }
    bool Believable(float reading) const { return Sees(reading) && (!Locked() || !followsMeter || IsLikely(reading)); }
    void TakeStock();
    void Believe(float reading);
    void ForgetMeter();
    void FollowLevel();
    void FilterBySamples();
    void FollowVerticalMeter();
    void FollowDrain();
    void MeasureSinkRate();
    void RequestNextBasin();
    void TestSettling();
    void WatchAnalysis();

    struct TMove;
    void MoveValve(std::span<const TMove> moves);
    void RunVerticalSteps();
    void RunHorizontalSteps();
    void AirFollowsPumps();
    bool AirOffAfterDelay();
    bool DoseHasRun() const;
    void FinishDose();
    void Signal() const;
    bool Signalling() const;

    void VerticalCommand(int item);
    void VerticalTableCommand(int item);
    void HorizontalCommand(int item);
    void CloseFeed();  // of a horizontal basin
    void HorizontalTableCommand(int item);
    void ChooseForDosing(TUseMode mode);
    void ChooseAsReceiver();
    void ToggleMeter();
    void TakeMeterLevel();
    bool ChemistryKnown() const { return !Mix.AwaitsAnalyses() && (Ready & rdFixed); }
    void SetMenuMask();

    // ── The level and the books: what the level tells has run, and what somebody corrects has not
    double ran = 0;              // m³ out of the basin, less what came in, since the last booking
    std::optional<float> known;  // the last level that was beyond doubt, if there was one,
    double flowed = 0;           // and the m³ that should have run through the valves since

    TTickTimer startDelay, sampleTimer, rateTimer, leakTimer, airDelay, requestTimer;
    float settledLevel = 0, analysedLevel = 0;
    float inflow = 0, outflow = 0;  // m³/h
    float sinkRate = 0;             // m³/s, by the meter
    float sampledVolume = 0;
    int jumps = 0;         // samples in a row that were too far from the level
    bool working = false;  // neither passive nor in repair
    bool hmgRequest = false, hmgBySequence = false, pumpsSeen = false;
    bool drainRuns = false;  // out of a horizontal basin, and into its book

    // As last seen.
    TBasState oldBasState = bvUndefined;
    bool followsMeter = false;  // its first word corrects the level, and what it tells from then on has run
};

// Whether a timer runs and has passed so many seconds.
inline bool RunsLongerThan(const TTickTimer& timer, double seconds) {
    return timer.Running() && timer.Elapsed() > seconds * 100;
}
