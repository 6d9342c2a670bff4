// The sequences by which a basin fills and drains. The complex and the operator set the first step; one step is taken
// in a cycle.
#include "blocks/cement/basins/basin.h"
#include "blocks/cement/basins/basin_complex.h"

void TRawSilo::Signal() const {
    if (PPS) PPS->ADir = true;
}

// A generator drops its directive after the last pulse. One without times gives no pulse, and would never drop it.
bool TRawSilo::Signalling() const {
    return PPS && PPS->ADir && (PPS->Tm0 != 0 || PPS->Tm1 != 0);
}

void TRawSilo::RunFillingSteps() {
    switch (Step) {
        case phBeginFilling:
            if (VLVIn.Closed()) Signal();
            Step = phOpenInlet;
            break;
        case phOpenInlet:
            if (!Signalling() && VLVIn.Order(true)) Step = phAwaitInletOpen;
            break;
        case phAwaitInletOpen:
            if (!VLVIn.Reaches(true)) break;
            Complex->FillingCandidate = Bit;
            Step = phFillToAirLevel;
            break;
        case phFillToAirLevel:
            if (LCur >= Lhmg) break;
            if (Hmg.Order(true)) hmgBySequence = true;
            pumpsSeen = !Complex->PumpsRunning();
            Step = phFilling;
            break;
        case phFilling:
            if (SecondFlag()) AirFollowsPumps();
            break;
        case phEndFilling:
            if (VLVIn.Open()) Signal();
            Step = phCloseInlet;
            break;
        case phCloseInlet:
            if (!Signalling() && VLVIn.Order(false)) Step = phAwaitInletClosed;
            break;
        case phAwaitInletClosed:
            if (!VLVIn.Reaches(false)) break;
            FillingDone = true;
            airDelay.Start();
            Step = phAwaitAirOff;
            break;
        case phAwaitAirOff:
            if (AirOffAfterDelay()) Step = phWaiting;
            break;
        default: break;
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

void TRawSilo::RunDoseSteps() {
    switch (Step) {
        case phBeginDraining:
            hmgBySequence = hmgRequest = false;
            if (DosingMode == umFull) VDoseReal = Sinkable(Vnet);  // it may have been measured while it waited
            VStop = Vnet - VDoseReal;
            Signal();
            Step = phAwaitDrainSignal;
            break;
        case phAwaitDrainSignal:
            if (!Signalling()) Step = phOpenOutlet;
            break;
        case phOpenOutlet:
            if (VLVOut.Order(true)) Step = phAwaitOutletOpen;
            break;
        case phAwaitOutletOpen:
            if (!VLVOut.Reaches(true)) break;
            Complex->DrainingVerticals |= Bit;
            airDelay.Reset();
            if (Hmg.Order(false)) hmgBySequence = false;
            Step = phDraining;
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
            Complex->DrainingVerticals &= quint16(~Bit);
            Step = Locked() ? phDoseDone : phWaiting;
            if (Locked()) FinishDose();
            break;
        case phDoseDone: Step = phWaiting; break;
        default: break;
    }
}

// Slurry goes on running while the valve closes. The dead remainder never runs, however large the dose.
bool TRawSilo::DoseHasRun() const {
    constexpr double lastDrop = 0.001;  // m³
    const double whileClosing = double(IsLA ? sinkRate : nominalSinkRate) * CloseLag;
    return Vnet < VStop + whileClosing || Vnet < VO + lastDrop;
}

void TRawSilo::FinishDose() {
    BookDose(CachedNowText());
    DosingMode = umNotUsed;
    if (AdvSinkState == advMarked) AdvSinkState = advUsed;
    VStop = VDoseReal = 0;
    Complex->DoseDrained(*this);
}

void TRawSilo::RunHorizontalSteps() {
    switch (Step) {
        case phBeginFilling:
            Signal();
            Step = phOpenInlet;
            break;
        case phOpenInlet:
            if (!Signalling() && VLVIn.Order(true)) Step = phAwaitReceiverOpen;
            break;
        case phAwaitReceiverOpen:
            if (!VLVIn.Reaches(true)) break;
            if (!std::exchange(OpenedByCommand, false)) Complex->Raise(vmReceiverOpen);
            Complex->OpenHorizontals |= Bit;
            Step = phFilling;
            break;
        case phFilling:
            if (Locked()) VLVIn.Order(true);  // somebody may have closed it by hand for a while
            break;
        case phEndFilling:
            if (VLVIn.Open()) Signal();
            Step = phCloseInlet;
            break;
        case phCloseInlet:
            if (!Signalling() && VLVIn.Order(false)) Step = phAwaitReceiverClosed;
            break;
        case phAwaitReceiverClosed:
            if (!VLVIn.Reaches(false)) break;
            Complex->OpenHorizontals &= quint16(~Bit);
            Step = phWaiting;
            break;
        case phBeginDraining:
            Signal();
            Step = phAwaitDrainSignal;
            break;
        case phAwaitDrainSignal:
            if (!Signalling() && VLVOut.Order(true)) Step = phAwaitOutletOpen;
            break;
        case phAwaitOutletOpen:
            if (VLVOut.Reaches(true)) Step = phDraining;
            break;
        case phEndDraining:
            if (VLVOut.Open()) Signal();
            Step = phAwaitStopSignal;
            break;
        case phAwaitStopSignal:
            if (!Signalling() && VLVOut.Order(false)) Step = phAwaitReceiverDrained;
            break;
        case phAwaitReceiverDrained:
            if (!VLVOut.Reaches(false)) break;
            Complex->Raise(vmHorizontalClosed);
            Step = phWaiting;
            break;
        default: break;
    }
}
