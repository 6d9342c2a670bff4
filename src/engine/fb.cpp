#include "engine/fb.h"

#include <cmath>
#include <optional>

#include "base/format.h"
#include "base/log.h"
#include "base/pattern.h"
#include "base/scoped.h"
#include "engine/field_undo.h"
#include "engine/field_vector.h"
#include "engine/level.h"
#include "engine/naming.h"
#include "engine/project.h"

std::atomic<TDateTime> ServerTime{0};
TDisplayHooks DisplayHooks;
TProjectState TFB::outsideAnyProject;

const TTypeInfo& TFB::StaticInfo() {
    static const TTypeInfo none;
    return none;
}

TTypeDesc TFBObj::Describe() {
    return {{}, fbNoFlags, {F<&TFBObj::Command>(u"Command"_s, u"Команда"_s, dtCommand)}, {}};
}

void TFBDone::operator()(TFB* fb) const {
    try {
        fb->Done();
    } catch (const EError& e) {
        LogMessage(u"Удаление ФБ: "_s + e.Message, llError);  // the rest of its owner must still go
    }
    delete fb;
}

// ── Life ────────────────────────────────────────────────────────────────────────────────────────────────────────────

void TFB::Construct(TDevice* device, TFBAddr place, const TTypeInfo& info) {
    type = &info;
    Kind = info.Key.Kind, Type = info.Key.Type, Version = info.Key.Version;
    Flags = quint16(info.Flags);
    AgrNo = quint8(place.Agr), Index = quint16(place.Index);
    controller = dev = device;
    if (Project()) projectState = Project();
    devNo = device ? device->Index : 0;
    OwnFieldCount = int(info.Fields.size());
    Refs.resize(info.Refs.size());
    Constructed();
}

void TFB::InitFields() {
    if (globalId == 0 && dev) SetGlobalId(0);
    if (States.empty() && FieldCount() > 0) InitFieldStates();
    // The members that an aggregate has made by itself. An image brings their GlobalIds.
    const TAgr* agr = Project() && !Project()->Loading ? dynamic_cast<const TAgr*>(this) : nullptr;
    for (int n = 1; agr && n <= agr->FixedMemberCount(); ++n)
        if (TFB* member = agr->Member(n)) member->InitFields();
}

void TFB::InitFieldStates() {
    States.resize(size_t(FieldCount()));
    for (int n = 1; n <= FieldCount(); ++n) InitFieldState(n);
}

void TFB::NotifyFieldChange(int n) const {
    if (projectState->FieldChangeNotifier && FieldArchiveFlag(n)) projectState->FieldChangeNotifier(*this, n);
}

void TFB::FieldChangeHook(int message) const {
    if (projectState->OnFieldChange) projectState->OnFieldChange(globalId, message);
}

void TFB::InitFieldState(int n) {
    const TDataType d = FieldDataType(n);
    const bool suppressed = (HasProperty(d, dpStatusChannel) || HasProperty(d, dpAlarmChannel)) &&
                            (Flags & (fbLowerOnly | fbUpperOnly | fbLink)) == fbLowerOnly;
    TFieldState& s = States[size_t(n - 1)];
    s = {HasProperty(d, dpArchive) && !suppressed, HasProperty(d, dpTransfer) && !suppressed, AccessLevelForType(d)};
}

void TFB::Done() {
    while (!ext.empty() && Project() && Project()->ExtensionCount != 0) {
        const size_t before = ext.size();
        if (TFBVect* vector = FieldVectorOf(*Project(), ext.back().VectorId)) vector->RemoveHostElements(*this);
        if (ext.size() == before) ext.pop_back();
    }
    ext.clear();
    States.clear();
    if (InProject()) dev->Forget(*this);
    if (TProject* project = Project()) project->Release(*this);
    Refs.clear();
}

// ── Place and identity ──────────────────────────────────────────────────────────────────────────────────────────────

