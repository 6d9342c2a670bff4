#include "blocks/calc/alarm_modifier.h"

#include <atomic>
#include <mutex>

#include <QHash>

#include "base/format.h"
#include "base/scoped.h"
#include "engine/naming.h"
#include "engine/project.h"
#include "st/procedures.h"

namespace {

const TValueNames purposes{{u"FmtState"_s, u"Level"_s, u"ValName"_s},
                           {u"Рассчёт текста"_s, u"Рассчёт уровня"_s, u"Рассчёт имени значения"_s}};

const TValueNames& Levels() {
    static const TValueNames levels{
        AlarmLevels.Texts, {u"Unknown"_s, u"Normal"_s, u"Debug"_s, u"Inform"_s, u"Warning"_s, u"Error"_s, u"Fatal"_s}};
    return levels;
}

// Several threads ask for texts, and a modifier keeps the question in its fields: so one lock serves them in turn.
struct TWatch {
    TFBAlm* Modifier;
    int Index;
};
std::recursive_mutex busy;
QHash<std::pair<const TProject*, quint32>, TWatch> watches;  // by GlobalId and field
std::atomic<bool> anyWatch = false;

template <class Fn>
void Modify(const TFB& fb, int n, const TFieldValue& value, Fn&& answer) {
    if (!anyWatch || value.Kind == fdtUnknown) return;
    const std::lock_guard lock(busy);
    const auto it = watches.constFind({fb.Project(), quint32(fb.GlobalId()) << 8 | quint32(n)});
    if (it != watches.cend()) answer(*it, quint8(value.Whole()));
}

template <TFBAlm::TPurpose Purpose>
void ModifyText(const TFB& fb, int n, const TFieldValue& value, QString& text) {
    Modify(fb, n, value, [&](const TWatch& w, quint8 v) { text = w.Modifier->TextFor(w.Index, v, text, Purpose); });
}
void ModifyLevel(const TFB& fb, int n, const TFieldValue& value, quint8& level) {
    Modify(fb, n, value, [&](const TWatch& w, quint8 v) { level = w.Modifier->LevelFor(w.Index, v, level); });
}

// The vector's element for this value of an alarm; nil for value 0, and for a vector of another kind or too short.
template <class T>
T* ElementFor(TFBVectorBase* vector, int alarm) {
    const bool has = vector && vector->ElemType() == StorageOf<T>() && alarm >= 1 && alarm <= vector->ChildCount();
    return has ? &vector->At<T>(alarm) : nullptr;
}

}  // namespace

void InstallAlarmModifiers() {
    DisplayHooks = {ModifyText<TFBAlm::puText>, ModifyText<TFBAlm::puIdent>, ModifyLevel};
}

// ── Modifier ────────────────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TFBAlm::Describe() {
    return {{fkCalc, 9},
            fbUpperOnly | fbInitRefsOnData,
            {F<&TFBAlm::DefaultText>(u"DefaultText"_s, u"Текст для значения 0"_s, dtTuning),
             F<&TFBAlm::DefValName>(u"DefValName"_s, u"Имя значения 0"_s, dtTuning),
             F<&TFBAlm::Index>(u"Index"_s, u"Номер поля в списке"_s, dtComputed),
             F<&TFBAlm::ForLevel>(u"ForLevel"_s, u"Для какого расчёта выполняется калькулятор"_s, dtComputed)
                 .Names(purposes),
             F<&TFBAlm::AlmValue>(u"AlmValue"_s, u"Текущее значение аларма"_s, dtComputed),
             F<&TFBAlm::OldText>(u"OldText"_s, u"Текущий текст"_s, dtComputed),
             F<&TFBAlm::NewText>(u"NewText"_s, u"Новый текст"_s, dtWorkData),
             F<&TFBAlm::OldLevel>(u"OldLevel"_s, u"Текущий уровень аларма"_s, dtComputed).Names(Levels()),
             F<&TFBAlm::NewLevel>(u"NewLevel"_s, u"Новый уровень аларма"_s, dtWorkData).Names(Levels())},
            {R<&TFBAlm::StrVect>(rkFB, u"StrVect"_s, u"Вектор строк"_s, acOptional).Target(fkParamVector),
             R<&TFBAlm::LevVect>(rkFB, u"LevVect"_s, u"Вектор уровней"_s, acOptional).Target(fkParamVector)}};
}

