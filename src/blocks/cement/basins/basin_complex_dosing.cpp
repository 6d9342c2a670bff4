// A dosing: the receiver opens its inlet, the chosen vertical basins drain into it one after another, and what they
// have really given is mixed by the law.
#include "blocks/cement/basins/basin_complex.h"

namespace {

float PlannedDose(const TRawSilo& giver) {
    return giver.UseMode == umDosed ? giver.VDose : giver.SinkableVolume();
}

bool RefuseDosing(const TFB& teller, int message) {
    teller.FieldChangeHook(message);
    return false;
}

}  // namespace

// False: refused, and nothing has changed.
bool TBasComplex::StartDosing() {
    if (DosingInProgress) return RefuseDosing(*this, xmAlreadyDosing);
    std::vector<TRawSilo*> chosen, givers;
    std::ranges::copy_if(basins, std::back_inserter(chosen), &TRawSilo::GivesDose);
    if (chosen.empty()) return RefuseDosing(*this, xmNoVertical);
    const auto receiving = std::ranges::find_if(basins, &TRawSilo::Receives);
    if (receiving == basins.end()) return RefuseDosing(*this, xmNoHorizontal);
    TRawSilo& receiver = **receiving;
    // A calculation may leave a basin out, whose valve would let slurry through all the same.
    std::ranges::copy_if(chosen, std::back_inserter(givers),
                         [](const TRawSilo* basin) { return PlannedDose(*basin) > LeastDose; });
    if (givers.empty()) return RefuseDosing(*this, xmNoDoses);
    if (!MayDose(givers, receiver)) return false;

    OpenMix(givers, receiver);
    SinkVBs = 0;
    Given = 0;
    for (TRawSilo* giver : givers) {
        SinkVBs |= giver->Bit;
        giver->VDoseReal = PlannedDose(*giver);
        giver->DosingMode = giver->UseMode;
        giver->Step = phWaiting;
    }
    for (TRawSilo* basin : chosen) basin->UseMode = umNotUsed;
    SinkCandidats = SinkVBs;
    GBLoad = receiver.Bit;
    receiver.DosingMode = std::exchange(receiver.UseMode, umNotUsed);
    receiver.Step = phBeginFilling;
    DosingInProgress = true;
    Set<&TBasComplex::LoadId>(qint32(quint32(LoadId) + 1));
    return true;
}

bool TBasComplex::MayDose(const std::vector<TRawSilo*>& givers, const TRawSilo& receiver) const {
    constexpr double leastVolume = 10;     // m³
    constexpr quint16 countedRows = 0xFF;  // towards that least volume
    double doses = 0, counted = receiver.Bit & countedRows ? receiver.SinkableVolume() : 0;
    for (const TRawSilo* giver : givers) {
        doses += PlannedDose(*giver);
        if (giver->Bit & countedRows) counted += PlannedDose(*giver);
    }
    if (counted < leastVolume) return RefuseDosing(*this, xmTooLittleSlurry);
    if (!receiver.VLVOut.Shut() || receiver.VLVOut.Jams()) return RefuseDosing(*this, xmReceiverOutletOpen);
    for (const TRawSilo* giver : givers) {
        if (!giver->VLVIn.Shut()) return RefuseDosing(*giver, smInletNotClosed);
        if (giver->VLVOut.Passes()) return RefuseDosing(*giver, smOutletNotClosed);
    }
    if (receiver.LevelByVolume(receiver.Vnet + doses) <= receiver.LLB) return RefuseDosing(receiver, smTooLittleRoom);
    for (const TRawSilo* other : Basins(basHorizontal))
        if (other != &receiver && (other->VLVIn.Passes() || other->OpensInlet()))
            return RefuseDosing(receiver, smOtherInletOpen);
    return true;
}

// The mix of an earlier dosing is still there when it waits for an analysis.
void TBasComplex::OpenMix(const std::vector<TRawSilo*>& givers, TRawSilo& receiver) {
    TBasInfos& mix = receiver.Mix;
    for (const TRawSilo* giver : givers)  // what it gave earlier is known by now, or it could not give again
        if (TBasInfo* earlier = mix.FindByBasin(giver)) earlier->Basin = nullptr;

    receiver.OpenBook();
    if (!mix.FindByBasin(&receiver))
        mix.Items.push_back({&receiver, receiver.Slurry(), receiver.SinkableVolume(), receiver.AnalysisLost(), true});
    receiver.Ready &= quint8(~rdAllAnalyses);
    receiver.KeepField(TRawSilo::FieldNo<&TRawSilo::Ready>());
    receiver.DestSilo = receiver.GlobalId();
    receiver.DateStart = CachedNowText();
    for (TRawSilo* giver : givers) {
        const bool inAdvance = giver->AdvSinkState == advMarked;
        if (inAdvance && giver->UseMode == umFull) giver->VDose = giver->Vnet;
        giver->DestSilo = receiver.GlobalId();
        giver->OpenBook();
        mix.Items.push_back({giver, giver->Slurry(), 0, inAdvance, false});
    }
}