TProject* TFB::Project() const {
    return dev ? dev->OwnerProject() : nullptr;
}
TAgr* TFB::Aggregate() const {
    return dev ? dev->Agr(AgrNo) : nullptr;
}
bool TFB::InProject() const {
    return Project() && globalId && Project()->FBByGlobalId(globalId) == this;
}

void TFB::SetGlobalId(quint16 id) {
    if (TProject* project = Project())
        project->Register(*this, id);
    else
        globalId = id;
}

TFBAddr TFB::AddrAs(TFBAddr form, int field) const {
    return form.Agr == TFBAddr::Global ? TFBAddr(TFBAddr::Global, globalId, field) : TFBAddr(AgrNo, Index, field);
}

void TFB::SetName(const QString& s) {
    name = s;
    if (TProject* project = Project()) ++project->NameChanges;
    if (Index != 0 && dev)
        if (TAgr* agr = Aggregate()) agr->NamesChanged();
}

quint16* TFB::StatusWordAddr(int i) {
    switch (i) {
        case 0: return &MenuMask;
        case 1: return &MenuMaskTabl;
        case 2: return &SureMenuMask;
        default: return nullptr;
    }
}

const TFieldInfo& TFB::StatusWordInfo(int i) {
    static const TFieldInfo info[3] = {
        {u"MenuMask"_s, u"Маска меню обычных команд"_s, 0, dtStatusSU, fdtWord},
        {u"MenuMaskTabl"_s, u"Маска меню табличных команд"_s, 0, dtStatusSU, fdtWord},
        {u"SureMenuMask"_s, u"Маска меню для команд с подтверждением"_s, 0, dtStatusSU, fdtWord},
    };
    Assert(i >= 0 && i < 3);
    return info[i];
}

// ── Fields ──────────────────────────────────────────────────────────────────────────────────────────────────────────

const TFieldInfo* TFB::FldInfoByIndex(int n) const {
    if (n <= OwnFieldCount) return n > 0 ? OwnFieldInfo(n) : nullptr;
    const size_t k = size_t(n - OwnFieldCount - 1);
    return k < ext.size() ? &ext[k].Info : nullptr;
}

void* TFB::FieldAddr(int n) {
    if (n <= OwnFieldCount) return n > 0 ? OwnFieldAddr(n) : nullptr;
    const size_t k = size_t(n - OwnFieldCount - 1);
    if (k < ext.size()) return ext[k].Value;
    return n > FieldLimit() ? ChannelField(n).Value : nullptr;
}

void* TFB::OwnFieldAddr(int n) {
    const TFieldRow* row = type->Field(n);
    return row ? row->At(*this) : nullptr;
}

QString TFB::Unit() const {
    const int n = FieldNumberByName(u"EU");
    return n ? FieldValueText(n) : QString();
}

TTarget TFB::Field(int n) {
    const TFieldInfo* info = FldInfoByIndex(n);
    return {this, info, FieldAddr(n), info ? info->Storage : FieldStorageKind(n)};
}

const TFieldInfo* TFB::FieldInfoByName(QStringView fieldName) const {
    for (int n = 1; n <= FieldCount(); ++n) {
        const TFieldInfo* info = FldInfoByIndex(n);
        Assert(info && info->Number == n, u"Неверный индекс поля"_s);
        if (SameText(info->Name, fieldName)) return info;
    }
    return nullptr;
}

int TFB::FieldNumberByName(QStringView fieldName) const {
    for (int n = 1; n <= FieldCount(); ++n)
        if (const TFieldInfo* info = FldInfoByIndex(n); info && SameText(info->Name, fieldName)) return n;
    for (int n = 255; n > FieldLimit() && !fieldName.isEmpty(); --n)
        if (SameText(ChannelFieldName(n), fieldName)) return n;
    return 0;
}