void TFBAlm::Done() {
    Watch(false);
    TFBCalc::Done();
}

void TFBAlm::SetChildCount(int n) {
    Assert(n >= FixedRefs(), u"У модификатора алармов не меньше двух ссылок"_s);
    watched = n - FixedRefs();
    if (n != RefCount()) SetNRefs(n);
}

void TFBAlm::SetNRefs(int n) {
    Refs.resize(size_t(n));
    Calc.SetParamCount(n);
}

const TRefInfo* TFBAlm::RefInfo(int n) const {
    static const TRefInfo alarm{rkByte, u"ByteAlarm"_s, u"Перечислимый аларм"_s, 0, 0, acRequiredNoValue};
    if (n <= FixedRefs()) return TFB::RefInfo(n);
    return n <= ChildCount() ? &alarm : TFBCalc::RefInfo(n);
}

void TFBAlm::Watch(bool on) {
    const std::lock_guard lock(busy);
    watches.removeIf([this](const auto& entry) { return entry.value().Modifier == this; });
    for (int i = 1; on && InProject() && i <= watched; ++i)
        if (const TFB* fb = RefTarget(FixedRefs() + i).FB; fb && fb->Device() == Device())
            watches[{Project(), quint32(fb->GlobalId()) << 8 | RefAt(FixedRefs() + i).Field}] = {this, i};
    anyWatch = !watches.isEmpty();
}

void TFBAlm::InitRefs() {
    TFBCalc::InitRefs();
    Watch(true);
}

void TFBAlm::Start() {
    TFBCalc::Start();
    Ok = true;
    Watch(true);
}

void TFBAlm::Serve() {
    const std::lock_guard lock(busy);
    TFBCalc::Serve();
}

void TFBAlm::Ask(int index, quint8 value, TPurpose purpose, const QString& text, quint8 level) {
    Index = qint16(index);
    AlmValue = value;
    ForLevel = purpose;
    OldText = NewText = text;
    OldLevel = NewLevel = level;
}

bool TFBAlm::RunModifier() {
    if (Calc.State != stFB) return true;
    std::vector<TTarget> known = Calc.Params;
    for (int n = 1; n < int(known.size()); ++n)
        if (TTarget& t = known[size_t(n)]; Needs(n, t) && !t.FB->KnowsField(t.Info->Number)) t.Value = nullptr;
    bool hasAll = true;
    Guarded(u"TFBAlm. Калькулятор отключен до перекомпиляции.", this, [&] {
        try {
            Calc.Run(known);
        } catch (const EStUnknown&) {
            hasAll = false;
        }
    });
    return hasAll;
}

// Not the alarm that is asked for, nor what the program itself makes.
bool TFBAlm::Needs(int param, const TTarget& t) const {
    const TProjectState& state = ProjectState();
    return t.FB && t.Info && t.FB->GlobalId() != GlobalId() && param != FixedRefs() + Index &&
           !Calc.ParamKinds[size_t(param)] && t.Value != &state.ConstantTrue && t.Value != &state.ConstantFalse;
}

QString TFBAlm::TextFor(int index, quint8 value, const QString& text, TPurpose purpose) {
    Ask(index, value, purpose, text, 0);
    const bool ident = purpose == puIdent;
    if (const QString* named = ElementFor<QString>(StrVect, value))
        NewText = ident ? StrVect->FieldName(value) : *named;
    else if (StrVect && value == 0)
        NewText = ident ? DefValName : DefaultText;
    return RunModifier() ? NewText : text;
}

