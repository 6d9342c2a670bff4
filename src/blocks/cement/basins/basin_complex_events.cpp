// What a basin complex does about an operator's input and about an event of its basins.
#include <bit>

#include "base/arithmetic.h"
#include "blocks/cement/basins/basin_complex.h"
#include "blocks/cement/built_in_members.h"
#include "blocks/cement/laboratory/spectrometer.h"
#include "blocks/operator/inputs.h"
#include "blocks/operator/menus.h"
#include "engine/project.h"

namespace {

constexpr double volumeSlack = 0.0001;  // m³

bool TakeEventBit(qint32& events, int bit) {
    const bool set = events >> bit & 1;
    events &= ~(1 << bit);
    return set;
}

}  // namespace

// ── The operator's inputs ───────────────────────────────────────────────────────────────────────────────────────────

void TBasComplex::TakeInputs() {
    constexpr int lastBit = 28;
    for (int input = 0; input <= lastBit && InpQuit; ++input)
        if (TakeEventBit(InpQuit, input)) TakeInput(input);
}

void TBasComplex::TakeInput(int input) {
    if (input >= inpFirstDose && input < inpFirstDose + DoseInputCount) return TakeDose(input - inpFirstDose);
    switch (input) {
        case inpNone:
        case inpValue: break;
        case inpSpectrometer:
            if (auto* lab = dynamic_cast<TFBLabX*>(Project()->FBByGlobalId(SpectrometerId))) lab->PublishAnalysis();
            break;
        case inpWetAndDensity: {
            TRawSilo& basin = EditedRow();
            std::tie(basin.Wet, basin.Dens) = std::pair(Entered(cxEdWet), Entered(cxEdDens));
            basin.Ready = quint8((basin.Ready | rdWetAndDensity) & ~rdFixed);
            break;
        }
        case inpSampleName: return TakeSample();
        case inpTechCard:
            if (const auto* cards = BuiltInMember<TFBMenuDin>(*this, cxEdTK); cards && cards->Chs != TechCardIndex)
                Set<&TBasComplex::TechCardIndex>(Narrow<quint8>(cards->Chs));
            break;
        case inpUnlockName: InpAcsNameAn = false; break;
        case inpStartDosing: return Raise(vmStartDosing);
        case inpCalculate: return Raise(vmCalcDoses);
        case inpOxidesByHand:
            HandOxidInput = true;
            InpAcsOxids = InpAcsNameAn = false;
            break;
        case inpEmptiness: return Raise(vmEmptinessEntered);
        case inpVolume: return Raise(vmVolumeEntered);
        case inpDeadRest: return Raise(vmDeadRestEntered);
        case inpForbidden: throw EAssert(u"Недопустимое событие ввода"_s);
        case inpInterruptDosing: return Raise(vmInterruptDosing);
        case inpFixAnalyses: return Raise(vmFixAnalyses);
        case inpTransferDoses: return Raise(vmTransferDoses);
        case inpTestSignal: return TestSignal();
        default: FieldChangeHook(xmUnknownInput);
    }
}

// The oxides in the inputs belong to the basin that the sample is named after.
void TBasComplex::TakeSample() {
    TFBInpStr* sample = BuiltInMember<TFBInpStr>(*this, cxNameAn);
    if (!sample) return;
    const auto named =
        std::ranges::find_if(basins, [&](const TRawSilo* b) { return SameText(b->Name(), sample->EdVal); });
    if (named == basins.end() || !(*named)->HoldsSlurry()) {
        sample->EdVal = u"??"_s;
        return;
    }
    TRawSilo& basin = **named;
    TSlurry slurry = basin.Slurry();
    for (int member = cxFirstOxide; const TOxide oxide : OxidesInFieldOrder) slurry.Oxides[oxide] = Entered(member++);
    slurry.CalcModuli();
    basin.SetSlurry(slurry);
    basin.Ready = quint8((basin.Ready | rdOxides) & ~rdFixed);
    iRow = quint16(named - basins.begin() + 1);
    HandOxidInput = false;
    InpAcsOxids = InpAcsNameAn = true;
    sample->EdVal += u" ОК"_s;
}

void TBasComplex::TakeDose(int slot) {
    for (TRawSilo* basin : Basins(basVertical) | std::views::drop(slot) | std::views::take(1)) {
        const float dose = Entered(cxFirstDose + slot);
        if (basin->SinkableVolume() + volumeSlack >= dose) {
            basin->VDose = dose;
        } else {
            basin->VDose = basin->SinkableVolume();
            Show(cxFirstDose + slot, basin->VDose);
            basin->FieldChangeHook(smDoseTooLarge);
        }
    }
}

void TBasComplex::TestSignal() {
    Tst = !Tst;
    if (TPls* signal = BuiltInMember<TPls>(*this, cxHA702); signal && !signal->Control) signal->ADir = Tst;
}

// ── The basins' events ──────────────────────────────────────────────────────────────────────────────────────────────

// False: the basins are to be served first, and the remaining events wait for the next cycle.
bool TBasComplex::TakeEvents() {
    for (int event = 0; event < ComplexEventCount && VIMs; ++event) {
        if (!TakeEventBit(VIMs, event)) continue;
        if (OnVIM) OnVIM(TComplexEvent(event));
        if (!TakeEvent(TComplexEvent(event))) return false;
    }
    return true;
}