QString TFB::FieldName(int n) const {
    const TFieldInfo* info = FldInfoByIndex(n);
    if (info) return info->Name;
    return n > FieldLimit() ? ChannelFieldName(n) : QString();
}
QString TFB::FieldHint(int n) const {
    const TFieldInfo* info = FldInfoByIndex(n);
    return info ? info->Caption : QString();
}
TDataType TFB::FieldDataType(int n) const {
    const TFieldInfo* info = FldInfoByIndex(n);
    return info ? info->DataType : dtNone;
}
TStorage TFB::FieldStorageKind(int n) const {
    const TFieldInfo* info = FldInfoByIndex(n);
    if (info) return info->Storage;
    return n > FieldLimit() ? const_cast<TFB*>(this)->ChannelField(n).Storage : fdtUnknown;
}

TFB* TFB::ExtFieldVector(int n, int* sourceField) const {
    const size_t k = size_t(n - OwnFieldCount - 1);
    if (n <= OwnFieldCount || k >= ext.size() || !Project()) return nullptr;
    TFBVect* vector = FieldVectorOf(*Project(), ext[k].VectorId);
    if (!vector) return nullptr;
    if (sourceField) {
        // The records of one element stand together: their distance from the first is the offset within the element.
        size_t first = k;
        while (first > 0 && ext[first - 1].VectorKey == ext[k].VectorKey) --first;
        *sourceField = vector->FieldOfKey(ext[k].VectorKey) + int(k - first);
    }
    return vector;
}

void TFB::CheckOwnFieldCount(int n) const {
    Assert(n >= 0 && n + int(ext.size()) <= FieldLimit(), u"Слишком много полей в "_s + name);
}

void TFB::SetOwnFieldCount(int n) {
    CheckOwnFieldCount(n);
    const int old = OwnFieldCount;
    const bool hasStates = int(States.size()) == FieldCount();  // else InitFields will make them all
    OwnFieldCount = n;
    if (n != old && InProject()) ++Project()->LayoutChanges;
    for (size_t k = 0; k < ext.size(); ++k) ext[k].Info.Number = quint8(n + int(k) + 1);
    if (!hasStates) return;
    if (n < old) States.erase(States.begin() + n, States.begin() + old);
    if (n > old) States.insert(States.begin() + old, size_t(n - old), TFieldState{});
    for (int i = old + 1; i <= n; ++i) InitFieldState(i);
}

// ── Values ──────────────────────────────────────────────────────────────────────────────────────────────────────────

bool TFB::SetFieldValue(int n, const TFieldValue& given) {
    const TTarget field = Field(n);
    Assert(field.Value, Format(u"Нет значения у поля %d в ФБ %s", n, DescribeFB(this)));
    Assert(given.Kind == field.Storage, Format(u"Значение другого типа для поля %d: %s", n, DescribeFB(this)));
    const auto store = [&](const TFieldValue& value) {
        if (value.Kind == fdtFB)
            *static_cast<TFB**>(field.Value) = Project() ? Project()->FBByGlobalId(int(value.Raw)) : nullptr;
        else
            value.Write(field.Value);
    };
    // A workstation only mirrors the plant, where a program may compute any value.
    if (NodeRole() == nrClient) {
        store(given);
        FieldWritten(n);
        return true;
    }

    const TDataType d = field.Info ? field.Info->DataType : dtNone;
    const bool runsCommand = HasProperty(d, dpCommand);
    std::optional<TFieldUndo> undo;
    if (type->WholeUndo)
        undo.emplace(*this);
    else if (runsCommand)
        undo.emplace(*this, n, n);

    const bool isText = given.Kind == fdtStr && HasProperty(d, dpFastWrite);  // the settings file holds numbers alone
    const TFieldValue said = isText ? SaidOfField(n) : TFieldValue();
    TFieldValue value = given;
    if (!Accepts(n, value)) return false;
    store(value);
    if (runsCommand) RunCommand(*field.Info);
    if (NodeRunsPlant()) {
        if (HasProperty(d, dpSetPointChannel)) Flags |= fbSetPointsChanged;
        if (dev && HasProperty(d, dpStoredSU)) dev->SUChanged = true;
        if (dev && HasProperty(d, dpStoredNU)) dev->NUChanged = true;
        if (isText)
            KeepField(n, said);
        else if (InProject())
            Project()->Orders.Forget({globalId, n});
    }
    FieldWritten(n);
    return true;
}

