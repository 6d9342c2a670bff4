#include "blocks/cement/manager/basin_manager.h"

#include <algorithm>

#include "base/log.h"
#include "blocks/cement/basins/tech_card.h"
#include "blocks/cement/manager/basin_kinds.h"
#include "blocks/cement/manager/work_basin.h"
#include "blocks/cement/operator_inputs.h"
#include "blocks/data/containers.h"
#include "blocks/operator/inputs.h"
#include "blocks/operator/menus.h"
#include "engine/naming.h"
#include "engine/project.h"

namespace {

template <class T>
std::vector<T*> ProjectBlocksOf(TProject* project) {
    std::vector<T*> found;
    if (!project) return found;
    project->ForEachFB([&](TFB& fb) {
        if (auto* typed = dynamic_cast<T*>(&fb)) found.push_back(typed);
    });
    return found;
}

}  // namespace

// ── Life ────────────────────────────────────────────────────────────────────────────────────────────────────────────

void TSiloComplex::InitRefs() {
    TAgr::InitRefs();
    AcceptTable(DosesAgr, RefNo<&TSiloComplex::DosesAgr>(), TFBTabStr::StaticInfo().Key);
    AcceptTable(CardsAgr, RefNo<&TSiloComplex::CardsAgr>(), kyTechCard);
    basins.clear();
    std::ranges::copy_if(Places, std::back_inserter(basins), [](const TSilo* basin) { return basin; });
    rows.assign(basins.begin(), basins.end());
}

void TSiloComplex::AcceptTable(TTableAgr*& table, int ref, TFBKey rowType) {
    if (table && table->Is(TTableAgr::StaticInfo().Key)) {
        table->CollectRows();  // it may stand later in the project
        if (!table->Rows().empty() && table->Rows().front()->Is(rowType)) return;
    }
    table = nullptr;
    // Before the start the table may still be in the making. Afterwards the project check shall miss it.
    if (started) Refs[size_t(ref - 1)] = {};
}

void TSiloComplex::Start() {
    started = true;
    InitRefs();
    TAgr::Start();
    SampleNameLock = true;
}

void TSiloComplex::FieldWritten(int n) {
    TTableAgr::FieldWritten(n);
    if (IsField<&TSiloComplex::CalcId>(n) && !IsWorkingCopy())
        for (TSiloComplex* manager : ProjectBlocksOf<TSiloComplex>(Project())) manager->CalcId = CalcId;
}

QString TSiloComplex::CheckConfig() {
    const auto isWorking = [](const TSilo* basin) { return dynamic_cast<const TWrkSilo*>(basin) != nullptr; };
    if (!DosesAgr || std::ssize(DosesAgr->Rows()) == std::ranges::count_if(Places, isWorking)) return {};
    return JoinLines(Project()->GetFullFBName(this),
                     Format(u"Количество строк дозировок %s не,соответствует количеству рабочих бассейнов.",
                            Project()->GetFullFBName(DosesAgr)));
}

// ── The cycle ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TSiloComplex::Serve() {
    if (!std::exchange(Ok, true)) return SetUp();
    const qint64 begun = GetHiResCounter();
    FollowActiveRow();
    TakeTypedValues();

    NoCorBas = NoVBas = NoAvailVolume = NoAvailWrkBas = 0;
    CalcFinished = false;
    CalcResult = 0;
    if (TakeEdited(AvgBtn)) Average();
    if (TakeEdited(CalcBtn)) CalculateVariant();

    if (TakeEdited(SimLabXBtn) && LabX) SimulateLaboratory();
    OnWrongName = OnHandAN = false;
    if (LabX && LabX->OnAnalysArrived) TakeLabResult();
    if (TakeEdited(NameSample)) TakeTypedSample();
    if (TakeEdited(BtnAccept) && curSilo) AcceptProperties();

    if (const qint32 ms = HiResElapsedMs(begun); ms > 1)
        LogMessageFmt(llError, u"TFb.Serve: время выполения %d мсек ( %s)", ms, DescribeFB(this));
    TAgr::Serve();
}

