#include "blocks/cement/manager/basin_kinds.h"

#include <algorithm>
#include <numbers>

#include "base/format.h"
#include "blocks/cement/manager/basin_manager.h"
#include "blocks/cement/manager/row_ranges.h"
#include "blocks/drives/control_unit.h"

namespace {

enum TUseItem { uiNotUsed = 1, uiUsed };
enum TGiverItem { giNotUsed = 1, giFullDrain, giDose, giFlow, giBatching };

// The basins name these for the screens, and read none of them.
TRefRow HornRef() {
    return Ref(rkFB, u"PPS"_s, u"ППС"_s, acOptional).Target({fkPoint, 3});
}
TRefRow HighLevelRef() {
    return Ref(rkBool, u"SSL"_s, u"Сигнализатор ВГ загрузки"_s, acOptional);
}
TRefRow HomogeniserRef() {
    return Ref(rkFB, u"Hmg"_s, u"Устройство гомогенизации"_s, acOptional).Target(fkUlu);
}

}  // namespace

// ── Basins of the works ─────────────────────────────────────────────────────────────────────────────────────────────

TRefRow TMeteredSilo::MeterRef() {
    return R<&TMeteredSilo::HI>(rkFloat, u"HI"_s, u"Показания уровнемера"_s, acOptional);
}
TRefRow TMeteredSilo::InletRef() {
    return R<&TMeteredSilo::VLVIn>(rkFB, u"VLVIn"_s, u"Впускная задвижка"_s, acOptional).Target({fkUlu, 2});
}
TRefRow TMeteredSilo::OutletRef() {
    return R<&TMeteredSilo::VLVOut>(rkFB, u"VLVOut"_s, u"Выпускная задвижка"_s, acOptional).Target({fkUlu, 2});
}

void TMeteredSilo::Serve() {
    if (!std::exchange(Ok, true)) {
        FindVmax(LLB);  // the settings have been read since the start
        StoreIfFinite(Vnet, VolumeAt(LCur));
        UpdateStatus();
    }
    TakeTypedDose();
    if (SecondFlag()) SetLevel(HI.Or(LCur));
    UpdateMenu();
}

TFieldRow TTowerSilo::TowerField() {
    return F<&TTowerSilo::DTower>(u"DTower"_s, u"Диаметр центральной башни"_s, dtTuning);
}

double TTowerSilo::Area() const {
    return (double(DCell) * DCell - double(DTower) * DTower) * std::numbers::pi / 4;
}

double TTowerSilo::VolumeAt(double emptiness) const {
    return emptiness <= HBas ? Area() * (HBas - emptiness) : 0;
}

double TTowerSilo::LevelByVolume(double volume) const {
    return DCell > 0 && Area() != 0 ? HBas - volume / Area() : 0;
}

// ── Horizontal ──────────────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc THorSilo::Describe() {
    return {kyHorSilo,
            fbNoFlags,
            {F<&THorSilo::UsedInCalc>(u"UsedInCalc"_s, u"Признак использования в расчете."_s, dtStatus), TowerField()},
            {MeterRef(), HornRef(), HighLevelRef(), InletRef(), OutletRef(), ComplexRef(), ShadowRef(),
             SpareRef(u"Reserve3"_s), SpareRef(u"Reserve4"_s), SpareRef(u"Reserve5"_s)}};
}

void THorSilo::Serve() {
    UsedInCalc = UseMode == umReceiver;
    TTowerSilo::Serve();
}

void THorSilo::UpdateMenu() {
    const bool ringIsFree = std::ranges::all_of(Ring(), [](const TSilo* cell) { return cell->UseMode == umNotUsed; });
    OfferTableCommands({Complex && UseMode == umReceiver, Complex && ringIsFree});
}

void THorSilo::TableCommand(int item) {
    if (item == uiNotUsed) SetUseMode(umNotUsed);
    if (item != uiUsed) return;
    if (Complex)
        for (THorSilo* other : Complex->BasinsOf<THorSilo>()) other->SetUseMode(umNotUsed);
    SetUseMode(umReceiver);
}

