#include "blocks/cement/basins/basin_complex.h"

#include <bit>

#include "base/arithmetic.h"
#include "base/format.h"
#include "base/log.h"
#include "base/pattern.h"
#include "base/shift_list.h"
#include "blocks/cement/basins/mechanism.h"
#include "blocks/cement/basins/tech_card.h"
#include "blocks/cement/built_in_members.h"
#include "blocks/cement/mixing_libraries.h"
#include "blocks/operator/inputs.h"
#include "blocks/operator/menus.h"
#include "engine/project.h"

namespace {

// When the clock last showed this time of day.
QString LastBoundaryText(double timeOfDay, TDateTime now) {
    const TDateTime today = std::floor(now) + (timeOfDay - std::floor(timeOfDay));
    return FormatDateTime(u"dd.mm.yyyy hh:nn:ss", today > now ? today - 1 : today);
}

quint16 BitOfPlace(size_t place) {
    return place < 16 ? quint16(1 << place) : 0;
}

}  // namespace

// ── Life ────────────────────────────────────────────────────────────────────────────────────────────────────────────

void TBasComplex::InitRefs() {
    TTableAgr::InitRefs();
    if (started) DropWrongTables();
    BindBasins();
    WireInputs();
}

void TBasComplex::BindBasins() {
    std::vector<TRawSilo*> found;
    for (TFB* row : rows)
        if (auto* basin = dynamic_cast<TRawSilo*>(row)) found.push_back(basin);
    if (std::exchange(basins, found) != found) MoveBitsWithBasins();
    for (size_t i = 0; i < basins.size(); ++i) {
        basins[i]->Complex = this;
        basins[i]->Bit = BitOfPlace(i);
    }
}

// A bit says only in which row its basin stands. The basins still bear those of their former rows.
void TBasComplex::MoveBitsWithBasins() {
    const auto move = [this](quint16& mask) {
        const quint16 before = std::exchange(mask, 0);
        for (size_t i = 0; i < basins.size(); ++i)
            if (before & basins[i]->Bit) mask |= BitOfPlace(i);
    };
    const auto participants = [this] { return std::popcount(quint16(GBLoad | SinkCandidats)); };
    const int participantsBefore = participants();
    for (quint16* mask : {&AVBH, &GBLoad, &SinkVBs, &SinkCandidats}) move(*mask);
    std::ranges::for_each(requests, move);
    for (TRawSilo* basin : basins) basin->Mix.ForgetAllBut(basins);

    if (!DosingInProgress || participants() == participantsBefore) return;
    InterruptDosing();
    Raise(vmDoseDrained);  // the one that is gone may have been the last to report
}

void TBasComplex::DropWrongTables() {
    constexpr quint16 doseRowType = 2;
    const auto keepIfOf = [](TTableAgr*& table, quint16 rowType) {
        if (!table) return;
        table->CollectRows();  // it may stand later in the project
        if (table->Rows().empty() || table->Rows()[0]->Type != rowType) table = nullptr;
    };
    keepIfOf(TechCards, kyTechCard.Type);
    keepIfOf(DoseSet, doseRowType);
}

void TBasComplex::Start() {
    TTableAgr::Start();
    started = true;
    DropWrongTables();
    BindBasins();
    WireInputs();

    if (TFBMenuDin* cards = BuiltInMember<TFBMenuDin>(*this, cxEdTK)) cards->Chs = TechCardIndex;
    if (TFBInpStr* sample = BuiltInMember<TFBInpStr>(*this, cxNameAn)) sample->EdVal.clear();
    for (int slot = 0; slot < DoseInputCount; ++slot) Show(cxFirstDose + slot, 0);
    if (!basins.empty()) {
        iRow = 1;
        Show(cxEdHm, basins[0]->LCur);
        Show(cxDeadRestInp, basins[0]->VO);
    }
    Pumps = Mills = 0;
    VMills = 0;
    SinkVBs = 0;
    requests = {};
    InpAcsHand = InpAcsVdoses = InpAcsTK = HandOxidInput = Tst = false;
    InpAcsNameAn = InpAcsOxids = true;
    for (const int n : {FieldNo<&TBasComplex::InpAcsOxids>(), FieldNo<&TBasComplex::HandOxidInput>()})
        States[size_t(n - 1)].Archive = true;  // whatever the project says
}

std::optional<QStringList> TBasComplex::ChoiceRows(int n) const {
    if (!IsField<&TBasComplex::TechCardIndex>(n)) return {};
    return TechCards ? TechCards->RowPaths() : QStringList();
}

void TBasComplex::Done() {
    calcThread.reset();
    basins.clear();
    TTableAgr::Done();
}

// ── The cycle ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TBasComplex::Serve() {
    if (!Ok) {
        if (!SetUp()) FieldChangeHook(xmCannotWork);
        Ok = true;
        return;
    }
    // A fault of the complex must not stop the basins, one of which may have to close a valve.
    if (library) Guarded(u"TBasComplex.Serve", this, [this] { ServeOwnWork(); });
    WireInputs();
    TTableAgr::Serve();
}

// An agitator among at most thirteen basins also leaves room for no more than twelve vertical ones.
bool TBasComplex::SetUp() {
    const bool hasAgitator = !Basins(basAgitator).empty();
    if (!hasAgitator) LogMessage(u"Неопределен бассейн-агитатор"_s, llError);
    if (!hasAgitator || basins.size() > PoolCount) return false;
    library = LoadMixing();
    if (library && !OfferPools(*library, MakeJob())) library.reset();
    return library.has_value();
}