void TSiloComplex::SetUp() {
    if (CalcTypeMenu) CalcTypeMenu->Chs = 1;
    // A manager that is new in the project goes on where the others are.
    for (const TSiloComplex* manager : ProjectBlocksOf<TSiloComplex>(Project()))
        CalcId = std::max(CalcId, manager->CalcId);
}

void TSiloComplex::FollowActiveRow() {
    curSilo = iRow >= 1 && iRow <= basins.size() ? basins[iRow - 1u] : nullptr;
    SiloName = curSilo ? curSilo->Name() : QString();
    CurSiloIdent = curSilo ? curSilo->GlobalId() : -1;
    if (std::exchange(lastRow, iRow) == iRow || !curSilo || !curSilo->Is(kyVertSilo)) return;
    // A dose that has just been typed is newer than the basin's.
    if (const TFBInpFP* input = curSilo->InpVDose; input && !input->InputPending() && !input->Edited)
        curSilo->ShowInDoseInput(curSilo->VDose);
}

// Level and volume hold at once; the others wait in their inputs for a button or a sample.
void TSiloComplex::TakeTypedValues() {
    for (TFBInpFP* input : {WetIn, DensIn, FrIn, FabIn}) TakeEdited(input);
    for (TFBInpFP* input : OxideIn) TakeEdited(input);
    if (TakeEdited(CurLev) && curSilo) TakeMeasurement(*CurLev, curSilo->LCur, curSilo->HBas, &TSilo::SetLevel);
    if (TakeEdited(CurVol) && curSilo) TakeMeasurement(*CurVol, curSilo->Vnet, curSilo->VolumeAt(0), &TSilo::SetVolume);
}

// What cannot be in the basin is refused, and the input shows again what is. One that exists only as data has no
// bounds.
void TSiloComplex::TakeMeasurement(TFBInpFP& input, float known, double most, void (TSilo::*store)(float)) {
    constexpr double rounding = 1.001;
    const bool hasShape = curSilo->VolumeAt(0) > 0;
    if (input.EdVal >= 0 && (!hasShape || input.EdVal <= most * rounding)) {
        for (TSilo* cell : curSilo->Ring()) (cell->*store)(input.EdVal);
    } else {
        LogMessageFmt(llWarning, u"Введенный уровень или объем вне бассейна %s", curSilo->Name());
        input.EdVal = known;
    }
}

void TSiloComplex::AcceptProperties() {
    for (TSilo* cell : curSilo->Ring()) {
        if (WetIn) StoreIfFinite(cell->Wet, WetIn->EdVal);
        if (DensIn) StoreIfFinite(cell->Dens, DensIn->EdVal);
        if (FrIn) StoreIfFinite(cell->CurFR, FrIn->EdVal);
        if (FabIn) StoreIfFinite(cell->CurFAB, FabIn->EdVal);
    }
}

// ── For the basins ──────────────────────────────────────────────────────────────────────────────────────────────────

std::vector<TSilo*> TSiloComplex::AllBasins() const {
    return ProjectBlocksOf<TSilo>(Project());
}

TFB* TSiloComplex::DoseRowOf(const TSilo& working) const {
    return DosesAgr ? dynamic_cast<TFBTabStr*>(DosesAgr->MemberByName(working.Name())) : nullptr;
}

void ClearDoseRow(TFB& row) {
    for (int n = 1; n <= row.OwnFieldCount; ++n)
        if (const TTarget dose = row.Field(n); dose.Value && dose.Storage == fdtFloat)
            *static_cast<float*>(dose.Value) = 0;
}

void TSiloComplex::ClearSelections() {
    Assert(CplxType <= cxPortion, u"Неизвестный тип менеджера бассейнов"_s);
    for (TSilo* basin : basins) {
        auto* vertical = dynamic_cast<TVertSilo*>(basin);
        if (CplxType == cxPortion) basin->UseMode = umNotUsed;
        if (CplxType == cxFlow && vertical) vertical->FlowSelected = false;
        if (CplxType == cxBatching && vertical) vertical->FurSelected = false;
        basin->UpdateStatus();
    }
}

TDateTime TSiloComplex::PlantTime() {
    const TDateTime told = ServerTime;
    return told != 0 ? told : CachedNow();
}
