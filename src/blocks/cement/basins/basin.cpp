#include "blocks/cement/basins/basin.h"

#include "base/arithmetic.h"
#include "blocks/cement/basins/basin_complex.h"

float TRawSilo::Volume(double emptiness) const {
    return Narrow<float>(Shape().VolumeAt(emptiness));
}

float TRawSilo::LevelByVolume(double volume) const {
    return Narrow<float>(Shape().LevelByVolume(volume));
}

void TRawSilo::InitRefs() {
    TFBObj::InitRefs();
    if (!HasValves()) VLVIn = VLVOut = {};
}

void TRawSilo::Start() {
    UseMode = DosingMode = umNotUsed;
    hmgBySequence = false;
    VDoseReal = 0;
    DateStart = DateEnd = DateGBStartSink = DateGBEndSink = CachedNowText();
    if (BasType == basHorizontal) AdvSinkState = advNone;
    DeriveFromTunings();
}

void TRawSilo::DeriveFromTunings() {
    DLLB = std::abs(DLLB);
    sinkRate = NominalSinkRate();
    followsMeter = IsLA;
    Vcon = Narrow<float>(Shape().ConeVolume());
    Vmax = Volume(LLB);
    if (IsLA) return;
    if (IsFieldKept(FieldNo<&TRawSilo::LCur>())) return SetLevel(LCur);
    Vnet = VO;
    LCur = LCalc = LevelByVolume(VO);
}

void TRawSilo::Serve() {
    if (!Complex) return;
    if (!Ok) {
        Ok = true;
        leakTimer.Reset();
        startDelay.Start();
        return DeriveFromTunings();  // the settings file is read after Start
    }
    if (!StartDelayPassed()) return;
    FillingDone = false;
    const bool active = HoldsSlurry() && (!Repair || FinishesFlowForRepair());
    if (!std::exchange(working, active) && active) SetLevel(LCur);  // it showed no volume in repair
    if (active)
        ServeActive();
    else
        ServePassive();
    if (SecondFlag()) SetMenuMask();
    ShowStatus();
}

// Meters and valves get a second to find their own state.
bool TRawSilo::StartDelayPassed() {
    if (!startDelay.Running()) return true;
    if (!RunsLongerThan(startDelay, 1)) return false;
    startDelay.Reset();
    const float before = LCur;
    settledLevel = LCur = Reading().value_or(LCur);
    analysedLevel = IsFieldKept(FieldNo<&TRawSilo::LCur>()) ? before : LCur;
    known = VLVIn.Passes() || VLVOut.Passes() ? LCur : analysedLevel;
    if (HoldsSlurry()) KeepField(FieldNo<&TRawSilo::LCur>());
    if (BasType == basVertical && !VLVIn.Shut()) Ready = 0;  // the mills may have gone on meanwhile
    // A receiver whose dosing or analysis was cut off holds what nobody knows.
    if (BasType == basHorizontal && AnalysisLost()) Mix.Items = {{this, Slurry(), Vnet, true, true}};
    // The dose that opened it was forgotten in a restart, so nothing else would close it.
    if (BasType == basVertical && VLVOut.Passes())
        Step = phCloseOutlet;
    else if (BasType == basVertical && VLVIn.Open())
        Step = phFillToAirLevel;  // what is filled goes on being stirred
    Assert(BasType <= basCalculated);
    return true;
}

// What runs is counted to its end, and what has not begun does not begin. A giver that rested with its outlet open
// would keep the dosing from ever ending, and so would a receiver that was still about to open.
bool TRawSilo::FinishesFlowForRepair() {
    if (BasType == basHorizontal) {
        // Its feed stays open after a dosing, and no other basin could receive the next.
        if (Locked() ? OpensInlet() : VLVIn.Open() && (Step <= phWaiting || Step == phFilling)) CloseFeed();
        return Locked() || VLVIn.Passes() || VLVOut.Passes() || drainRuns;
    }
    if (BasType != basVertical) return false;
    const bool closesOutlet = Step == phCloseOutlet || Step == phAwaitOutletClosed;  // also after a restart amid a dose
    if (!Locked()) return closesOutlet || Step == phDoseDone || VLVIn.Passes();
    if (Step != phAwaitOutletClosed) Step = phCloseOutlet;
    return true;
}

void TRawSilo::ServePassive() {
    if (!TrustsMeter()) ForgetMeter();
    LCur = LCalc = Reading().value_or(LCalc);
    UseMode = umNotUsed;
    if (HoldsSlurry()) Vnet = VO;
}

