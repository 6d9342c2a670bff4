#include "forms/core/draft.h"

#include "base/format.h"
#include "engine/naming.h"
#include "forms/fields/edit_rules.h"

namespace {

constexpr quint32 longestWayBack = 300;  // ticks

void CheckLink(const TFB& fb, int n) {
    if (!CanEditRefLink(fb, n)) throw EError(Format(u"Нет прав на изменение ссылки %s.", GetRefName(fb, n)));
}

}  // namespace

TFBDraft::TFBDraft(TPlantAccess& access, TFB& fb) : FB(fb), access(access) {
    if (access.Role() != nrRunner) Applied();
}

// The copy brings only what files keep, and references to grafted fields in their stored form. A field that lies behind
// a reference is the running plant's, so the edited references come last.
void TFBDraft::Refresh() {
    if (!copy) return;
    if (copy->RefCount() == FB.RefCount()) copy->Refs = FB.Refs;
    for (int n = 1; n <= std::min(copy->OwnFieldCount, FB.OwnFieldCount); ++n) {
        const TFieldValue value = Value(n);
        void* own = copy->FieldAddr(n);
        if (own && own != FB.FieldAddr(n) && value.Kind == copy->FieldStorageKind(n)) value.Write(own);
    }
    for (const auto& [n, target] : edits.Refs) copy->Refs.at(size_t(n - 1)) = target;
}

TFieldValue TFBDraft::Value(int n) const {
    if (const auto it = edits.Fields.find(n); it != edits.Fields.end()) return it->second;
    const TFieldValue live = FB.FieldValue(n);
    const auto it = sent.find(n);
    const bool isUnderway = it != sent.end() && live == it->second.Before && sinceSent.Elapsed() < longestWayBack;
    return isUnderway ? it->second.Value : live;
}

void TFBDraft::Store(int n, const TFieldValue& value, bool despiteRefusal) {
    if (!copy) return access.Write(FB, n, value);
    Assert(value.Kind == FB.FieldStorageKind(n));
    if (const QString why = value.WhyUnwritable(); !why.isEmpty()) throw ERangeError(why);
    if (IsCommand(n)) return;
    if (despiteRefusal) forced.insert(n);
    edits.Fields[n] = value;
}

void TFBDraft::Write(int n, const TFieldValue& value) {
    const TFieldValue before = FB.FieldValue(n);
    access.Write(FB, n, value);
    edits.Fields.erase(n);
    if (!access.Server()) return;
    sent[n] = {value, before};
    sinceSent.Start();
}

bool TFBDraft::IsCommand(int n) const {
    const TFieldInfo* command = FB.CommandFieldInfo();
    return copy && command && command->Number == n;
}

// ── References ──────────────────────────────────────────────────────────────────────────────────────────────────────

void TFBDraft::SetRef(int n, TFBAddr target) {
    access.CheckNotLost();
    if (std::exchange(EditFB().Refs.at(size_t(n - 1)), target) == target) return;
    if (copy)
        edits.Refs[n] = target;
    else
        access.Project().RefChanged(FB, n);
}

void TFBDraft::Relink(int n, TFBAddr target) {
    CheckLink(EditFB(), n);
    SetRef(n, target);
    relinked.insert(n);
}

void TFBDraft::SetTrustMode(int n, int mode) {
    if (!copy) return FB.SetRefTrustMode(n, mode);
    copy->StoreRefTrustMode(n, mode);
    retrusted.insert(n);
}

void TFBDraft::SetRefLocked(int n, bool locked) {
    EditFB().LockRef(n, locked);
    relocked.insert(n);
}

// ── The apply ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TFBDraft::CheckEdits() const {
    for (const auto& [n, value] : edits.Fields)
        if (const QString refusal = FieldRefusal(FB, n);
            !refusal.isEmpty() && !(forced.contains(n) && MayOverrideRefusal(FB)))
            throw EError(refusal);
    for (const auto& [n, target] : edits.Refs)
        if (relinked.contains(n)) CheckLink(EditFB(), n);
}

void TFBDraft::WriteChanges() {
    if (!copy) return;
    for (const auto& [n, value] : edits.Fields) access.Write(FB, n, value);
    for (const auto& [n, target] : edits.Refs) FB.Refs.at(size_t(n - 1)) = target;
    TProject& project = access.Project();
    project.BeginUpdate();
    for (const auto& [n, target] : edits.Refs) project.RefChanged(FB, n);
    project.EndUpdate();
    for (const int n : retrusted) FB.SetRefTrustMode(n, copy->RefTrustMode(n));
    for (const int n : relocked) FB.LockRef(n, !copy->MaskBitClear(n));
}

void TFBDraft::Send(bool save, TWriteReply reply) {
    access.CheckNotLost();
    for (const auto& [n, value] : edits.Fields) sent[n] = {value, FB.FieldValue(n)};
    access.Server()->ApplyFBChanges(save, FB, edits, std::move(reply));
}

void TFBDraft::Applied() {
    sinceSent.Start();
    edits = {};
    for (auto* numbers : {&retrusted, &relocked, &relinked, &forced}) numbers->clear();
    if (access.Role() == nrRunner) return;
    copy = FB.MakeWorkingCopy();
    copy->RefModes = FB.RefModes;
    copy->RefLockMask = FB.RefLockMask;
    Refresh();
}