bool TFB::Accepts(int, TFieldValue& value) {
    return value.Kind != fdtFloat || std::isfinite(value.Number());
}

void TFB::KeepField(int n, const TFieldValue& said) {
    if (NodeRunsPlant() && InProject()) Project()->Orders.Keep({globalId, n}, said);
}

bool TFB::IsFieldKept(int n) const {
    return InProject() && Project()->Orders.Said({globalId, n});
}

TFieldValue TFB::SaidOfField(int n) const {
    const TFieldValue* said = InProject() ? Project()->Orders.Said({globalId, n}) : nullptr;
    return said ? *said : FieldValue(n);
}

// The role holds for all that the write sets off in other blocks too, which a parameter would not reach.
void TFB::SetFieldFromProgram(int n, const TFieldValue& value) {
    const TScoped role(projectState->NodeRole, nrServer2);
    if (CanOperatorSetField(n)) SetFieldValue(n, value);
}

void TFB::RunCommand(const TFieldInfo& info) {
    Assert(dev, u"Команда ФБ без контроллера"_s);
    if (info.DataType == dtCommandSU || !RunsElsewhere()) {
        ExecCommand(info.Number);
        return;
    }
    CommandToNU(info.Number);
    if (NodeRunsPlant()) {
        if (HasProperty(info.DataType, dpCommandChannel))
            Flags |= fbCommandsChanged;
        else if (HasProperty(info.DataType, dpValueChannel))
            Flags |= fbDirectivesChanged;
    }
}

bool TFB::IsFieldZero(int n) const {
    const TFieldValue value = FieldValue(n);
    return value.Kind == fdtBool ? value.Raw != 1 : value.Number() == 0 && value.Text.isEmpty();
}

void TFB::ResetTEPs() {
    for (int n = 1; n <= OwnFieldCount; ++n)
        if (FieldDataType(n) == dtTEP) ResetTEPField(n);
}

bool TFB::FieldValueValid(const TFieldInfo* info) const {
    if (SimulateOnSU() || FBOnlyOnUpperLevel(this) || NodeRole() == nrClient) return true;

    const bool outputModule = IsOutputModule();
    const bool lower = HasFlag(fbLowerOnly), link = HasFlag(fbLink), noLink = dev && dev->NotLink;
    if (!info) {
        Assert(link);
        return NodeRunsPlant() && ((Is(kyBoolInputs) && lower && !noLink) || (outputModule && !lower));
    }
    const TDataType d = info->DataType;
    const bool valid = !(lower || outputModule) || HasProperty(d, dpReadOnSU) ||
                       (link && !noLink && (HasProperty(d, dpStatusChannel) || HasProperty(d, dpAlarmChannel)));
    return valid && (NodeRunsPlant() || FieldTransferFlag(info->Number) || HasProperty(d, dpDesignOnly));
}

// A computed value too is "edited only in the designer", but it is stored nowhere: the project has not brought it.
bool TFB::KnowsField(int n) const {
    const TFieldInfo* info = FldInfoByIndex(n);
    if (!FieldValueValid(info)) return false;
    if (NodeRole() != nrClient) return true;
    if (info && HasProperty(info->DataType, dpDesignOnly) && HasProperty(info->DataType, dpStoredSU)) return true;
    return projectState->FieldHasCome && projectState->FieldHasCome(*this, n);
}