void TBasComplex::ServeOwnWork() {
    DosingFinished = false;
    if (const TMechSt* pump = BuiltInMember<TMechSt>(*this, cxHP307)) StatPumpGBA = pump->XT;
    FollowActiveRow();
    if (std::exchange(NewAnalys, false)) InpAcsNameAn = InpAcsOxids = false;
    nFillVBs = qint32(std::ranges::count_if(Basins(basVertical), [](const TRawSilo* basin) {
        return basin->VLVIn.Open() && !basin->VLVIn.Moving() && basin->VLVIn.Unit->Mode != umNotReady;
    }));
    FollowShifts();
    TakeInputs();
    if (!TakeEvents()) return;
    DispatchCalculations();
    RefreshInputs();
}

void TBasComplex::FollowActiveRow() {
    if (std::exchange(editedRow, iRow) == iRow) return;
    const TRawSilo& basin = EditedRow();
    if (!basin.HoldsSlurry()) return;
    Show(cxEdHm, basin.LCur);
    Show(cxEdInpVOL, basin.SinkableVolume());
    Show(cxDeadRestInp, basin.VO);
}

void TBasComplex::FollowShifts() {
    const TShiftList* shifts = Project()->Shifts;
    if (!shifts) return;
    if (std::exchange(shiftClosed, false))
        for (TRawSilo* basin : basins) basin->OpenShift();
    const bool ends = ProjectState().ShiftEnd, begins = ProjectState().ShiftBegin;
    if (!ends && !begins) return;

    constexpr double halfSecond = 0.5 / 86400;  // the boundary itself would belong to both shifts
    const TDateTime now = CachedNow() + halfSecond;
    if (const int previous = shifts->PreviousShiftIndex(now); ends && previous >= 0) {
        ShiftEndDateTime = LastBoundaryText(shifts->GetShift(previous).End, now);
        for (TRawSilo* basin : basins) basin->CloseShift(ShiftEndDateTime);
        shiftClosed = true;
    }
    if (const TShift* current = shifts->FindShift(now); begins && current) {
        ShiftStartDateTime = LastBoundaryText(current->Begin, now);
        if (!ends)
            for (TRawSilo* basin : basins) basin->CloseShift(ShiftStartDateTime);
        shiftClosed = true;
    }
}

// What has just been entered is left alone: its event comes only in the cycle after the input has taken it.
void TBasComplex::RefreshInputs() {
    TFBMenuDin* cards = BuiltInMember<TFBMenuDin>(*this, cxEdTK);
    if (cards && cards->Chs != TechCardIndex && !cards->InputPending()) cards->Set<&TFBMenuDin::Chs>(TechCardIndex);
    const TRawSilo* basin = BasinOfRow(editedRow);
    if (!SecondFlag() || !basin || basin->IsLA) return;
    const auto follow = [this](int member, float value) {
        const TFBInpFP* input = BuiltInMember<TFBInpFP>(*this, member);
        if (input && !input->InputPending()) Show(member, value);
    };
    follow(cxEdInpVOL, basin->SinkableVolume());
    follow(cxEdHm, basin->LCur);
}

// ── Basins and inputs ───────────────────────────────────────────────────────────────────────────────────────────────

TRawSilo* TBasComplex::BasinOfRow(int row) const {
    return row > 0 && row <= int(basins.size()) ? basins[size_t(row - 1)] : nullptr;
}

TRawSilo* TBasComplex::BasinByBit(quint16 bit) const {
    const auto found = std::ranges::find(basins, bit, &TRawSilo::Bit);
    return bit && found != basins.end() ? *found : nullptr;
}

TRawSilo& TBasComplex::EditedRow() const {
    TRawSilo* basin = BasinOfRow(editedRow);
    Assert(basin, Format(u"В комплексе бассейнов нет строки %d", editedRow));
    return *basin;
}

float TBasComplex::Entered(int member) const {
    const TFBInpFP* input = BuiltInMember<TFBInpFP>(*this, member);
    Assert(input, Format(u"ФБ %d комплекса бассейнов должен быть вводом вещественного значения", member));
    return Narrow<float>(input->EdVal);
}

void TBasComplex::Show(int member, float value) {
    if (TFBInpFP* input = BuiltInMember<TFBInpFP>(*this, member)) input->EdVal = value;
}

int TBasComplex::ChosenCalculation() const {
    const TFBMenuSt* menu = BuiltInMember<TFBMenuSt>(*this, cxOPMenu);
    return menu ? menu->Chs : 0;
}

void TBasComplex::ShowDose(const TRawSilo& basin, float dose) {
    for (int slot = 0; const TRawSilo* vertical : Basins(basVertical)) {
        if (vertical == &basin && slot < DoseInputCount) Show(cxFirstDose + slot, dose);
        ++slot;
    }
}

void TBasComplex::Request(TComplexEvent event, const TRawSilo& basin) {
    requests[event] |= basin.Bit;
    Raise(event);
}

bool TBasComplex::TakesDoses() const {
    return std::ranges::any_of(Basins(basHorizontal), [](const TRawSilo* basin) { return basin->VLVIn.Open(); });
}

double TBasComplex::HorizontalInflow() const {
    double rate = 0;
    for (const TRawSilo* basin : Basins(basVertical))
        if (basin->VLVOut.Open() && basin->Vnet > basin->VO) rate += basin->DVSink;
    return rate;
}

double TBasComplex::AgitatorInflow() const {
    double rate = 0;
    for (const TRawSilo* basin : Basins(basHorizontal))
        if (basin->VLVOut.Open() && basin->Vnet > basin->VO) rate += basin->DVSink;
    return rate;
}
