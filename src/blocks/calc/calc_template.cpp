#include "blocks/calc/calc_template.h"

#include "base/format.h"
#include "base/scoped.h"
#include "engine/image.h"
#include "engine/naming.h"
#include "engine/project.h"

// ── Fields that each instance has for itself ────────────────────────────────────────────────────────────────────────

void TFBParamCalc::Constructed() {
    TFBDataCalc::Constructed();
    Calc.AreaMode = 1;
}

void TFBParamCalc::DeleteField(int n) {
    TFBDataCalc::DeleteField(n);
    for (size_t i = size_t(n); i < 255; ++i) instanceFields[i] = instanceFields[i + 1];
    instanceFields[255] = false;
}

void TFBParamCalc::InsertField(int n) {
    TFBDataCalc::InsertField(n);
    for (size_t i = 255; i > size_t(n); --i) instanceFields[i] = instanceFields[i - 1];
    instanceFields[size_t(n)] = false;
}

void TFBParamCalc::LoadExtra(TByteReader& block, quint32 flags) {
    if (block.AtEnd()) return;
    const QByteArrayView marks = block.Take(32);
    for (size_t n = 0; n < instanceFields.size(); ++n) instanceFields[n] = quint8(marks[qsizetype(n / 8)]) >> n % 8 & 1;
    TFBDataCalc::LoadExtra(block, flags);
}

void TFBParamCalc::SaveExtra(TByteWriter& block, quint32 flags) {
    quint8 marks[32] = {};
    for (size_t n = 0; n < instanceFields.size(); ++n) marks[n / 8] |= quint8(instanceFields[n] << n % 8);
    block.Bytes(QByteArrayView(reinterpret_cast<const char*>(marks), sizeof marks));
    GetCalc()->Save(block, flags);
}

// @instance FIELD
void TFBParamCalc::Define(const QString& what, const QString& text) {
    if (what != u"instance") return TFBDataCalc::Define(what, text);
    const int n = FieldNumberByName(text);
    if (!n) return TFB::Define(what, text);
    SetInstanceField(n, true);
}

QString TFBParamCalc::FieldText(int n) const {
    return TFBDataCalc::FieldText(n) + u" Тип параметра="_s + QuotedStr(FieldKindName(IsInstanceField(n)));
}

// ── Template ────────────────────────────────────────────────────────────────────────────────────────────────────────

namespace {

TRefInfo ClassRef(TRefAccess access) {
    return {rkFB, u"Class"_s, u"Шаблон калькулятора"_s, kyCalcTemplate.Kind, kyCalcTemplate.Type, access};
}

}  // namespace

template <class Fn>
void TDataClass::ForEachInstance(Fn&& fn) {
    if (!Project()) return;
    const std::vector<TFB*> instances = Project()->CalcInstances;
    for (TFB* fb : instances)
        if (auto* instance = static_cast<TDataExample*>(fb); instance->Template() == this) fn(*instance);
}

void TDataClass::Constructed() {
    TFBParamCalc::Constructed();
    Calc.Flags |= cfRelativeRefs;
    SetNFields(ClassSlot);
    DefineField(ClassSlot, u"__Class__"_s, u"Ссылка на шаблон"_s, dtNone, fdtUnknown);
}

void TDataClass::Done() {
    ForEachInstance([](TDataExample& e) { e.ForgetTemplate(); });
    TFBParamCalc::Done();
}

const TRefInfo* TDataClass::RefInfo(int n) const {
    static const TRefInfo unused = ClassRef(acUnused);
    return n == ClassSlot ? &unused : TFBParamCalc::RefInfo(n);
}

void TDataClass::SetInstanceField(int n, bool on) {
    TFBParamCalc::SetInstanceField(n, on);
    if (!on || !RefAt(n)) return;
    Refs[size_t(n - 1)] = {};
    InitRefs();
}

void TDataClass::SetNRefs(int n) {
    TFBParamCalc::SetNRefs(n);
    if (n == 0) return;
    ForEachInstance([n](TDataExample& e) {
        if (e.RefCount() != n) e.SetNRefs(n);
    });
}

void TDataClass::FieldCountChanging(int n) {
    if (n != 0)
        ForEachInstance([n](TDataExample& e) {
            if (e.OwnFieldCount != n) e.SetNFields(n);
        });
    TFBParamCalc::FieldCountChanging(n);
}

