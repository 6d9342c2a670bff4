#include "engine/data_container.h"

#include <QRegularExpression>

#include "base/format.h"
#include "base/scoped.h"
#include "engine/image.h"
#include "engine/level.h"
#include "engine/name_scope.h"
#include "engine/naming.h"
#include "engine/project.h"

namespace {

constexpr quint8 formatMarker = 251;  // from here on the first byte is a marker; below it is the first storage kind

}  // namespace

void TFBData::Done() {
    SetInVectorList(false);
    SetNFields(0);
    TFB::Done();
}

void TFBData::SetInVectorList(bool on) {
    inVectorList = on;
    if (!InProject()) return;
    std::vector<TFBData*>& list = Device()->VectorList;
    const auto it = std::ranges::find(list, this);
    if (on && it == list.end()) list.push_back(this);
    if (!on && it != list.end()) list.erase(it);
}

// ── The user's fields ───────────────────────────────────────────────────────────────────────────────────────────────

void TFBData::SetNFields(int n) {
    CheckOwnFieldCount(n);
    for (int i = n + 1; i <= OwnFieldCount; ++i) DefineField(i, {}, {}, dtNone, fdtUnknown);
    FieldCountChanging(n);
    trackingReady = false;
    if (fields.size() < size_t(n)) fields.resize(size_t(n));
    for (int i = OwnFieldCount + 1; i <= n; ++i) FieldDef(i).Number = quint8(i);
    SetOwnFieldCount(n);
}

void TFBData::DefineField(int n, const QString& name, const QString& caption, TDataType type, TStorage storage) {
    Assert(n >= 1 && n <= OwnFieldCount);
    FieldDef(n) = {name, caption, quint8(n), type, storage};
    ClearFieldValue(n);
    if (States.size() >= size_t(n)) InitFieldState(n);
}

void TFBData::ClearFieldValue(int n) {
    TUserField& f = fields[size_t(n - 1)];
    f.Own = {};
    f.Linked = nullptr;
}

void TFBData::DeleteField(int n) {
    Assert(n >= 1 && n <= OwnFieldCount);
    const auto first = fields.begin() + (n - 1), end = fields.begin() + OwnFieldCount;
    std::rotate(first, first + 1, end);
    std::rotate(States.begin() + (n - 1), States.begin() + n, States.begin() + OwnFieldCount);
    for (int i = n; i <= OwnFieldCount; ++i) FieldDef(i).Number = quint8(i);
    DefineField(OwnFieldCount, {}, {}, dtNone, fdtUnknown);
}

void TFBData::InsertField(int n) {
    Assert(n >= 1 && n <= OwnFieldCount);
    const auto first = fields.begin() + (n - 1), end = fields.begin() + OwnFieldCount;
    std::rotate(first, end - 1, end);
    std::rotate(States.begin() + (n - 1), States.begin() + (OwnFieldCount - 1), States.begin() + OwnFieldCount);
    for (int i = n; i <= OwnFieldCount; ++i) FieldDef(i).Number = quint8(i);
    DefineField(n, {}, {}, dtNone, fdtUnknown);
}

void TFBData::RearrangeFields(const std::vector<int>& from) {
    const std::vector<TUserField> before(fields.begin(), fields.begin() + OwnFieldCount);
    const std::vector<TFieldState> states = States;
    SetNFields(int(from.size()));
    for (int n = 1; n <= OwnFieldCount; ++n) {
        const int old = from[size_t(n - 1)];
        TUserField& f = fields[size_t(n - 1)];
        f = old ? before[size_t(old - 1)] : TUserField();
        f.Info.Number = quint8(n);
        f.Linked = nullptr;
        if (States.size() < size_t(n)) continue;
        if (old)
            States[size_t(n - 1)] = states[size_t(old - 1)];
        else
            InitFieldState(n);
    }
}

QString TFBData::GetExtraText() const {
    QString text;
    for (int n = 1; n <= OwnFieldCount; ++n) AddLine(text, FieldText(n));
    return text;
}

QString TFBData::FieldText(int n) const {
    const TFieldInfo& info = *FldInfoByIndex(n);
    return Format(u"%s (%s) Тип=%s Доступ=%s", info.Name, QuotedStr(info.Caption),
                  QuotedStr(QString::fromUtf16(StorageNames[info.Storage])),
                  QuotedStr(QString::fromUtf16(DataTypeNames[info.DataType])));
}