bool TFB::KnowsMember(const void* member) const {
    if (NodeRole() != nrClient) return true;
    for (int n = 1; n <= OwnFieldCount; ++n)
        if (FieldAddr(n) == member) return KnowsField(n);
    return false;
}

// Nobody sends trust modes either. A reference that leads nowhere reads a constant.
bool TFB::KnowsInput(int ref) const {
    if (NodeRole() != nrClient || !RefAt(ref)) return true;
    const TTarget source = RefTarget(ref);
    return RefTrustMode(ref) == tmReal && source.FB && source.FB->KnowsField(RefAt(ref).Field);
}

bool TFB::CanOperatorSetField(int n) const {
    const TFieldInfo* info = FldInfoByIndex(n);
    if (!info) {
        return NodeRunsPlant() && IsOutputModule() && !RunsElsewhere() && FieldValueValid(nullptr);
    }
    const quint8 level =
        n <= int(States.size()) ? States[size_t(n - 1)].Level : quint8(AccessLevelForType(info->DataType));
    return SecurityLevel() >= level && IsEditableAccess(info->DataType) &&
           (NodeRunsPlant() || FieldTransferFlag(n) || HasProperty(info->DataType, dpDesignOnly)) &&
           info->Storage != fdtUnknown && info->Storage != fdtFB && FieldValueValid(info);
}

bool TFB::CanSetField(int n) const {
    if (!NodeRunsPlant()) return false;
    const TFieldInfo* info = FldInfoByIndex(n);
    if (!info) return CanOperatorSetField(n);
    const bool sentUp = HasProperty(info->DataType, dpStatusChannel) || HasProperty(info->DataType, dpAlarmChannel);
    if (RunsElsewhere() && sentUp) return false;
    return info->Storage != fdtUnknown && info->Storage != fdtFB && FieldValueValid(info);
}

TFieldValue TFB::FieldValue(int n) const {
    const void* value = FieldAddr(n);
    const TStorage kind = FieldStorageKind(n);
    return value && kind != fdtUnknown && kind != fdtFB ? TFieldValue::Read(kind, value) : TFieldValue();
}

QString TFB::FieldValueText(int n) const {
    const void* p = FieldAddr(n);
    if (!p) return u"<Nil>"_s;
    const TFieldValue value = FieldValue(n);
    if (const QString named = ValueNameHooked(n, value); !named.isEmpty()) return named;
    if (FieldStorageKind(n) == fdtFB) {
        const TFB* fb = *static_cast<TFB* const*>(p);
        return fb && dev ? dev->RefToText({TFBAddr::Global, fb->GlobalId(), 0}) : u"<Nil>"_s;
    }
    return value.Kind == fdtUnknown ? QString() : value.ToText();
}

QString TFB::ValueName(int n, const TFieldValue& value) const {
    int source = 0;
    if (const TFB* vector = ExtFieldVector(n, &source)) return vector->ValueNameHooked(source, value);
    const TFieldInfo* info = FldInfoByIndex(n);
    if (!info) return {};
    if (info->Values) return info->Values->Text(value.Whole());
    if (info == CommandFieldInfo() && info->Storage == fdtLong) return CommandName(qint32(value.Whole()), cmdCaptions);
    if (HasProperty(info->DataType, dpAlarm) && info->Storage == fdtBool) {
        if (value.Raw == 1) return info->Caption;
        if (value.Raw == 0) return u"ОТСУТСТВУЕТ "_s + info->Caption.toLower();
    }
    return {};
}

QString TFB::ValueIdent(int n, const TFieldValue& value) const {
    int source = 0;
    if (const TFB* vector = ExtFieldVector(n, &source)) return vector->ValueIdentHooked(source, value);
    const TFieldInfo* info = FldInfoByIndex(n);
    if (!info) return {};
    if (info->Values)
        return info->Values->Idents.empty() ? info->Values->Text(value.Whole()) : info->Values->Ident(value.Whole());
    if (info == CommandFieldInfo() && info->Storage == fdtLong) return CommandName(qint32(value.Whole()), cmdIdents);
    return {};
}