void TDataClass::InitRefs() {
    const bool again = RefsReady;  // the project's own pass binds the instances itself
    TFBParamCalc::InitRefs();
    if (!again) return;
    ForEachInstance([](TDataExample& e) {
        e.RebuildFromTemplate();
        e.InitRefs();
    });
}

void TDataClass::Recompiled() {
    ForEachInstance([](TDataExample& e) { e.RebuildFromTemplate(); });
}

// An edited template arrives: its instances find their fields again by name.
void TDataClass::LoadExtra(TByteReader& block, quint32 flags) {
    TFBParamCalc::LoadExtra(block, flags);
    ForEachInstance([](TDataExample& e) {
        if (!e.RefsReady) return;
        e.ResyncOnInit();
        e.InitRefs();
    });
}

bool TDataClass::FieldValueValid(const TFieldInfo* info) const {
    return !(info && info->Number <= OwnFieldCount && IsInstanceField(info->Number)) &&
           TFBParamCalc::FieldValueValid(info);
}

void TDataClass::FieldExtraInfo(int n, int flag) {
    Assert(flag >= 0 && flag <= 2 && n >= 1 && n <= int(States.size()));
    const TFieldState& from = States[size_t(n - 1)];
    ForEachInstance([&](TDataExample& e) {
        if (n > int(e.States.size())) return;
        TFieldState& to = e.States[size_t(n - 1)];
        if (flag == 0) to.Archive = from.Archive;
        if (flag == 1) to.Transfer = from.Transfer;
        if (flag == 2) to.Level = from.Level;
        to.StateFlags = quint8((to.StateFlags & ~(1 << flag)) | (from.StateFlags & 1 << flag));
    });
}

// ── Instance ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TDataExample::Constructed() {
    TDataClass::Constructed();
    Calc.Flags |= cfBorrowedCode;
    if (Project()) Project()->CalcInstances.push_back(this);
}

void TDataExample::Done() {
    if (Project()) std::erase(Project()->CalcInstances, this);
    ForgetTemplate();
    TDataClass::Done();
}

std::vector<TStProgram> TDataExample::Programs() {
    throw EAssert(u"Экземпляр выполняет программу шаблона "_s + Name());
}

const TRefInfo* TDataExample::RefInfo(int n) const {
    static const TRefInfo required = ClassRef(acRequired);
    if (n == ClassSlot) return &required;
    return TFBParamCalc::RefInfo(n);
}

// A field is described by the template, except while the value here is still of the template's former storage kind.
const TFieldInfo* TDataExample::OwnFieldInfo(int n) const {
    const TFieldInfo* own = TDataClass::OwnFieldInfo(n);
    const TFieldInfo* shared = tmpl && n <= tmpl->OwnFieldCount ? tmpl->FldInfoByIndex(n) : nullptr;
    return shared && shared->Storage == own->Storage ? shared : own;
}

void TDataExample::ResolveTemplate() {
    TFB* fb = Device() ? Device()->FBByAddr(RefAt(ClassSlot)) : nullptr;
    tmpl = fb && fb->Is(kyCalcTemplate) ? dynamic_cast<TDataClass*>(fb) : nullptr;
    if (tmpl && !tmpl->RefsReady) return;  // its turn comes later in this pass
    if (tmpl != synced) SyncWithClass(false);
}

// Points a shared field at what the template's field refers to, or else at the template's field itself.
void TDataExample::CopyTemplateRef(int n) {
    const TFBAddr a = tmpl->RefAt(n);
    const TFB* target = a ? tmpl->Device()->FBByAddr(a) : nullptr;
    const bool elsewhere = tmpl->Device() != Device() && a.Agr != TFBAddr::Controller;
    Refs[size_t(n - 1)] = !a                    ? TFBAddr(TFBAddr::Global, tmpl->GlobalId(), n)
                          : elsewhere && target ? TFBAddr(TFBAddr::Global, target->GlobalId(), int(a.Field))
                                                : a;
}

