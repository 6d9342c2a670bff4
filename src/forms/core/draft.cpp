#include "forms/core/draft.h"

#include "base/format.h"
#include "engine/naming.h"
#include "forms/fields/edit_rules.h"

namespace {

[[noreturn]] void RefuseLink(const TFB& fb, int n) {
    throw EError(Format(u"Нет прав на изменение ссылки %s.", GetRefName(fb, n)));
}

}  // namespace

TFBDraft::TFBDraft(TPlantAccess& access, TFB& fb) : FB(fb), access(access) {
    if (access.Role() == nrRunner) return;
    edit = fb.MakeWorkingCopy();
    orig = fb.MakeWorkingCopy();
    Reload();
}

// CopyFrom brings only what files keep, and turns references to grafted fields into their stored form.
void TFBDraft::Reload() {
    if (!edit) return;
    for (TFB* copy : {edit.get(), orig.get()}) {
        copy->CopyFrom(FB);
        if (copy->RefCount() == FB.RefCount()) copy->Refs = FB.Refs;
        copy->RefModes = FB.RefModes;
        copy->RefLockMask = FB.RefLockMask;
    }
    held.assign(size_t(FB.OwnFieldCount) + 1, false);
    for (int n = 1; n <= FB.OwnFieldCount; ++n) {
        const void *mine = edit->FieldAddr(n), *before = orig->FieldAddr(n);
        held[size_t(n)] = mine && before && mine != before && mine != FB.FieldAddr(n);
        TakeLive(n);
    }
    outside.clear();
    taken.clear();
    forced.clear();
    relinked.clear();
}

bool TFBDraft::Holds(int n) const {
    if (n < 1 || n >= int(held.size()) || n > edit->OwnFieldCount || n > orig->OwnFieldCount) return false;
    const TStorage kind = FB.FieldStorageKind(n);
    return held[size_t(n)] && edit->FieldStorageKind(n) == kind && orig->FieldStorageKind(n) == kind;
}

TFieldValue TFBDraft::Value(int n) const {
    if (Holds(n)) return edit->FieldValue(n);
    for (const auto* values : {&outside, &taken})
        if (const auto it = values->find(n); it != values->end()) return it->second;
    return FB.FieldValue(n);
}

void TFBDraft::Store(int n, const TFieldValue& value, bool despiteRefusal) {
    if (!edit) return access.Write(FB, n, value);
    Assert(value.Kind == FB.FieldStorageKind(n));
    if (const QString why = value.WhyUnwritable(); !why.isEmpty()) throw ERangeError(why);
    if (despiteRefusal) forced.insert(n);
    if (Holds(n)) return value.Write(edit->FieldAddr(n));
    outside.erase(n);
    if (value != Value(n)) outside[n] = value;
}

bool TFBDraft::IsEdited(int n) const {
    return Holds(n) ? edit->FieldValue(n) != orig->FieldValue(n) : outside.contains(n);
}

void TFBDraft::TakeLive(int n) {
    outside.erase(n);
    taken.erase(n);
    if (const TFieldValue value = FB.FieldValue(n); value.Kind != fdtUnknown && Holds(n))
        for (TFB* copy : {edit.get(), orig.get()}) value.Write(copy->FieldAddr(n));
}

// An apply never gives a command.
std::map<int, TFieldValue> TFBDraft::Edits() const {
    std::map<int, TFieldValue> edits = outside;
    for (int n = 1; n < int(held.size()); ++n)
        if (IsEdited(n)) edits[n] = Value(n);
    if (const TFieldInfo* command = FB.CommandFieldInfo()) edits.erase(command->Number);
    return edits;
}

// ── References ──────────────────────────────────────────────────────────────────────────────────────────────────────

void TFBDraft::SetRef(int n, TFBAddr target) {
    access.CheckNotLost();
    if (std::exchange(EditFB().Refs.at(size_t(n - 1)), target) != target && !edit) access.Project().RefChanged(FB, n);
}