// @field NAME STORAGE [ROLE] ["CAPTION"]: @field Level Float Уставка "Уровень в банке". The role is the name of a data
// type, a state when nothing is said.
void TFBData::Define(const QString& what, const QString& text) {
    static const QRegularExpression form(u"^(\\S+)\\s+(\\w+)\\s*([^\"]*?)\\s*(?:\"(.*)\")?$"_s,
                                         QRegularExpression::UseUnicodePropertiesOption);
    const auto m = form.match(text);
    if (what != u"field" || !m.hasMatch()) return TFB::Define(what, text);
    if (FieldNumberByName(m.captured(1))) throw EError(Format(u"Второе поле с именем %s", m.captured(1)));
    const TStorage storage = StorageByName(m.captured(2));
    const TDataType type = m.captured(3).isEmpty() ? dtStatus : DataTypeByName(m.captured(3));
    SetNFields(OwnFieldCount + 1);
    DefineField(OwnFieldCount, m.captured(1), m.captured(4), type, storage);
}

// ── Fields that stand for others ────────────────────────────────────────────────────────────────────────────────────

void* TFBData::OwnFieldAddr(int n) {
    TUserField& f = fields[size_t(n - 1)];
    // Others may ask before this block's turn has come in a reference pass.
    if (!RefsReady && LinksFields()) LinkField(n);
    return f.Linked ? f.Linked : f.Own.At(f.Info.Storage);
}

void TFBData::LinkField(int n) {
    const int r = MapDataField(n);
    if (n <= FirstDataField() || r < 1 || r > RefCount()) return;
    TUserField& f = fields[size_t(n - 1)];
    f.Linked = nullptr;
    TTarget target;
    try {
        target = RefTarget(r);
    } catch (const EError&) {
        Refs[size_t(r - 1)] = {};  // a circle must not be met again
        throw;
    }
    if (target.Value && target.Storage != fdtUnknown) {  // a field without a kind could not be saved
        f.Linked = target.Value;
        f.Info.Storage = target.Storage;
    } else if (!target.Info && f.Info.Storage == fdtFB) {
        *static_cast<TFB**>(f.Own.At(fdtFB)) = target.FB;
    }
}

void TFBData::PreInitRefs() {
    RefsReady = false;
    if (inVectorList) SetInVectorList(true);  // a new block was no part of the project yet when it was asked to
}

void TFBData::InitRefs() {
    TFB::InitRefs();
    if (!LinksFields()) return;
    for (int n = 1; n <= OwnFieldCount; ++n) LinkField(n);
    RefsReady = true;
}

TRefInfo TFBData::LinkedRefInfo(int n, bool written) const {
    const TFieldInfo& info = *FldInfoByIndex(n);
    return {KnowsLinkedKinds() ? RefKindOf(info.Storage) : rkAny,
            info.Name,
            info.Caption,
            0,
            0,
            written ? acOptionalRW : acOptional};
}

// The block whose field a linked field stands for.
TFB* TFBData::FieldOwner(int n) const {
    if (n < 1 || n > OwnFieldCount || !fields[size_t(n - 1)].Linked) return nullptr;
    TFB* owner = Device()->FBByAddr(RefAt(MapDataField(n)));
    return owner != this ? owner : nullptr;
}

template <class T, class Fn>
T TFBData::Forward(int n, Fn&& ask) const {
    if (inTextCall) return {};  // a circle of containers
    const TScoped busy(inTextCall, true);
    const TFB* owner = FieldOwner(n);
    return owner ? ask(*owner, int(RefAt(MapDataField(n)).Field)) : ask(*this, 0);
}

QString TFBData::ValueName(int n, const TFieldValue& value) const {
    return Forward<QString>(
        n, [&](const TFB& fb, int k) { return k ? fb.ValueName(k, value) : TFB::ValueName(n, value); });
}
QString TFBData::ValueIdent(int n, const TFieldValue& value) const {
    return Forward<QString>(
        n, [&](const TFB& fb, int k) { return k ? fb.ValueIdent(k, value) : TFB::ValueIdent(n, value); });
}
quint8 TFBData::FieldAlarmState(int n) const {
    return Forward<quint8>(n, [&](const TFB& fb, int k) {
        return HasProperty(fb.FieldDataType(k), dpAlarm) ? fb.FieldAlarmState(k) : TFB::FieldAlarmState(n);
    });
}

// ── Changes for the lower level ─────────────────────────────────────────────────────────────────────────────────────

bool TFBData::IsTrackedField(int n) const {
    const TDataType d = FieldDataType(n);
    return HasProperty(d, dpSetPointChannel) || HasProperty(d, dpCommandChannel) || HasProperty(d, dpValueChannel);
}