// ── Agitator ────────────────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TAgitatorSilo::Describe() {
    const auto spare = [](int n) { return Ref(rkBool, Format(u"Reserve%d", n), Format(u"R%d", n), acOptional); };
    return {kyAgitatorSilo,
            fbNoFlags,
            {F<&TAgitatorSilo::RESERV1>(u"RESERV1"_s, u"RESERV1"_s, dtStatus), TowerField()},
            {MeterRef(), HomogeniserRef(), HighLevelRef(),
             Ref(rkBool, u"SinkStat"_s, u"Cтатус выгрузки бассейна агитатора"_s, acRequired), ComplexRef(), ShadowRef(),
             spare(3), spare(4), spare(5), spare(6)},
            {{u"Коррекция уровня"_s}}};
}

// ── Vertical ────────────────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TVertSilo::Describe() {
    return {kyVertSilo,
            fbNoFlags,
            {F<&TVertSilo::RESERV1>(u"RESERV1"_s, u"RESERV1"_s, dtStatus),
             F<&TVertSilo::HCon>(u"HCon"_s, u"Высота конуса"_s, dtTuning),
             F<&TVertSilo::DCon>(u"DCon"_s, u"Диаметр малого основания конуса"_s, dtTuning),
             F<&TVertSilo::IsDefArg>(u"IsDefArg"_s, u"Всегда использовать в поточной корректировке"_s, dtEditor),
             F<&TVertSilo::IsDefArgFur>(u"IsDefArgFur"_s, u"Всегда использовать при шихтовке"_s, dtEditor),
             F<&TVertSilo::SinkSpeed>(u"SinkSpeed"_s, u"Модельная скорость слива(М3\\час)"_s, dtTuning)},
            {MeterRef(), HomogeniserRef(), HornRef(), HighLevelRef(), InletRef(), OutletRef(), DoseInputRef(),
             ComplexRef(), ShadowRef(), SpareRef(u"Reserve4"_s)}};
}

TVesselShape TVertSilo::Shape() const {
    return {.Height = HBas,
            .CylinderHeight = double(HBas) - HCon,
            .Diameter = DCell,
            .OutletDiameter = DCon,
            .LeastDiameter = 0.01};
}

bool TVertSilo::IsShared(int n) const {
    return TMeteredSilo::IsShared(n) && !IsField<&TVertSilo::IsDefArg, &TVertSilo::IsDefArgFur>(n);
}

void TVertSilo::UpdateMenu() {
    const auto in = [this](TCplxType mode) { return Complex && Complex->CplxType == mode; };
    OfferTableCommands({true, in(cxPortion) && (UseMode == umNotUsed || UseMode == umDosed),
                        in(cxPortion) && (UseMode == umNotUsed || UseMode == umFull), in(cxFlow), in(cxBatching)});
}

void TVertSilo::UpdateStatus() {
    TMeteredSilo::UpdateStatus();
    SetStatusChar(1, InFlow() ? u'Р' : u' ');
    SetStatusChar(2, InBatching() ? u'Р' : u' ');
}

void TVertSilo::TableCommand(int item) {
    if (item < giNotUsed || item > giBatching) return;
    FlowSelected = item == giFlow;
    FurSelected = item == giBatching;
    SetUseMode(item == giFullDrain ? umFull : item == giDose ? umDosed : umNotUsed);
}

// ── Virtual ─────────────────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TVirtualSilo::Describe() {
    return {kyVirtualSilo,
            fbNoFlags,
            {F<&TVirtualSilo::RESERV1>(u"RESERV1"_s, u"RESERV1"_s, dtStatus)},
            {DoseInputRef(), ComplexRef(), ShadowRef()}};
}

void TVirtualSilo::Serve() {
    if (!std::exchange(Ok, true)) return;
    TakeTypedDose();
    UpdateMenu();
}

void TVirtualSilo::UpdateMenu() {
    OfferTableCommands({UseMode == umDosed || UseMode == umFull, UseMode == umNotUsed || UseMode == umFull});
}

void TVirtualSilo::TableCommand(int item) {
    if (item == uiNotUsed || item == uiUsed) SetUseMode(item == uiUsed ? umDosed : umNotUsed);
}

void TVirtualSilo::Empty() {
    Vnet = LCur = 0;
    SetSlurry({});
    SetUseMode(umNotUsed);
}