// Translates an address of the template's program: an instance field becomes this block's, and the template's
// controller becomes this block's controller.
TFBAddr TDataExample::FromTemplate(TFBAddr a) const {
    const TFB* target = a ? tmpl->Device()->FBByAddr(a) : nullptr;
    if (!target) return a;
    if (target == tmpl && a.Field && tmpl->IsInstanceField(int(a.Field)))
        target = this;
    else if (target == tmpl->Device())
        target = Device();
    return {TFBAddr::Global, target->GlobalId(), int(a.Field)};
}

void TDataExample::RebuildFromTemplate() {
    Assert(tmpl);
    const std::bitset<256> before = instanceFields;
    for (size_t n = 0; n < instanceFields.size(); ++n) instanceFields[n] = tmpl->IsInstanceField(int(n));
    if (OwnFieldCount != tmpl->OwnFieldCount) SetNFields(tmpl->OwnFieldCount);
    if (RefCount() != tmpl->RefCount()) SetNRefs(tmpl->RefCount());
    for (int n = ClassSlot + 1; n <= RefCount(); ++n) {
        TFBAddr& ref = Refs[size_t(n - 1)];
        if (n > OwnFieldCount) {
            ref = FromTemplate(tmpl->RefAt(n));
            continue;
        }
        const TFieldInfo& info = *tmpl->FldInfoByIndex(n);
        if (FieldDef(n).Storage != info.Storage) ClearFieldValue(n);
        // A field that is new here, or has another role, is archived and sent as the template says. The flags of an
        // older one are its own.
        if (FieldDef(n).DataType != info.DataType && States.size() >= size_t(n) && tmpl->States.size() >= size_t(n))
            States[size_t(n - 1)] = tmpl->States[size_t(n - 1)];
        FieldDef(n) = info;
        if (!IsInstanceField(n)) {
            CopyTemplateRef(n);
        } else if (!before[size_t(n)] && int(ref.Field) == n && Device()->FBByAddr(ref) == tmpl) {
            ref = {};
            Project()->MarkRefChanged(*this, n);
        }
    }
}

void TDataExample::SyncWithClass(bool copyValues) {
    synced = tmpl;
    if (!tmpl) {
        if (RefCount() != OwnFieldCount) SetNRefs(OwnFieldCount);
        for (int n = ClassSlot + 1; n <= RefCount(); ++n) {
            if (IsInstanceField(n) || !RefAt(n)) continue;
            Refs[size_t(n - 1)] = {};
            Project()->MarkRefChanged(*this, n);
        }
        return;
    }

    std::vector<int> from(size_t(tmpl->OwnFieldCount));
    bool moved = OwnFieldCount != tmpl->OwnFieldCount, refsMoved;
    {
        const TScoped ownNames(tmpl, static_cast<TDataClass*>(nullptr));
        refsMoved = Project()->RemapRefsAfterLayoutChange(*this, *synced);
        for (int n = 1; n <= int(from.size()); ++n) {
            const QString name = synced->FieldName(n);
            const int old = SameText(FieldName(n), name) ? n : FieldNumberByName(name);
            from[size_t(n - 1)] = old <= OwnFieldCount ? old : 0;  // grafted fields are not taken over
            moved |= from[size_t(n - 1)] != n;
        }
        if (moved) {
            const std::vector<TFBAddr> refs = Refs;
            const std::bitset<256> marks = instanceFields;
            RearrangeFields(from);
            SetNRefs(OwnFieldCount);
            for (int n = 1; n <= OwnFieldCount; ++n) {
                const int old = from[size_t(n - 1)];
                Refs[size_t(n - 1)] = old && old <= int(refs.size()) ? refs[size_t(old - 1)] : TFBAddr();
                instanceFields[size_t(n)] = old && marks[size_t(old)];
            }
        }
    }
    if (copyValues) {
        for (int n = ClassSlot + 1; n <= OwnFieldCount; ++n) {
            const TTarget value = tmpl->Field(n);
            FieldDef(n) = *value.Info;
            ClearFieldValue(n);
            CopyFieldValue(value.Value, FieldAddr(n), value.Storage);
            States[size_t(n - 1)] = tmpl->States[size_t(n - 1)];
        }
    }
    RebuildFromTemplate();
    if (refsMoved) Project()->InitAllRefs();
}

void TDataExample::SetInstanceField(int n, bool on) {
    TFBParamCalc::SetInstanceField(n, on);
    if (n > RefCount()) return;
    if (on)
        Refs[size_t(n - 1)] = {};
    else if (tmpl)
        CopyTemplateRef(n);
    InitRefs();
}