QString TFB::ValueNameHooked(int n, const TFieldValue& value) const {
    QString text = ValueName(n, value);
    if (DisplayHooks.ValueName) DisplayHooks.ValueName(*this, n, value, text);
    return text;
}
QString TFB::ValueIdentHooked(int n, const TFieldValue& value) const {
    QString text = ValueIdent(n, value);
    if (DisplayHooks.ValueIdent) DisplayHooks.ValueIdent(*this, n, value, text);
    return text;
}

quint8 TFB::FieldAlarmState(int n) const {
    const TFieldInfo* info = FldInfoByIndex(n);
    Assert(info && HasProperty(info->DataType, dpAlarm), u"Состояние тревоги спрошено не у тревоги"_s);
    if (IntegerValue(FieldAddr(n), info->Storage) == 0) return 1;
    if (info->AlarmLevel) return info->AlarmLevel;
    return info->Storage == fdtWord ? 4 : 5;
}

quint8 TFB::AlarmLevel(int n) const {
    quint8 level = IsFieldZero(n) ? quint8(1) : FieldAlarmState(n);
    if (DisplayHooks.AlarmLevel) DisplayHooks.AlarmLevel(*this, n, FieldValue(n), level);
    return level;
}

// ── Commands ────────────────────────────────────────────────────────────────────────────────────────────────────────

QString TFB::CommandList(TCommandListKind kind) const {
    if (kind == cmdTable) return {};
    QStringList list;
    bool any = false;
    for (const TCommandRow& c : type->Commands) {
        list << (kind == cmdIdents ? c.Ident : c.Caption);
        any |= !list.last().isEmpty();
    }
    return any ? list.join(u';') : QString();
}

QString TFB::CommandName(qint32 value, TCommandListKind kind) const {
    if (value == 0) return kind == cmdIdents ? u"NoCmd"_s : u"<Нет команды>"_s;
    // The sign bit stands for a row in a table of blocks; the low byte is then the command.
    const bool fromTable = value < 0 && kind == cmdCaptions;
    const int number = fromTable ? value & 0xFF : value;
    return number > 0 ? CommandList(fromTable ? cmdTable : kind).section(u';', number - 1, number - 1) : QString();
}

// ── References ──────────────────────────────────────────────────────────────────────────────────────────────────────

void TFB::SetNRefs(int n) {
    Assert(n == RefCount(), Format(u"Количество ссылок %d вместо %d", n, RefCount()));
}

const TRefInfo* TFB::RefInfo(int n) const {
    return type->Ref(n);
}

void TFB::StoreRefTrustMode(int n, int mode) {
    Assert(n >= 1 && n <= 16 && mode >= 0 && mode <= 3);
    const int shift = 2 * n - 2;
    RefModes = (RefModes & ~(3u << shift)) | quint32(mode) << shift;
}

void TFB::SetRefTrustMode(int n, int mode) {
    if (RefTrustMode(n) == mode) return;
    StoreRefTrustMode(n, mode);
    InitRefs();
    Flags |= fbTrustChanged;
}

void TFB::SetKeptTrustMode(int n, int mode) {
    const bool keeps = NodeRunsPlant() && InProject();
    const TKeptOrders::TPlace place{globalId, 0, n};
    const TFieldValue* known = keeps ? Project()->Orders.Said(place) : nullptr;
    const TFieldValue said = known ? *known : TFieldValue{fdtByte, quint32(PlantTrustMode(n))};
    SetRefTrustMode(n, mode);
    if (keeps) Project()->Orders.Keep(place, said);
}

TTarget TFB::RefTarget(int n) const {
    return dev ? dev->Resolve(RefAt(n)) : TTarget();
}