void TRawSilo::ServeActive() {
    ReadDevices();
    EstimateFlows();
    FollowLevel();
    DVcur = Narrow<float>(inflow - outflow);
    if (SecondFlag()) {
        Vmax = Volume(LLB);
        LCalc = LevelByVolume(std::max(Shape().VolumeAt(LCalc), 0.0) + DVcur / 3600.0);  // one second ahead
        flowed -= DVcur / 3600.0;
        TestSettling();
        WatchAnalysis();
        WatchValves();
    }
    constexpr float nearlyEmpty = 1;  // m³ above the dead remainder: nothing to analyse
    if (Vnet < VO + nearlyEmpty && !Locked()) Ready |= rdAllAnalyses;
    WatchOverflow();
    if (BasType == basVertical) ServeVertical();
    if (BasType == basHorizontal) ServeHorizontal();
}

void TRawSilo::ReadDevices() {
    HmState = !Hmg ? hmAbsent : Hmg.Open() ? hmRunning : hmStopped;
    if (BasType == basAgitator)
        BasState = bvWaiting;
    else if (!VLVIn || !VLVOut)
        BasState = bvUndefined;
    else if (VLVIn.Open())
        BasState = VLVOut.Open() ? bvBothOpen : bvFilling;
    else
        BasState = VLVOut.Open() ? bvDraining : bvWaiting;
}

void TRawSilo::EstimateFlows() {
    double in = 0;
    bool drains = false;
    if (BasType == basVertical) {
        if (VLVIn.Open() && Complex->nFillVBs > 0) in = double(Complex->VMills) / Complex->nFillVBs;
        drains = VLVOut.Open() && Complex->TakesDoses();
    } else if (BasType == basHorizontal) {
        if (VLVIn.Open()) in = Complex->HorizontalInflow();
        drains = VLVOut.Open() && Complex->StatPumpGBA;
    } else {
        if (Complex->StatPumpGBA) in = Complex->AgitatorInflow();
        drains = SinkStatus.Or(false);
    }
    inflow = std::isfinite(float(in)) ? float(in) : 0;
    outflow = drains && Vnet > VO ? DVSink : 0;
}

void TRawSilo::WatchValves() {
    const auto raise = [this](TBool& alarm, TBasinMessage message) {
        if (!std::exchange(alarm, true)) FieldChangeHook(message);
    };
    if (BasType == basHorizontal) {
        if (!VLVOut.Passes()) WrongGBOpening = false;
        if (VLVOut.Passes() && !ChemistryKnown()) raise(WrongGBOpening, smOpenedUnanalysed);
    }
    if (!VLVIn.Passes() || !VLVOut.Passes()) PassingMode = false;
    if (VLVIn.Passes() && VLVOut.Passes()) raise(PassingMode, smBothValvesOpen);
}

void TRawSilo::WatchOverflow() {
    const bool wasFull = AVHH;
    AVCHH = LCur < LLB;
    if (IsLS && SSL) {
        AVHH = bool(*SSL);
        ALSLA = AVHH && !AVCHH;
    } else {
        AVHH = AVCHH;
    }
    if (AVHH && !wasFull && BasType == basVertical) Complex->Raise(vmNoRoom);
    Complex->AVBH = quint16(AVHH ? Complex->AVBH | Bit : Complex->AVBH & ~Bit);
    AVCHCPLX = AVHH || AVCHH;
}

void TRawSilo::WatchLeak() {
    if (!VLVOut.Closed()) {
        leakTimer.Reset();
        ALeak = false;
    } else if (!leakTimer.Running()) {
        leakTimer.Start();
        LPrecTimeAgo = LCur;
    } else if (RunsLongerThan(leakTimer, LeakCtrlTime)) {
        leakTimer.Reset();
        ALeak = LCur - LPrecTimeAgo > KnownLeak;
    }
}

void TRawSilo::ServeVertical() {
    WatchLeak();
    if (!VLVIn.Shut()) CandidateFlag = false;
    CanAcceptSludge = VLVIn.Open() && !AVCHCPLX;
    if (SecondFlag() && BasState == bvFilling) RequestNextBasin();
    const bool airWaits = !hmgBySequence && hmgRequest != Hmg.Open() && !Hmg.Moving();
    if (airWaits && (!hmgRequest || LCur < Lhmg)) Hmg.Order(hmgRequest);
    RunVerticalSteps();
}

void TRawSilo::ServeHorizontal() {
    WatchLeak();
    const bool drained = std::exchange(drainRuns, VLVOut.Passes());
    if (drained && !drainRuns) BookDrain(CachedNowText());
    if (!drained && drainRuns) {
        DateGBStartSink = CachedNowText();
        if (!Locked()) OpenBook();
    }
    RunHorizontalSteps();
}