quint8 TFBAlm::LevelFor(int index, quint8 value, quint8 level) {
    Ask(index, value, puLevel, {}, level);
    if (const quint8* other = ElementFor<quint8>(LevVect, value))
        NewLevel = *other;
    else if (LevVect && value == 0)
        NewLevel = 1;
    return RunModifier() ? NewLevel : level;
}

QString TFBAlm::CheckConfig() {
    QString text = TFBCalc::CheckConfig();
    for (int n = ChildCount() + 1; n <= RefCount(); ++n) {
        const TTarget t = RefTarget(n);
        if (!Needs(n, t)) continue;
        const int field = t.Info->Number;
        const bool isStored = HasProperty(t.Info->DataType, dpDesignOnly) && HasProperty(t.Info->DataType, dpStoredSU);
        if (!isStored && !t.FB->FieldArchiveFlag(field) && !t.FB->FieldTransferFlag(field))
            AddLine(text,
                    Format(u"В %s программа читает %s, а это поле не передаётся на ВУ. Аларм остаётся там при своём "
                           u"тексте и уровне.",
                           DescribeFB(this), Device()->RefToText(RefAt(n))));
    }
    return text;
}

// @watch PATH: one more field whose texts and levels it changes.
void TFBAlm::Define(const QString& what, const QString& text) {
    if (what != u"watch") return TFBCalc::Define(what, text);
    const TFBAddr a = Project()->TextToFieldRef(Device(), text);
    if (!a.Field) return TFB::Define(what, text);
    SetChildCount(ChildCount() + 1);
    Refs.back() = a;
}

// ── Mirrored alarm ──────────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TEnumAlm::Describe() {
    return {{fkService, 30},
            fbNoFlags,
            {F<&TEnumAlm::Alm>(u"Alm"_s, u"Перечислимый аларм"_s, dtAlarmSU)},
            {Ref(rkAny, u"AlmSrc"_s, u"Перечислимое поле (логическое или байтовое)"_s, acRequired),
             R<&TEnumAlm::Levels>(rkFB, u"AlmLevels"_s, u"Вектор уровней сообщений"_s, acOptional),
             R<&TEnumAlm::Names>(rkFB, u"AlmNames"_s, u"Вектор сообщений"_s, acOptional)}};
}

void TEnumAlm::InitRefs() {
    TFB::InitRefs();
    source = RefTarget(SourceRef());
    sourceField = int(RefAt(SourceRef()).Field);
    if (source.Storage != fdtBool && source.Storage != fdtByte) source = {};
}

void TEnumAlm::Serve() {
    if (source.Value) Alm = *static_cast<const quint8*>(source.Value);
}

quint8 TEnumAlm::FieldAlarmState(int n) const {
    if (!IsField<&TEnumAlm::Alm>(n)) return TFB::FieldAlarmState(n);
    if (const quint8* level = ElementFor<quint8>(Levels, Alm)) return *level;
    const bool isAlarm = source.Value && HasProperty(source.FB->FieldDataType(sourceField), dpAlarm);
    if (!isAlarm || asking) return 0;
    const TScoped guard(asking, true);
    return source.FB->FieldAlarmState(sourceField);
}

QString TEnumAlm::ValueName(int n, const TFieldValue& value) const {
    if (!IsField<&TEnumAlm::Alm>(n)) return TFB::ValueName(n, value);
    if (const QString* name = ElementFor<QString>(Names, quint8(value.Raw))) return *name;
    if (!source.Value || asking) return TFB::ValueName(n, value);
    const TScoped guard(asking, true);
    return source.FB->ValueNameHooked(sourceField, value);
}

QString TEnumAlm::CheckConfig() {
    const TTarget target = RefTarget(SourceRef());
    const bool fits = !RefAt(SourceRef()).Field || target.Storage == fdtBool || target.Storage == fdtByte;
    return fits ? QString()
                : Format(u"В %s ссылка AlmSrc должна указывать на ЛОГИЧЕСКОЕ или БАЙТОВОЕ поле.", DescribeFB(this));
}