TTarget TFB::RefTargetByMode(int n) const {
    Assert(n > 0, u"Ссылки считаются с единицы"_s);
    // Wide enough for a value of any storage kind.
    static constexpr quint8 no[8] = {}, yes[8] = {1};
    switch (RefTrustMode(n)) {
        case tmNone: return {};
        case tmFalse: return {nullptr, nullptr, const_cast<quint8*>(no), fdtBool};
        case tmTrue: return {nullptr, nullptr, const_cast<quint8*>(yes), fdtBool};
        default: return RefTarget(n);
    }
}

void TFB::InitRefs() {
    for (const TRefRow& row : type->Refs) {
        if (!row.Bind) continue;
        // A field is no block, even if it is missing: a configurator that is bound through it may get that very field.
        const bool fieldForBlock = row.Kind == rkFB && RefAt(row.Number).Field;
        row.Bind(*this, fieldForBlock ? TTarget() : row.ByMode ? RefTargetByMode(row.Number) : RefTarget(row.Number));
    }
}

// ── Life in the cycle and stored form ───────────────────────────────────────────────────────────────────────────────

void TFB::PresServe() {
    const bool listed = dev && dev->RemoveFromPresServe(*this);
    Assert(listed, u"ФБ нет в списке PresServe: "_s + DescribeFB(this));
}

void TFB::LoadExtra(TByteReader& block, quint32) {
    Assert(block.AtEnd(), u"Лишние данные у ФБ "_s + DescribeFB(this));
}
void TFB::SaveExtra(TByteWriter&, quint32) {}

void TFB::Define(const QString& what, const QString& text) {
    const QString known = Definitions().join(u"; "_s);
    throw EError(Format(u"%s не понимает определения @%s %s", DescribeFB(this), what, text.section(u'\r', 0, 0)) +
                 (known.isEmpty() ? known : u", есть: "_s + known));
}

namespace {

quint32 FaultOf(QStringView where) {
    return quint32(qHash(where));
}

// An input doesn't know its own reference, so this names all that it can have been.
QString UnassignedRefs(const TFB& fb) {
    QStringList names;
    for (int n = 1; n <= fb.RefCount(); ++n) {
        const TRefInfo* info = fb.RefInfo(n);
        if (!info || !IsRequiredRef(info->Access)) continue;
        const TTarget target = fb.RefTarget(n);
        if (!target.FB || (fb.RefAt(n).Field && !RefKindAdmits(info->Kind, target.Storage))) names << GetRefName(fb, n);
    }
    return names.isEmpty() ? QString() : u": "_s + names.join(u", "_s);
}

}  // namespace

void ForgetFault(QStringView where, TFB& fb) {
    std::erase(fb.Faults, FaultOf(where));
    fb.Failing = !fb.Faults.empty();
}

void FBExceptionReport(QStringView where, TFB* fb) {
    if (fb) {
        if (std::ranges::count(fb->Faults, FaultOf(where))) return;
        fb->Faults.push_front(FaultOf(where));
        fb->Failing = true;
    }
    QString message;
    bool silent = false, unassigned = false;
    try {
        throw;
    } catch (const EToldBefore&) {
        return;
    } catch (const EAbort& e) {
        message = e.Message, silent = true;
    } catch (const EUnassigned& e) {
        message = e.Message, unassigned = fb;
    } catch (const EError& e) {
        message = e.Message;
    } catch (const std::exception& e) {
        message = QString::fromUtf8(e.what());
    } catch (...) {
        message = u"Неизвестная ошибка"_s;
    }
    QString name;
    try {
        name = fb && fb->Project() ? fb->Project()->GetFullFBName(fb) : u"<Nil>"_s;
        if (unassigned) message += UnassignedRefs(*fb);
    } catch (...) {
        name = u"<Exception>"_s;
    }
    const QString text = Format(u"%s: %s (ФБ = %s)", where, message, name);
    if (silent)
        LogMessage(text, llError);
    else
        ShowError(text);
}