void TDataExample::PreInitRefs() {
    TDataClass::PreInitRefs();
    ResolveTemplate();
}

void TDataExample::InitRefs() {
    ResolveTemplate();
    TFBParamCalc::InitRefs();
    isUnfit = !UnfitReference().isEmpty();
}

// The template's program is compiled for the kinds of the template's fields, and would misread any other value. A
// working copy knows its template only by the reference.
QString TDataExample::UnfitReference() const {
    const auto* shared = Device() ? dynamic_cast<TDataClass*>(Device()->FBByAddr(RefAt(ClassSlot))) : nullptr;
    const auto shape = [](TStorage s) { return s == fdtBool ? fdtByte : s == fdtWord ? fdtInt : s; };
    for (int n = ClassSlot + 1; shared && n <= std::min(RefCount(), shared->OwnFieldCount); ++n) {
        if (!RefAt(n) || !shared->IsInstanceField(n)) continue;
        const TStorage bound = RefTarget(n).Storage, wanted = shared->FldInfoByIndex(n)->Storage;
        if (bound != fdtUnknown && shape(bound) != shape(wanted))
            return Format(u"В %s поле %s ссылается на значение типа %s, а в шаблоне оно типа %s.", DescribeFB(this),
                          shared->FieldName(n), QString::fromUtf16(StorageNames[bound]),
                          QString::fromUtf16(StorageNames[wanted]));
    }
    return {};
}

void TDataExample::Start() {
    if (tmpl != synced) InitRefs();
    TDataClass::Start();
}

void TDataExample::Serve() {
    if (!RunsElsewhere() && isUnfit) {
        Guarded(u"TDataExample.Serve", this, [this] { throw EError(UnfitReference()); });
    } else if (!RunsElsewhere()) {
        const QStringView where = tmpl ? u"TDataClass Калькуляторы данного шаблона отключены до перекомпиляции."
                                       : u"TDataExample.Serve Calc Exec. Калькулятор отключен до перекомпиляции.";
        Guarded(where, tmpl ? static_cast<TFB*>(tmpl) : this, [this] { GetCalc()->Run(Calc.Params); });
    }
    TFBData::Serve();
}

// Each foreign controller receives the template's code once, with its first instance there.
bool TDataExample::CarriesCode() const {
    if (!tmpl || tmpl->Device() == Device()) return false;
    for (const TFB* fb : Project()->CalcInstances)
        if (fb->Device() == Device() && static_cast<const TDataExample*>(fb)->tmpl == tmpl) return fb == this;
    throw EAssert(u"Экземпляр вне списка проекта: "_s + Name());
}

void TDataExample::SaveExtra(TByteWriter& block, quint32 flags) {
    if (!(flags & sfNames) && CarriesCode()) TDataClass::SaveExtra(block, flags);
}

// @class PATH: the template, which must stand before its instances.
void TDataExample::Define(const QString& what, const QString& text) {
    if (what != u"class") return TDataClass::Define(what, text);
    const TFBAddr a = Project()->TextToFBRef(Device(), text);
    tmpl = dynamic_cast<TDataClass*>(Device()->FBByAddr(a));
    if (!tmpl || !tmpl->Is(kyCalcTemplate)) return TFB::Define(what, text);
    Refs[ClassSlot - 1] = a;
    SyncWithClass(false);
}

// ── Texts, as somebody may have changed them for the template ───────────────────────────────────────────────────────

QString TDataExample::ValueName(int n, const TFieldValue& value) const {
    QString text = TDataClass::ValueName(n, value);
    if (tmpl && DisplayHooks.ValueName) DisplayHooks.ValueName(*tmpl, n, value, text);
    return text;
}
QString TDataExample::ValueIdent(int n, const TFieldValue& value) const {
    QString text = TDataClass::ValueIdent(n, value);
    if (tmpl && DisplayHooks.ValueIdent) DisplayHooks.ValueIdent(*tmpl, n, value, text);
    return text;
}
quint8 TDataExample::FieldAlarmState(int n) const {
    quint8 level = TDataClass::FieldAlarmState(n);
    if (tmpl && DisplayHooks.AlarmLevel) DisplayHooks.AlarmLevel(*tmpl, n, FieldValue(n), level);
    return level;
}