void TFBDraft::Relink(int n, TFBAddr target) {
    if (!CanEditRefLink(EditFB(), n)) RefuseLink(EditFB(), n);
    SetRef(n, target);
    if (edit) relinked.insert(n);
}

// SetRefTrustMode would bind the copy's references to the running plant.
void TFBDraft::SetTrustMode(int n, int mode) {
    if (!edit) return FB.SetRefTrustMode(n, mode);
    const int shift = 2 * (n - 1);
    edit->RefModes = (edit->RefModes & ~(3u << shift)) | quint32(mode) << shift;
}

void TFBDraft::SetRefLocked(int n, bool locked) {
    quint16& mask = EditFB().RefLockMask;
    mask = quint16((mask & ~(1 << (n - 1))) | int(locked) << (n - 1));
}

bool TFBDraft::RefsComparable() const {
    return edit && edit->RefCount() == FB.RefCount() && orig->RefCount() == FB.RefCount();
}

// ── The apply ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TFBDraft::CheckEdits() const {
    for (const auto& [n, value] : Edits())
        if (const QString refusal = FieldRefusal(FB, n);
            !refusal.isEmpty() && !(forced.contains(n) && MayOverrideRefusal(FB)))
            throw EError(refusal);
    for (const int n : relinked)
        if (edit->RefAt(n) != orig->RefAt(n) && !CanEditRefLink(*edit, n)) RefuseLink(*edit, n);
}

void TFBDraft::WriteChanges() {
    if (!edit) return;
    for (const auto& [n, value] : Edits()) access.Write(FB, n, value);
    if (RefsComparable()) WriteChangedRefs();
}

void TFBDraft::WriteChangedRefs() {
    TProject& project = access.Project();
    project.BeginUpdate();
    try {
        for (int n = 1; n <= FB.RefCount(); ++n) {
            if (edit->RefAt(n) != orig->RefAt(n)) {
                FB.Refs[size_t(n - 1)] = edit->RefAt(n);
                project.RefChanged(FB, n);
            }
            if (edit->RefTrustMode(n) != orig->RefTrustMode(n)) FB.SetRefTrustMode(n, edit->RefTrustMode(n));
        }
        FB.RefLockMask ^= (FB.RefLockMask ^ edit->RefLockMask) & (edit->RefLockMask ^ orig->RefLockMask);
    } catch (...) {
        project.EndUpdate();
        throw;
    }
    project.EndUpdate();
}

void TFBDraft::Send(bool save, TWriteReply reply) {
    access.CheckNotLost();
    RepeatUnconfirmed();
    access.Server()->ApplyFBChanges(save, FB, *edit, *orig, std::move(reply), outside);
}

void TFBDraft::RepeatUnconfirmed() {
    for (const auto& [n, sent] : unconfirmed) {
        if (IsEdited(n)) continue;
        if (Holds(n))
            sent.Write(orig->FieldAddr(n));
        else
            outside[n] = Value(n);
    }
    for (const auto& [n, sent] : unconfirmedRefs)
        if (RefsComparable() && edit->RefAt(n) == orig->RefAt(n)) orig->Refs[size_t(n - 1)] = sent;
}

void TFBDraft::NotConfirmed() {
    for (const auto& [n, value] : Edits()) unconfirmed[n] = value;
    for (int n = 1; RefsComparable() && n <= FB.RefCount(); ++n)
        if (edit->RefAt(n) != orig->RefAt(n)) unconfirmedRefs[n] = edit->RefAt(n);
}

// The block is no guide here: the new values come back from the server a moment later.
void TFBDraft::Sent() {
    for (const auto& [n, value] : Edits())
        if (Holds(n))
            value.Write(orig->FieldAddr(n));
        else
            taken[n] = value;
    outside.clear();
    relinked.clear();
    unconfirmed.clear();
    unconfirmedRefs.clear();
    orig->Refs = edit->Refs;
}
