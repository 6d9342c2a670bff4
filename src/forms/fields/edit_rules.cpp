#include "forms/fields/edit_rules.h"

#include "base/format.h"
#include "engine/catalogue.h"
#include "engine/device.h"
#include "engine/name_scope.h"

const QStringList AccessLevelNames{u"оператор"_s, u"наладчик"_s, u"администратор"_s, u"симулятор"_s,
                                   u"проектировщик"_s};

namespace {

constexpr int refsWithTrust = 16;
constexpr quint8 ownLevelFlag = 1 << 2;  // in TFieldState::StateFlags

const QStringList digitalTrustNames{u"Вход"_s, u"Имитация"_s, u"Всегда Off"_s, u"Всегда On"_s};
const QStringList otherTrustNames{u"Вход"_s, u"Имитация"_s, u"Всегда 0"_s};

QString RefusalBecause(const TFB& fb, int n, const QString& reason) {
    return Format(u"Нельзя изменять значение поля %s (%s) в ФБ %s, потому что %s.", fb.FieldName(n),
                  QString::fromUtf16(DataTypeNames[fb.FieldDataType(n)]).toLower(), fb.Device()->FBName(&fb), reason);
}

QString LevelName(const TFB& fb) {
    return AccessLevelNames.value(fb.SecurityLevel());
}

QString DefaultLevelRefusal(const TFB& fb, int n) {
    return RefusalBecause(fb, n, Format(u"текущий уровень доступа по умолчанию (%s) запрещает это", LevelName(fb)));
}

}  // namespace

QString FieldRefusal(const TFB& fb, int n) {
    if (fb.CanOperatorSetField(n)) return {};
    const TDataType type = fb.FieldDataType(n);
    if (!IsEditableAccess(type))
        return Format(u"Нельзя изменять значение поля %s в ФБ %s, потому что поля типа <%s> не редактируются вообще.",
                      fb.FieldName(n), fb.Device()->FBName(&fb), QString::fromUtf16(DataTypeNames[type]).toLower());
    const TFieldState state =
        n <= int(fb.States.size()) ? fb.States[size_t(n - 1)] : TFieldState{{}, {}, AccessLevelForType(type)};
    if (state.Level <= fb.SecurityLevel())
        return RefusalBecause(
            fb, n,
            fb.NodeRunsPlant() ? u"это технически невозможно"_s : u"такие поля нельзя менять на ВУ или СУ-слейве"_s);
    if (!(state.StateFlags & ownLevelFlag)) return DefaultLevelRefusal(fb, n);
    return RefusalBecause(fb, n, Format(u"это запрещено проектантом для текущего уровня доступа (%s)", LevelName(fb)));
}

QString LevelRefusal(const TFB& fb, int n) {
    return fb.CanOperatorSetField(n) ? DefaultLevelRefusal(fb, n) : FieldRefusal(fb, n);
}

bool MayOverrideRefusal(const TFB& fb) {
    return fb.SecurityLevel() == smSimulate && fb.NodeRunsPlant();
}

bool CanEditField(const TFB* fb, int n) {
    if (!fb || !fb->FieldAddr(n) || fb->FieldStorageKind(n) == fdtFB || fb->FieldStorageKind(n) == fdtUnknown)
        return false;
    return (fb->SecurityLevel() == smSimulate && fb->FieldValueValid(fb->FldInfoByIndex(n))) ||
           fb->CanOperatorSetField(n);
}

// ── References ──────────────────────────────────────────────────────────────────────────────────────────────────────

bool HasTrustMode(const TRefInfo* info) {
    return info && (info->Access == acTrusted || info->Access == acSimulated);
}

bool RefTrustAllowed(const TFB& fb, int n) {
    if (const TRefInfo* info = fb.RefInfo(n); !info || info->Access == acUnused) return false;
    if (const int count = fb.EditableRefCount(); count >= 0) return n <= count;
    const TRefMode mode = FBRegistrationRefMode(fb);
    return mode == rmFixed || (mode == rmFirstEditable && n <= FindFBRegistration(fb)->RefLimit);
}

bool CanEditRefLink(const TFB& fb, int n) {
    return fb.SecurityLevel() >= (fb.MaskBitClear(n) ? smAdmin : smEditor) && RefTrustAllowed(fb, n);
}

bool CanEditRefTrust(const TFB& fb, int n) {
    return fb.NodeRunsPlant() && n <= refsWithTrust && RefTrustAllowed(fb, n) && HasTrustMode(fb.RefInfo(n)) &&
           fb.MaskBitClear(n);
}

bool CanEditRefAccess(const TFB& fb, int n) {
    return fb.NodeRunsPlant() && n <= refsWithTrust && fb.SecurityLevel() == smEditor && RefTrustAllowed(fb, n) &&
           HasTrustMode(fb.RefInfo(n));
}

std::vector<TNamedValue> FillTrustModeNames(const TRefInfo& info) {
    const bool digital = info.Kind == rkBoolIn || info.Kind == rkBoolOut || info.Kind == rkBool;
    const QStringList& names = digital ? digitalTrustNames : otherTrustNames;
    std::vector<TNamedValue> list;
    for (int mode = 0; mode < names.size(); ++mode)
        if (mode != tmNone || info.Access != acTrusted) list.push_back({names[mode], quint32(mode)});
    return list;
}

int TrustModeByName(const QString& name) {
    return int(std::max(digitalTrustNames.indexOf(name), otherTrustNames.indexOf(name)));
}

TFBAddr RefFromText(const TFB& fb, const QString& typed, TRefKind kind) {
    const QString text = typed.trimmed();
    if (text.isEmpty()) return {};
    const TFBAddr found = kind == rkFB ? ResolveFBRefText(fb, text) : ResolveFieldRefText(fb, text);
    const TFB* target = fb.Device()->FBByAddr(found);
    const bool takesBlock = kind == rkFB || kind == rkFBCalc || kind == rkAny;
    if (!found || !target || !(found.Field ? RefKindAdmits(kind, target->FieldStorageKind(found.Field)) : takesBlock))
        throw EError(u"Неверная ссылка или не того типа"_s);
    return found;
}

void DeleteRefs(TFB& fb, std::vector<int> numbers, const std::function<void(int)>& deleted) {
    for (int n = fb.RefCount(); n >= 1; --n) {
        if (!std::ranges::count(numbers, n)) continue;
        std::copy(fb.Refs.begin() + n, fb.Refs.end(), fb.Refs.begin() + (n - 1));
        if (deleted) deleted(n);
    }
}
