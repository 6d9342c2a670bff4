// The sequences by which a basin fills and drains. The complex and the operator set the first step; one step is taken
// in a cycle.
#include "blocks/cement/basins/basin.h"
#include "blocks/cement/basins/basin_complex.h"

// A valve's way from one end to the other: a signal warns, the valve is ordered, and once it is there all goes on.
struct TRawSilo::TMove {
    TBasinValve TRawSilo::*Valve;
    bool Opens;
    TBasinStep Warns, Orders, Awaits, Then;
    void (*Arrived)(TRawSilo&);
};

void TRawSilo::Signal() const {
    if (PPS) PPS->ADir = true;
}

// A generator drops its directive after the last pulse. One without times gives no pulse, and would never drop it.
bool TRawSilo::Signalling() const {
    return PPS && PPS->ADir && (PPS->Tm0 != 0 || PPS->Tm1 != 0);
}

void TRawSilo::MoveValve(std::span<const TMove> moves) {
    for (const TMove& move : moves) {
        const TBasinValve& valve = this->*move.Valve;
        if (Step == move.Warns) {
            const bool isToMove = move.Opens ? valve.Closed() || BasType == basHorizontal : valve.Open();
            if (isToMove) Signal();
            Step = move.Orders;
            return;
        }
        if (Step == move.Orders) {
            if (!Signalling() && valve.Order(move.Opens)) Step = move.Awaits;
            return;
        }
        if (Step == move.Awaits && valve.Reaches(move.Opens)) {
            Step = move.Then;
            return move.Arrived(*this);
        }
    }
}

void TRawSilo::RunVerticalSteps() {
    static constexpr TMove moves[] = {
        {&TRawSilo::VLVIn, true, phBeginFilling, phOpenInlet, phAwaitInletOpen, phFillToAirLevel,
         [](TRawSilo& basin) { basin.Complex->Request(vmCloseOtherFeeds, basin); }},
        {&TRawSilo::VLVIn, false, phEndFilling, phCloseInlet, phAwaitInletClosed, phAwaitAirOff,
         [](TRawSilo& basin) {
             basin.FillingDone = true;
             basin.airDelay.Start();
         }},
        {&TRawSilo::VLVOut, true, phBeginDraining, phOpenOutlet, phAwaitOutletOpen, phDraining,
         [](TRawSilo& basin) {
             basin.airDelay.Reset();
             basin.Hmg.Order(false);
         }},
    };
    switch (Step) {
        case phFillToAirLevel:
            if (LCur >= Lhmg) break;
            if (Hmg.Order(true)) hmgBySequence = true;
            pumpsSeen = !Complex->PumpsRunning();
            Step = phFilling;
            break;
        case phFilling:
            if (SecondFlag()) AirFollowsPumps();
            break;
        case phAwaitAirOff:
            if (AirOffAfterDelay()) Step = phWaiting;
            break;
        case phBeginDraining:
            hmgBySequence = hmgRequest = false;
            if (DosingMode == umFull) VDoseReal = SinkableVolume();  // it may have been measured while it waited
            VStop = Vnet - VDoseReal;
            Signal();
            Step = phAwaitDrainSignal;
            break;
        case phAwaitDrainSignal:  // a step of its own only here
            if (!Signalling()) Step = phOpenOutlet;
            break;
        case phDraining: Step = phAwaitDose; break;
        case phAwaitDose:
            VLVOut.Order(true);  // somebody may have closed it by hand for a while
            if (!DoseHasRun()) break;
            Signal();
            Step = phCloseOutlet;
            break;
        case phCloseOutlet:
            if (VLVOut.Order(false)) Step = phAwaitOutletClosed;
            break;
        case phAwaitOutletClosed:
            if (!VLVOut.Reaches(false)) break;
            Step = Locked() ? phDoseDone : phWaiting;
            if (Locked()) FinishDose();
            break;
        case phDoseDone: Step = phWaiting; break;
        default: MoveValve(moves);
    }
}

// Air stirs the slurry while the mills' pumps bring more, and for a while after that.
void TRawSilo::AirFollowsPumps() {
    const bool pumping = Complex->PumpsRunning();
    if (std::exchange(pumpsSeen, pumping) != pumping && Hmg) {
        hmgBySequence = pumping;
        if (pumping) {
            Hmg.Order(true);
            airDelay.Reset();
        } else {
            hmgRequest = Hmg.Open();
            airDelay.Start();
        }
    }
    AirOffAfterDelay();
}

bool TRawSilo::AirOffAfterDelay() {
    if (!RunsLongerThan(airDelay, HMGCloseDelay)) return false;
    airDelay.Reset();
    Hmg.Order(false);
    hmgRequest = hmgBySequence = false;
    return true;
}

// Slurry goes on running while the valve closes. The dead remainder never runs, however large the dose.
bool TRawSilo::DoseHasRun() const {
    constexpr double lastDrop = 0.001;  // m³
    const double whileClosing = double(IsLA ? sinkRate : NominalSinkRate()) * CloseLag;
    return Vnet < std::max(VStop + whileClosing, double(VO)) + lastDrop;
}

void TRawSilo::FinishDose() {
    BookDose(CachedNowText());
    DosingMode = umNotUsed;
    KnowLevel();
    if (AdvSinkState == advMarked) AdvSinkState = advUsed;
    VStop = VDoseReal = 0;
    Complex->DoseDrained(*this);
}

void TRawSilo::RunHorizontalSteps() {
    static constexpr TMove moves[] = {
        {&TRawSilo::VLVIn, true, phBeginFilling, phOpenInlet, phAwaitReceiverOpen, phFilling,
         [](TRawSilo& basin) {
             if (basin.Locked()) basin.Complex->Raise(vmReceiverOpen);
         }},
        {&TRawSilo::VLVIn, false, phEndFilling, phCloseInlet, phAwaitReceiverClosed, phWaiting, [](TRawSilo&) {}},
        {&TRawSilo::VLVOut, true, phBeginDraining, phAwaitDrainSignal, phAwaitOutletOpen, phDraining, [](TRawSilo&) {}},
        {&TRawSilo::VLVOut, false, phEndDraining, phAwaitStopSignal, phAwaitReceiverDrained, phWaiting,
         [](TRawSilo& basin) { basin.Complex->Raise(vmHorizontalClosed); }},
    };
    if (Step == phFilling && Locked()) VLVIn.Order(true);  // somebody may have closed it by hand for a while
    MoveValve(moves);
}
