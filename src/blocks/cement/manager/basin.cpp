#include "blocks/cement/manager/basin.h"

#include "base/format.h"
#include "base/pattern.h"
#include "base/scoped.h"
#include "blocks/cement/id_field.h"
#include "blocks/cement/manager/basin_manager.h"
#include "blocks/cement/operator_inputs.h"
#include "blocks/operator/inputs.h"
#include "engine/project.h"

// ── Rows ────────────────────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TSilo::Describe() {
    TFieldRow ident = GlobalIdField<&TSilo::Ident>(u"Идентификатор бассейна(GlobalID)"_s);
    ident.Name = u"Ident"_s, ident.DataType = dtComputed;
    return {{fkCement, 0},
            fbNoFlags,
            {F<&TSilo::StatStr>(u"StatStr"_s, u"Статуса бассейна в таблице"_s, dtStatus),
             F<&TSilo::LCur>(u"LCur"_s, u"Верифицированное значение пустоты"_s, dtSavedStatus),
             F<&TSilo::Vnet>(u"Vnet"_s, u"Объем шлама(куб.м.)"_s, dtSavedStatus),
             F<&TSilo::Vmax>(u"Vmax"_s, u"Допустимый объем заполнения(куб.м.)"_s, dtSavedStatus),
             F<&TSilo::VMinSink>(u"VMinSink"_s, u"Минимальный объем для слива(куб.м.)"_s, dtTuning),
             F<&TSilo::Wet>(u"Wet"_s, u"Влажность материала"_s, dtSavedStatus),
             F<&TSilo::Dens>(u"Dens"_s, u"Плотность материала"_s, dtSavedStatus),
             F<&TSilo::Ca>(u"Ca"_s, u"Процентное содержание кальция(Ca) в шламе"_s, dtSavedStatus),
             F<&TSilo::Fe>(u"Fe"_s, u"Процентное содержание железа(Fe) в шламе"_s, dtSavedStatus),
             F<&TSilo::Si>(u"Si"_s, u"Процентное содержание кремния(Si) в шламе"_s, dtSavedStatus),
             F<&TSilo::Al>(u"Al"_s, u"Процентное содержание алюминия(Al) в шламе"_s, dtSavedStatus),
             F<&TSilo::Mg>(u"Mg"_s, u"Процентное содержание  магния (Mg) в шламе"_s, dtSavedStatus),
             F<&TSilo::S>(u"S"_s, u"Процентное содержание  серы(S) в шламе"_s, dtSavedStatus),
             F<&TSilo::K>(u"K"_s, u"Процентное содержание  калия (K) в шламе"_s, dtSavedStatus),
             F<&TSilo::KH>(u"KH"_s, u"Коэффициент насыщения"_s, dtSavedStatus),
             F<&TSilo::P>(u"P"_s, u"Глиноземный модуль"_s, dtSavedStatus),
             F<&TSilo::N>(u"N"_s, u"Силикатный модуль"_s, dtSavedStatus),
             F<&TSilo::VDose>(u"VDose"_s, u"Объем шлама, аргумент в задаче расчета смеси,куб.м."_s, dtSavedStatus),
             F<&TSilo::HBas>(u"HBas"_s, u"Полная высота бассейна"_s, dtTuning),
             F<&TSilo::DCell>(u"DCell"_s, u"Диаметр бассейна"_s, dtTuning),
             F<&TSilo::LayOutOrder>(u"LayOutOrder"_s, u"Порядок расположения"_s, dtEditor),
             F<&TSilo::LabXName>(u"LabXName"_s, u"Имя образца бассейна в лаборатории"_s, dtEditor),
             F<&TSilo::LLB>(u"LLB"_s, u"Минимально допустимая пустота(Уровень установки ДД ВГ загрузки)"_s, dtTuning),
             F<&TSilo::VDead>(u"VDead"_s, u"Оценочный объем мертвого остатка"_s, dtTuning),
             F<&TSilo::MinX>(u"MinX"_s, u"Настройка минимального содержания компонента в смеси"_s, dtTuning),
             F<&TSilo::MaxX>(u"MaxX"_s, u"Настройка максимального содержания компонента в смеси"_s, dtTuning),
             F<&TSilo::Repair>(u"Repair"_s, u"Признак ремонта"_s, dtTuning),
             F<&TSilo::LabXClbr>(u"LabXClbr"_s, u"Текущее значение калибровки"_s, dtSavedStatus),
             ident,
             F<&TSilo::CurFR>(u"CurFR"_s, u"Тонкость помола"_s, dtSavedStatus),
             F<&TSilo::CurFAB>(u"CurFAB"_s, u"Растекаемость"_s, dtSavedStatus),
             F<&TSilo::IsMember>(u"IsMember"_s, u"Признак участия"_s, dtStatus)}};
}

TRefRow TSilo::ComplexRef() {
    return R<&TSilo::Complex>(rkFB, u"SiloComplex"_s, u"Ссылка на комплекс бассейнов"_s, acRequired)
        .Target(kySiloComplex);
}

TRefRow TSilo::ShadowRef() {
    return R<&TSilo::Shadow>(rkFB, u"Shadow"_s, u"Ссылка на родственный бассейн"_s, acOptional).Target(grBasins);
}

TRefRow TSilo::DoseInputRef() {
    return R<&TSilo::InpVDose>(rkFB, u"InpVDose"_s, u"Ввод значения дозировки"_s, acOptional)
        .Target(TFBInpFP::StaticInfo().Key);
}