// Made in every cycle, so that no change of what it shows can be forgotten.
void TRawSilo::ShowStatus() {
    const auto use = [this](TUseMode mode) {
        return mode == umFull && AdvSinkState == advMarked ? u'A' : u" %#&"[mode];
    };
    const auto mark = [](bool on, char16_t sign) { return on ? sign : u' '; };
    const std::array signs{
        use(UseMode), mark(BasType == basCalculated && HasResult, u'*'),   mark(IsLA, u'*'), mark(ALSLA, u'^'),
        u' ',         mark(BasType == basVertical && CandidateFlag, u'$'), use(DosingMode),  mark(Repair, u'R')};
    if (const QStringView status(signs); status != StatStr) StatStr = status.toString();
}

// ── For the complex ─────────────────────────────────────────────────────────────────────────────────────────────────

TPoolRecord TRawSilo::Pool() const {
    TPoolRecord pool{SinkableVolume(), MinSinkVolume, Vmax - VO};
    pool.SetSlurry(Slurry());
    pool.OptCrit = OptCrit, pool.T = T;
    pool.VDose = VDose, pool.VDoseReal = VDoseReal, pool.VStop = VStop;
    pool.DVcur = DVcur, pool.Inflow = inflow, pool.Outflow = outflow;
    pool.DLcnt = DLcnt > 0 && DLcnt <= UINT16_MAX ? qint32(DLcnt) : 0;
    pool.LCalc = LCalc;
    pool.HasResult = HasResult;
    pool.ALeak = ALeak, pool.AVHH = AVHH, pool.AVCHH = AVCHH, pool.AVCHCPLX = AVCHCPLX, pool.ALSLA = ALSLA;
    pool.HmState = HmState, pool.CanAcceptSludge = CanAcceptSludge;
    return pool;
}

QStringList TRawSilo::AwaitedBasins() const {
    QStringList names;
    for (const TBasInfo& item : Mix.Items)
        if (item.Selected && item.Basin) names << item.Basin->Name();
    return names;
}

void TRawSilo::MarkAnalysesComplete() {
    Ready |= rdAllAnalyses;
    KeepField(FieldNo<&TRawSilo::Ready>());
    AdvSinkState = advNone;
    settledLevel = analysedLevel = LCur;  // what was here already must not count as new slurry
}

void TRawSilo::TakeMixture() {
    if (const std::optional<TSlurry> mixture = Mix.CalcMixture()) SetSlurry(*mixture);
    Mix = {};
}

void TRawSilo::PassOver() {
    if (!std::exchange(PassedOver, true)) FieldChangeHook(NearlyFull() ? smBasinFull : smPassedOver);
}

// ── The books ───────────────────────────────────────────────────────────────────────────────────────────────────────

// Without a meter nobody knows how it begins. A jump of the meter that has not lasted counts for nothing.
void TRawSilo::OpenBook() {
    if (!TrustsMeter())
        known.reset();
    else if (known && !IsLikely(LCur))
        SetLevel(*known);
    TakeStock();
    ran = flowed = 0;
}

// What ends in the cycle in which a shift has just been booked is added to that, for nobody has taken it yet.
float TRawSilo::Untaken(float booked) const {
    return Complex->ShiftClosed() ? booked : 0;
}

// A receiver whose own level is in doubt has got what its givers have booked.
void TRawSilo::BookDose(const QString& end) {
    constexpr double mostDoubt = 10;  // m³
    TakeStock();
    double volume = std::exchange(ran, 0);
    if (BasType == basVertical) {
        Complex->Given += volume;
        if (TBasInfo* dose = Complex->RunningDose(*this)) dose->Volume += volume;
    } else {
        const double given = std::exchange(Complex->Given, 0);
        volume = known && std::abs(flowed) < mostDoubt ? -volume : given;
    }
    OutVBVolume = Narrow<float>(Untaken(OutVBVolume) + volume);
    DateEnd = end;
    DosingDone = true;
}

// What leaves a receiver amid its dose is in the dose's book.
void TRawSilo::BookDrain(const QString& end) {
    TakeStock();
    SunkGBVolume = Narrow<float>(Untaken(SunkGBVolume) + (Locked() ? 0 : std::exchange(ran, 0)));
    DateGBEndSink = end;
    GbSinkDone = true;
}

// What runs over the end of a shift is booked in two parts.
void TRawSilo::CloseShift(const QString& end) {
    if (Locked()) BookDose(end);
    if (drainRuns) BookDrain(end);
}

void TRawSilo::OpenShift() {
    if (Locked()) DateStart = CachedNowText();
    if (drainRuns) DateGBStartSink = CachedNowText();
}
