// The calculations of the basin manager: which basins are the arguments in each mode, and where the answer goes. The
// library sees only what can move, so a basin's dead remainder is taken off before and added again afterwards.
#include <algorithm>

#include "base/arithmetic.h"
#include "blocks/cement/basins/tech_card.h"
#include "blocks/cement/manager/basin_kinds.h"
#include "blocks/cement/manager/basin_manager.h"
#include "blocks/cement/manager/work_basin.h"
#include "blocks/cement/operator_inputs.h"
#include "blocks/operator/menus.h"

namespace {

enum TCalcTypeItem { ctOptimal = 1, ctAsTyped };

float AboveDeadRemainder(const TSilo& basin, float volume) {
    return std::max(volume - basin.VDead, 0.f);
}

// The library works the moduli out by itself.
TBlendRecord RecordOfSlurry(const TSilo& basin) {
    TBlendRecord record;
    record.SetSlurry({basin.Dens, basin.Wet, basin.Slurry().Oxides});
    return record;
}

template <class T>
T* FirstBasinIn(const std::vector<T*>& basins, TUseMode mode) {
    const auto found = std::ranges::find(basins, mode, &TSilo::UseMode);
    return found == basins.end() ? nullptr : *found;
}

}  // namespace

// ── The arguments ───────────────────────────────────────────────────────────────────────────────────────────────────

void TSiloComplex::BeginArguments(TCalcType type) {
    param = {type};
    const TFB* chosen = CardsMenu ? TableRow(CardsAgr, CardsMenu->Chs) : nullptr;
    if (const auto* card = dynamic_cast<const TBCTechCard*>(chosen)) param.TechCard = card->Record();
}

TBlendRecord& TSiloComplex::AddGiver(TSilo& basin) {
    TBlendRecord record = RecordOfSlurry(basin);
    record.UseMode = umDosed;
    record.Volume = basin.VDose;
    record.MinVolume = basin.VMinSink;
    record.AvailableVolume = AboveDeadRemainder(basin, basin.Vnet);
    record.MinX = basin.MinX, record.MaxX = basin.MaxX;
    param.Args.push_back({&basin, record});
    return param.Args.back().Data;
}

TSilo* TSiloComplex::Receiver() const {
    return FirstBasinIn(basins, umReceiver);
}

void TSiloComplex::AddReceiver(TSilo* basin) {
    if (!basin) return;
    TBlendRecord record = RecordOfSlurry(*basin);
    record.UseMode = umReceiver;
    record.Volume = AboveDeadRemainder(*basin, basin->Vnet);
    record.AvailableVolume = AboveDeadRemainder(*basin, basin->Vmax);
    record.MaxX = 1;
    param.Args.push_back({basin, record});
}

void TSiloComplex::PreparePortion() {
    const int item = CalcTypeMenu ? CalcTypeMenu->Chs : 0;
    BeginArguments(item == ctOptimal ? calcPortion : item == ctAsTyped ? calcMix : calcNone);
    for (TSilo* basin : basins) {
        if (basin->UseMode != umDosed && basin->UseMode != umFull) continue;
        TBlendRecord& record = AddGiver(*basin);
        record.UseMode = basin->UseMode;
        record.Volume = basin->UseMode == umFull ? record.AvailableVolume : std::max(basin->VDose, 0.f);
    }
    AddReceiver(Receiver());
}

void TSiloComplex::PrepareFlow() {
    BeginArguments(calcFlow);
    TSilo* receiver = Receiver();
    const float flow = receiver ? std::min(FlowClcVol, receiver->Vmax - receiver->Vnet - FlowVolTRHLD) : FlowClcVol;
    for (TVertSilo* basin : BasinsOf<TVertSilo>())
        if (basin->InFlow()) AddGiver(*basin).AvailableVolume = flow;
    AddReceiver(receiver);
}

void TSiloComplex::PrepareBatching() {
    constexpr float roomForAnything = 10000;  // m³
    BeginArguments(calcBatching);
    for (TVertSilo* basin : BasinsOf<TVertSilo>())
        if (basin->InBatching()) AddGiver(*basin).AvailableVolume = FlowClcVol;
    param.Args.push_back({nullptr, {.UseMode = umReceiver, .AvailableVolume = roomForAnything}});
}

// ── The buttons ─────────────────────────────────────────────────────────────────────────────────────────────────────

bool TSiloComplex::Calculate() {
    CalcResult = BlendCalc().Calc(param, UseFileLogging);
    CalcFinished = true;
    return CalcResult == mixDone;
}

// Mixes the first virtual dose into the receiver. Outside a flow the button only repeats the last calculation.
void TSiloComplex::Average() {
    Assert(CplxType <= cxPortion, u"Неизвестный тип менеджера бассейнов"_s);
    if (CplxType != cxFlow) return void(Calculate());

    TVirtualSilo* dose = FirstBasinIn(BasinsOf<TVirtualSilo>(), umDosed);
    TSilo* receiver = Receiver();
    BeginArguments(calcMix);
    if (dose) AddGiver(*dose).Volume = AboveDeadRemainder(*dose, dose->Vnet);
    AddReceiver(receiver);
    if (!Calculate() || !receiver) return;

    receiver->SetVolume(receiver->VDead + param.Result.Volume);
    receiver->WriteSlurry(param.Result.Slurry());
    if (dose) dose->Empty();
}

void TSiloComplex::CalculateVariant() {
    switch (CplxType) {
        case cxBatching: PrepareBatching(); break;
        case cxFlow: PrepareFlow(); break;
        case cxPortion: PreparePortion(); break;
        default: throw EAssert(u"Неизвестный тип менеджера бассейнов"_s);
    }
    const std::vector<TWrkSilo*> working = BasinsOf<TWrkSilo>();
    if (const auto free = std::ranges::find(working, false, &TWrkSilo::Variant); free == working.end()) {
        CalcResult = blendNoFreeVariant;
        CalcFinished = true;
    } else if (Calculate()) {
        StoreVariant(**free);
    }
}

void TSiloComplex::StoreVariant(TWrkSilo& working) {
    if (CplxType != cxBatching) {
        const TSilo* receiver = Receiver();
        working.Vnet = Narrow<float>(param.Result.Volume + (receiver ? receiver->VDead : 0));
    }
    working.SetSlurry(param.Result.Slurry());
    working.Variant = true;
    if (TFB* row = DoseRowOf(working)) FillDoseRow(*row);

    working.Volumes.clear();
    if (CplxType != cxPortion) return;
    for (const TSiloInfo& argument : param.Args) {
        auto& basin = static_cast<TSilo&>(*argument.Silo);
        working.Volumes.push_back({basin.GlobalId(), argument.Data});
        basin.ShowInDoseInput(basin.VDose);
    }
}

// The columns bear the names of the basins.
void TSiloComplex::FillDoseRow(TFB& row) const {
    ClearDoseRow(row);
    for (const TSiloInfo& argument : param.Args) {
        if (!argument.Silo || argument.Data.UseMode == umReceiver) continue;
        const TFieldInfo* column = row.FieldInfoByName(argument.Silo->Name());
        if (column && column->Storage == fdtFloat)
            *static_cast<float*>(row.FieldAddr(column->Number)) = argument.Data.Volume;
    }
}
