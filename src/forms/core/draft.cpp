#include "forms/core/draft.h"

#include "base/format.h"
#include "engine/naming.h"
#include "forms/fields/edit_rules.h"

namespace {

constexpr quint32 longestWayBack = 300;  // ticks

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
    }
    edits.clear();
    forced.clear();
    relinked.clear();
    Refresh();
}

bool TFBDraft::Holds(int n) const {
    if (n < 1 || n >= int(held.size()) || n > edit->OwnFieldCount || n > orig->OwnFieldCount) return false;
    const TStorage kind = FB.FieldStorageKind(n);
    return held[size_t(n)] && edit->FieldStorageKind(n) == kind && orig->FieldStorageKind(n) == kind;
}

void TFBDraft::Refresh() {
    if (!edit) return;
    for (int n = 1; n < int(held.size()); ++n) {
        const TFieldValue live = FB.FieldValue(n);
        if (live.Kind == fdtUnknown || !Holds(n)) continue;
        live.Write(orig->FieldAddr(n));
        (IsEdited(n) ? edits.at(n) : live).Write(edit->FieldAddr(n));
    }
    for (int n = 1; RefsComparable() && n <= FB.RefCount(); ++n) {
        TFBAddr &mine = edit->Refs[size_t(n - 1)], &before = orig->Refs[size_t(n - 1)];
        if (mine == before) mine = FB.RefAt(n);
        before = FB.RefAt(n);
    }
}

TFieldValue TFBDraft::Value(int n) const {
    if (const auto it = edits.find(n); it != edits.end()) return it->second;
    const TFieldValue live = FB.FieldValue(n);
    const auto it = sent.find(n);
    const bool isUnderway = it != sent.end() && live == it->second.Before && sinceSent.Elapsed() < longestWayBack;
    return isUnderway ? it->second.Value : live;
}

void TFBDraft::Store(int n, const TFieldValue& value, bool despiteRefusal) {
    if (!edit) return access.Write(FB, n, value);
    Assert(value.Kind == FB.FieldStorageKind(n));
    if (const QString why = value.WhyUnwritable(); !why.isEmpty()) throw ERangeError(why);
    if (IsCommand(n)) return;
    if (despiteRefusal) forced.insert(n);
    edits[n] = value;
}

void TFBDraft::Write(int n, const TFieldValue& value) {
    const TFieldValue before = FB.FieldValue(n);
    access.Write(FB, n, value);
    edits.erase(n);
    if (!access.Server()) return;
    sent[n] = {value, before};
    sinceSent.Start();
}

bool TFBDraft::IsCommand(int n) const {
    const TFieldInfo* command = FB.CommandFieldInfo();
    return edit && command && command->Number == n;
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
    for (const auto& [n, value] : edits)
        if (const QString refusal = FieldRefusal(FB, n);
            !refusal.isEmpty() && !(forced.contains(n) && MayOverrideRefusal(FB)))
            throw EError(refusal);
    for (const int n : relinked)
        if (edit->RefAt(n) != orig->RefAt(n) && !CanEditRefLink(*edit, n)) RefuseLink(*edit, n);
}

void TFBDraft::WriteChanges() {
    if (!edit) return;
    for (const auto& [n, value] : edits) access.Write(FB, n, value);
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
    Refresh();
    RepeatUnconfirmed();
    std::map<int, TFieldValue> further;  // the edits by which the copies do not differ
    for (const auto& [n, value] : edits) {
        const TFieldValue before = FB.FieldValue(n);
        if (!Holds(n) || value == before) further[n] = value;
        sent[n] = {value, before};
    }
    access.Server()->ApplyFBChanges(save, FB, *edit, *orig, std::move(reply), further);
}

void TFBDraft::RepeatUnconfirmed() {
    for (const auto& [n, target] : unconfirmedRefs)
        if (RefsComparable() && edit->RefAt(n) == orig->RefAt(n)) orig->Refs[size_t(n - 1)] = target;
}

void TFBDraft::NotConfirmed() {
    for (int n = 1; RefsComparable() && n <= FB.RefCount(); ++n)
        if (edit->RefAt(n) != orig->RefAt(n)) unconfirmedRefs[n] = edit->RefAt(n);
}

void TFBDraft::Sent() {
    sinceSent.Start();
    edits.clear();
    relinked.clear();
    unconfirmedRefs.clear();
    orig->Refs = edit->Refs;
}
