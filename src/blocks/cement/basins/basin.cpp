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
    sinkRate = nominalSinkRate = DVSink / 3600;
    oldIsLA = IsLA;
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
    if (!std::exchange(working, active) && active) {
        SetLevel(LCur);  // without its volume it would count as empty, and so as analysed
        SinkableVolume = Sinkable(Vnet);
    }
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
    if (TrustsMeter() && TakeReading()) LCur = rawLevel;
    rawLevel = settledLevel = LCur;
    analysedLevel = IsFieldKept(FieldNo<&TRawSilo::LCur>()) ? before : LCur;
    known = VLVIn.Passes() || VLVOut.Passes() ? LCur : analysedLevel;
    if (BasType == basVertical && IsLA) KeepField(FieldNo<&TRawSilo::LCur>());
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
        return Locked() || VLVIn.Passes() || VLVOut.Passes() || gbSinkActive;
    }
    if (BasType != basVertical) return false;
    const bool closesOutlet = Step == phCloseOutlet || Step == phAwaitOutletClosed;  // also after a restart amid a dose
    if (!Locked()) return closesOutlet || Step == phDoseDone || VLVIn.Passes();
    Complex->LeaveDrainQueue(*this);
    if (Step != phAwaitOutletClosed) Step = phCloseOutlet;
    return true;
}

void TRawSilo::ServePassive() {
    if (!TrustsMeter())
        NoteDistrust();
    else if (TakeReading())
        LCalc = rawLevel;
    LCur = LCalc;
    UseMode = umNotUsed;
    if (HoldsSlurry()) Vnet = VO;
}

void TRawSilo::ServeActive() {
    ReadDevices();
    EstimateFlows();
    FollowLevel();
    DVcur = Narrow<float>(inflow - outflow);
    if (SecondFlag()) {
        if (std::exchange(oldLLB, LLB) != LLB) Vmax = Volume(LLB);
        LCalc = LevelByVolume(std::max(Shape().VolumeAt(LCalc), 0.0) + DVcur / 3600.0);  // one second ahead
        flowed -= DVcur / 3600.0;
        ReservedVolume = 0;
        SinkableVolume = Narrow<float>(Sinkable(Vnet));
        TestSettling();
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
        drains = VLVOut.Open() && Complex->OpenHorizontals != 0;
    } else if (BasType == basHorizontal) {
        if (VLVIn.Open()) in = Complex->HorizontalInflow();
        drains = VLVOut.Open() && Complex->StatPumpGBA;
    } else {
        if (Complex->StatPumpGBA) in = Complex->AgitatorInflow();
        drains = SinkStatus.Or(false);
    }
    inflow = std::isfinite(float(in)) ? float(in) : 0;
    outflow = drains && HasMoreToGive() ? DVSink : 0;
}

void TRawSilo::WatchValves() {
    const auto raise = [this](TBool& alarm, TBasinMessage message) {
        if (!std::exchange(alarm, true)) FieldChangeHook(message);
    };
    if (BasType == basHorizontal) {
        if (VLVOut.Shut()) WrongGBOpening = false;
        if (VLVOut.Passes() && !ChemistryKnown()) raise(WrongGBOpening, smOpenedUnanalysed);
    }
    if (VLVIn.Shut() || VLVOut.Shut()) PassingMode = false;
    if (VLVIn.Passes() && VLVOut.Passes()) raise(PassingMode, smBothValvesOpen);
}

void TRawSilo::WatchOverflow() {
    AVCHH = LCur < LLB;
    if (IsLS && SSL) {
        AVHH = bool(*SSL);
        ALSLA = AVHH && !AVCHH;
    } else {
        AVHH = AVCHH;
    }
    if (std::exchange(oldAVHH, AVHH) != AVHH) {
        if (AVHH && BasType == basVertical) Complex->Raise(vmNoRoom);
        Complex->AVBH = quint16(AVHH ? Complex->AVBH | Bit : Complex->AVBH & ~Bit);
    }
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
    const bool airWaits = !hmgBySequence && hmgRequest != Hmg.Open() && !Hmg.Moving();
    if (airWaits && (!hmgRequest || LCur < Lhmg)) Hmg.Order(hmgRequest);
    RunVerticalSteps();
}

void TRawSilo::ServeHorizontal() {
    WatchLeak();
    const bool drained = std::exchange(gbSinkActive, VLVOut.Passes());
    if (drained && !gbSinkActive) BookDrain(CachedNowText());
    if (!drained && gbSinkActive) {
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
    TPoolRecord pool{SinkableVolume, MinSinkVolume, Vmax - VO, ReservedVolume};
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
    KeepField(FieldNo<&TRawSilo::LCur>());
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

void TRawSilo::SetDoseDisplay(float dose) const {
    if (Complex) Complex->ShowDose(*this, dose);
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

// A dose may end in the cycle in which a shift has just been booked: nobody has taken that yet. A receiver whose own
// level is in doubt has got what its givers have booked.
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
    OutVBVolume = Narrow<float>((Complex->ShiftClosed() ? OutVBVolume : 0) + volume);
    DateEnd = end;
    DosingDone = true;
}

// What leaves a receiver amid its dose is in the dose's book.
void TRawSilo::BookDrain(const QString& end) {
    TakeStock();
    SunkGBVolume = Locked() ? 0 : Narrow<float>(std::exchange(ran, 0));
    DateGBEndSink = end;
    GbSinkDone = true;
}

// What runs over the end of a shift is booked in two parts.
void TRawSilo::CloseShift(const QString& doseEnd, const QString& drainEnd) {
    if (Locked()) BookDose(doseEnd);
    if (gbSinkActive) BookDrain(drainEnd);
}

void TRawSilo::OpenShift() {
    if (Locked()) DateStart = CachedNowText();
    if (gbSinkActive) DateGBStartSink = CachedNowText();
}