bool TBasComplex::TakeEvent(TComplexEvent event) {
    switch (event) {
        case vmReceiverOpen: DrainNext(); break;
        case vmDoseDrained:
            if (SinkCandidats == 0) Raise(vmDosingEnds);
            DrainNext();
            break;
        case vmDosingEnds: EndDosing(); break;
        case vmCalcDoses: QueueCalculation(); break;
        case vmStartDosing: return StartDosing();
        case vmDrainHorizontal:
        case vmCloseHorizontal:
        case vmOpenFeed:
        case vmCloseFeed:
        case vmSetCandidate: TakeRequests(event); break;
        case vmEmptinessEntered:
        case vmVolumeEntered: TakeMeasurement(event); return false;
        case vmDeadRestEntered: TakeDeadRest(); break;
        case vmCloseOtherFeeds: {
            const quint16 opened = std::bit_floor(std::exchange(requests[event], 0));  // one is enough for the mills
            for (TRawSilo* basin : Basins(basVertical))
                if (basin->Bit != opened && !basin->Locked()) basin->Step = phEndFilling;
            break;
        }
        case vmChooseNextToFill: ChooseNextToFill(); break;
        case vmInterruptDosing: InterruptDosing(); break;
        case vmTransferDoses:
            for (int slot = 0; const TRawSilo* basin : Basins(basVertical)) {
                if (basin->GivesDose() && slot < DoseInputCount) TakeDose(slot);
                ++slot;
            }
            break;
        case vmFixAnalyses: FixAnalyses(EditedRow()); break;
        default: break;
    }
    return true;
}

void TBasComplex::TakeRequests(TComplexEvent event) {
    const quint16 asking = std::exchange(requests[event], 0);
    for (TRawSilo* basin : basins) {
        const bool asks = asking & basin->Bit;
        if (event == vmSetCandidate) {
            basin->CandidateFlag = asks;
            basin->PassedOver = false;
        }
        if (!asks) continue;
        // Taken out of its dose's steps, a basin would never open its inlet or close its outlet.
        if (basin->Locked()) {
            if (event == vmCloseHorizontal) basin->VLVOut.Order(false);
            continue;
        }
        if (event == vmDrainHorizontal) basin->Step = phBeginDraining;
        if (event == vmCloseHorizontal) basin->Step = phEndDraining;
        if (event == vmCloseFeed) basin->Step = phEndFilling;
        if (event == vmOpenFeed && basin->NearlyFull())
            basin->FieldChangeHook(smBasinFull);
        else if (event == vmOpenFeed)
            basin->Step = phBeginFilling;
    }
}

// What somebody has measured at the basin of the active row. A meter that is trusted knows better.
void TBasComplex::TakeMeasurement(TComplexEvent event) {
    TRawSilo& basin = EditedRow();
    if (!basin.HasValves() || basin.IsLA) return;
    const bool byLevel = event == vmEmptinessEntered;
    const float level = byLevel ? Entered(cxEdHm) : basin.LevelByVolume(Entered(cxEdInpVOL) + basin.VO);
    const float volume = byLevel ? basin.Volume(level) : Entered(cxEdInpVOL) + basin.VO;
    constexpr float slack = 0.5;  // m³
    if (!(level >= 0 && volume >= 0 && volume <= basin.Volume(0) + slack)) return basin.FieldChangeHook(smBadLevel);
    basin.CorrectLevel(level);
}

void TBasComplex::TakeDeadRest() {
    TRawSilo& basin = EditedRow();
    if (!basin.HasValves()) return;
    constexpr float slack = 1;  // m³, as exactly as the volume is known
    if (const float rest = Entered(cxDeadRestInp); rest >= 0 && rest <= basin.Vnet + slack) {
        basin.SetKept<&TRawSilo::VO>(rest);
    } else {
        basin.FieldChangeHook(smBadDeadRest);
        Show(cxDeadRestInp, basin.VO);
    }
    if (ChosenCalculation() == clctBlend && basin.UseMode == umFull) ShowDose(basin, basin.SinkableVolume());
}

// The operator's candidate, or else the emptiest of the basins that can open by themselves. One that shall give in the
// next dosing comes last.
void TBasComplex::ChooseNextToFill() {
    TRawSilo* next = nullptr;
    const auto rank = [](const TRawSilo& basin) { return std::pair(basin.UseMode == umNotUsed, basin.LCur); };
    for (TRawSilo* basin : Basins(basVertical)) {
        const bool opens = !basin->Locked() && !basin->Repair && basin->BasState == bvWaiting && basin->VLVIn &&
                           basin->VLVIn.Unit->Mode == umAuto;
        if (basin->CandidateFlag && opens && !basin->NearlyFull()) {
            next = basin;
            break;
        }
        if (basin->CandidateFlag) basin->PassOver();
        if (opens && basin->LCur > basin->LLB && (!next || rank(*basin) > rank(*next))) next = basin;
    }
    if (!next) return;
    constexpr qint64 spareTicks = 300;
    next->Step = phBeginFilling;
    NextFillTimeOut = next->VLVIn.Unit->CTm + spareTicks;
}