// The givers drain in the order of their rows. One that goes into repair reports its dose out of turn: that sends no
// second one, and none before the receiver is open.
void TBasComplex::DrainNext() {
    const TRawSilo* receiver = BasinByBit(GBLoad);
    const auto next = std::ranges::find_if(
        basins, [](const TRawSilo* basin) { return basin->BasType == basVertical && basin->Locked(); });
    if (!receiver || receiver->Step != phFilling || next == basins.end() || (*next)->Step != phWaiting) return;
    (*next)->Step = phBeginDraining;
    (*next)->DateStart = CachedNowText();
}

void TBasComplex::DoseDrained(TRawSilo& basin) {
    Raise(vmDoseDrained);
    SinkCandidats &= quint16(~basin.Bit);
    if (TBasInfo* dose = RunningDose(basin)) {
        dose->Prepared = true;
        constexpr double nothing = 1;  // m³, as exactly as a meter tells
        if (!dose->Selected || dose->Volume > nothing) return;
        dose->Selected = false;  // interrupted before it has run: no analysis is awaited
        basin.AdvSinkState = advNone;
    }
}

TBasInfo* TBasComplex::RunningDose(const TRawSilo& basin) const {
    TRawSilo* receiver = BasinByBit(GBLoad);
    return receiver ? receiver->Mix.FindByBasin(&basin) : nullptr;
}

void TBasComplex::InterruptDosing() {
    if (!DosingInProgress) return FieldChangeHook(xmNotDosing);
    for (TRawSilo* basin : Basins(basVertical))
        if (basin->Locked()) basin->Step = phCloseOutlet;
}

void TBasComplex::EndDosing() {
    TRawSilo* receiver = BasinByBit(std::exchange(GBLoad, 0));
    SinkVBs = 0;
    DosingInProgress = false;
    DosingFinished = true;
    if (!receiver) return;
    receiver->BookDose(CachedNowText());
    receiver->DosingMode = umNotUsed;
    receiver->KnowLevel();
    if (receiver->Mix.AwaitsAnalyses()) return receiver->FieldChangeHook(smDosedAwaitingAnalyses);
    Assert(receiver->Mix.AllPrepared(), u"Количество подготовленых элементов не равно общему количеству элементов"_s);
    receiver->TakeMixture();
    receiver->MarkAnalysesComplete();
    receiver->FieldChangeHook(smDosed);
}

void TBasComplex::FixAnalyses(TRawSilo& basin) {
    if (!basin.HoldsSlurry()) return;
    if (basin.BasType == basHorizontal && DosingInProgress) return basin.FieldChangeHook(smDosingRuns);
    basin.MarkAnalysesComplete();
    if (basin.BasType == basVertical) BookLateAnalysis(basin);
    if (basin.BasType != basHorizontal) return;
    // The receiver's own analysis replaces all that its mix has waited for.
    for (const TBasInfo& item : std::exchange(basin.Mix, {}).Items)
        if (item.Basin && item.Selected) item.Basin->AdvSinkState = advNone;
    basin.WrongGBOpening = false;
}

// A dose takes the analysis that it awaits, and while it runs also one that corrects its own. Any other belongs to what
// has been filled in since.
void TBasComplex::BookLateAnalysis(TRawSilo& vertical) {
    for (TRawSilo* receiver : Basins(basHorizontal)) {
        TBasInfo* dose = receiver->Mix.FindByBasin(&vertical);
        if (!dose || (dose->Prepared && !dose->Selected)) continue;
        dose->Slurry = vertical.Slurry();
        if (!std::exchange(dose->Selected, false)) return;
        vertical.FieldChangeHook(smAdvanceBooked);
        vertical.Ready = 0;  // that analysis was of slurry that has left
        if (receiver->Locked() || receiver->Mix.AwaitsAnalyses()) return;
        receiver->TakeMixture();
        receiver->MarkAnalysesComplete();
        return;
    }
}