void TFBData::TrackChanges() {
    if (!Ok || !trackingReady) {
        tracked.clear();
        if (HasFlag(fbLink) && !FBOnlyOnUpperLevel(this))
            for (int n = 1; n <= OwnFieldCount; ++n)
                if (IsTrackedField(n)) tracked.push_back({n, 0});
        Ok = trackingReady = true;
    }
    if (tracked.empty() || !RunsElsewhere()) return;
    for (TTracked& t : tracked) {
        const TTarget field = Field(t.Field);
        if (field.Storage == fdtStr || field.Storage == fdtUnknown || !field.Value) continue;
        const quint32 now = TFieldValue::Read(field.Storage, field.Value).Raw;
        if (now == t.Seen) continue;
        t.Seen = now;
        const TDataType d = field.Info->DataType;
        Flags |= HasProperty(d, dpSetPointChannel)  ? fbSetPointsChanged
                 : HasProperty(d, dpCommandChannel) ? fbCommandsChanged
                                                    : fbDirectivesChanged;
    }
}

void TFBData::FieldWritten(int n) {
    TFB::FieldWritten(n);
    TrackChanges();
}

// ── The definitions, stored before the values ───────────────────────────────────────────────────────────────────────

void TFBData::BeforeSaveFields(TByteWriter& file, quint32 flags) {
    TByteWriter block;
    block.U8(formatMarker);
    if (flags & sfNames) {
        block.U8(DataFlagA);
        block.U8(inVectorList);
    }
    if (!(flags & sfDesignData)) {
        block.U8(quint8(RefCount()));
        for (const TFBAddr a : Refs) block.U32(a.Raw());
    }
    for (int n = 1; n <= OwnFieldCount; ++n) {
        const TFieldInfo& info = FieldDef(n);
        Assert(info.Storage != fdtUnknown || info.DataType == dtNone, u"Не задан тип поля "_s + info.Name);
        if (flags & sfNames) {
            block.LongStr(info.Name);
            block.LongStr(info.Caption);
        }
        block.U8(info.Storage);
        block.U8(info.DataType);
        if (flags & sfNames) SaveFieldExtra(block, n);
    }
    WritePreBlock(file, block.Data());
}

// A switch that is on may be the order to start a line. What it is for only the project knows.
bool TFBData::SetsGoing(int n, const TFieldValue& kept) const {
    return kept.Kind == fdtBool && kept.Raw != 0 && IsOperatorWritableAccess(FieldDataType(n));
}

void TFBData::BeforeLoadFields(TByteReader& file, quint32 flags) {
    TByteReader block = ReadPreBlock(file);
    const quint8 marker = block.AtEnd() ? 0 : block.U8();
    if (marker < formatMarker) {
        block.Seek(0);
    } else {
        if (marker == formatMarker && (flags & sfNames)) {
            DataFlagA = block.U8();
            SetInVectorList(block.U8());
        }
        if (marker != formatMarker || !(flags & sfDesignData)) {
            const int count = block.U8();
            LayoutChanged = marker > formatMarker + 1 && count != RefCount();
            if (!LayoutChanged) SetNRefs(count);
            for (int i = 0; i < count; ++i) {
                const TFBAddr a = TFBAddr::FromRaw(block.U32());
                if (!LayoutChanged) Refs[size_t(i)] = a;
            }
        }
    }
    for (int n = 1; n <= OwnFieldCount; ++n) {
        TFieldInfo info;
        if (flags & sfNames) {
            info.Name = block.LongStr().trimmed();
            info.Caption = block.LongStr();
        }
        if (info.Name.isEmpty()) info.Name = u"Field"_s + QString::number(n);
        if (info.Caption.isEmpty()) info.Caption = u"Поле"_s + QString::number(n);
        const int storage = block.U8(), type = block.U8();
        Assert(storage < StorageCount && type < DataTypeCount, u"Неверный тип поля "_s + info.Name);
        DefineField(n, info.Name, info.Caption, TDataType(type), TStorage(storage));
        if (flags & sfNames) LoadFieldExtra(block, n);
    }
    Assert(block.AtEnd(), u"Лишние данные в описании полей "_s + DescribeFB(this));
}

// ── What is wrong ───────────────────────────────────────────────────────────────────────────────────────────────────

QString TFBData::CheckConfig() {
    QString text = TFB::CheckConfig();
    Assert(Device());
    // The first container of the controller's list answers for all of them.
    const std::vector<TFBData*>& list = Device()->VectorList;
    if (!list.empty() && list.front()->GlobalId() == GlobalId())
        AddLine(text, ListDuplicateFieldNames({list.begin(), list.end()}));
    if (!LinksFields()) return text;
    for (int n = FirstDataField() + 1; n <= OwnFieldCount; ++n) {
        const int r = MapDataField(n);
        const TFieldInfo* target = r >= 1 && r <= RefCount() ? Device()->FieldInfoByRef(RefAt(r)) : nullptr;
        if (!target || target->Storage == FieldDef(n).Storage) continue;
        AddLine(text, Format(u"В %s поле типа <%s> ссылается на поле типа <%s>", Name(),
                             QString::fromUtf16(StorageNames[FieldDef(n).Storage]),
                             QString::fromUtf16(StorageNames[target->Storage])));
    }
    return text;
}