std::span<const TTableColumn> TSilo::GetTableRef() const {
    static const std::vector<TTableColumn> columns = [] {
        constexpr quint32 white = 0xFFFFFF;
        std::vector<TTableColumn> list;
        const auto add = [&](int first, int last) {
            for (int n = first; n <= last; ++n) list.push_back({quint8(n), StaticInfo().Field(n)->Name, {}, white});
        };
        add(FieldNo<&TSilo::StatStr>(), FieldNo<&TSilo::Vnet>());
        add(FieldNo<&TSilo::Wet>(), FieldNo<&TSilo::VDose>());
        return list;
    }();
    return columns;
}

QString TSilo::ValueName(int n, const TFieldValue& value) const {
    if (n < FieldNo<&TSilo::Wet>() || n > FieldNo<&TSilo::VDose>()) return TSlurryFB::ValueName(n, value);
    return FormatFloat(u"0.##", value.Number());
}

// ── The ring ────────────────────────────────────────────────────────────────────────────────────────────────────────

QVarLengthArray<TSilo*, 8> TSilo::Ring() {
    QVarLengthArray<TSilo*, 8> ring;
    for (TSilo* cell = this; cell && !ring.contains(cell); cell = cell->Shadow) ring.append(cell);
    return ring;
}

bool TSilo::ShadowRingClosed() const {
    return !Shadow || Shadow->Ring().back()->Shadow == Shadow;
}

QString TSilo::CheckConfig() {
    if (ShadowRingClosed()) return {};
    return Format(u"%s ссылка на родственный бассейн не образует кольцо", Project()->GetFullFBName(Shadow));
}

bool TSilo::IsShared(int n) const {
    const TDataType type = FieldDataType(n);
    const bool shared = (type >= dtEditor && type <= dtTuningSU) || (type >= dtSetPoint && type <= dtComputed) ||
                        (type >= dtStatus && type <= dtAlarmSU);
    return shared && !IsField<&TSilo::MinX, &TSilo::MaxX>(n);
}

bool TSilo::Accepts(int n, TFieldValue& value) {
    const bool isShare = value.Number() >= 0 && value.Number() <= 1;
    if (IsField<&TSilo::MinX>(n) && !isShare) value = TFieldValue::Of(fdtFloat, 0);
    if (IsField<&TSilo::MaxX>(n) && !isShare) value = TFieldValue::Of(fdtFloat, 1);
    return TSlurryFB::Accepts(n, value);
}

void TSilo::FieldWritten(int n) {
    TSlurryFB::FieldWritten(n);
    if (IsField<&TSilo::LLB>(n)) FindVmax(LLB);
    // The references of a working copy lead to the living basins.
    if (fromRing || IsWorkingCopy() || !IsShared(n)) return;
    // Behind the common fields the same number may mean another thing in a basin of another kind.
    const TTarget own = Field(n);
    for (TSilo* cell : Ring()) {
        const TFieldInfo* info = cell->FldInfoByIndex(n);
        if (cell == this || !info || info->Name != own.Info->Name || info->Storage != own.Storage) continue;
        const TScoped handed(cell->fromRing, true);
        cell->SetFieldValue(n, TFieldValue::Read(own.Storage, own.Value));
    }
}

// ── Contents ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TSilo::FindVmax(float leastEmptiness) {
    if (std::isfinite(leastEmptiness)) StoreIfFinite(Vmax, VolumeAt(leastEmptiness));
}

void TSilo::SetVolume(float volume) {
    WriteLevelAndVolume(LevelByVolume(volume), volume);
}

void TSilo::SetLevel(float emptiness) {
    WriteLevelAndVolume(emptiness, VolumeAt(emptiness));
}

void TSilo::WriteLevelAndVolume(double emptiness, double volume) {
    const auto level = float(emptiness), held = float(volume);
    if (!std::isfinite(level) || !std::isfinite(held)) return;
    Set<&TSilo::LCur>(level);
    Set<&TSilo::Vnet>(held);
}

void TSilo::WriteSlurry(const TSlurry& slurry) {
    SetSlurry(slurry);
    for (int n = FieldNo<&TSilo::Wet>(); n <= FieldNo<&TSilo::N>(); ++n)
        SetFieldValue(n, TFieldValue::Read(fdtFloat, FieldAddr(n)));
}

void TSilo::TakeTypedDose() {
    if (TakeEdited(InpVDose)) StoreIfFinite(VDose, InpVDose->EdVal);
}

// A write to the field would count as typed, and come back in the next cycle as the basin's dose.
void TSilo::ShowInDoseInput(float dose) {
    if (InpVDose) InpVDose->EdVal = dose;
}

// ── The row in the manager's table ──────────────────────────────────────────────────────────────────────────────────

QString TSilo::CommandList(TCommandListKind kind) const {
    return kind == cmdTable ? TableCommands() : TSlurryFB::CommandList(kind);
}

void TSilo::ExecCommand(int n) {
    if (IsField<&TFBObj::Command>(n) && Command < 0) TableCommand(Command & 0xFF);
}

void TSilo::SetUseMode(TUseMode mode) {
    UseMode = mode;
    UpdateMenu();
    UpdateStatus();
}

void TSilo::UpdateStatus() {
    SetStatusChar(0, u" %#&"[UseMode]);
}

void TSilo::SetStatusChar(int place, QChar c) {
    if (StatStr.size() <= place) StatStr.resize(place + 1, u' ');
    StatStr[place] = c;
}

void TSilo::OfferTableCommands(std::initializer_list<bool> offered) {
    for (int bit = 0; const bool on : offered) {
        MenuMaskTabl = quint16((MenuMaskTabl & ~(1 << bit)) | on << bit);
        ++bit;
    }
}
