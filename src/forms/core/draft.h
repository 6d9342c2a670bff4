// What a form has edited and not yet applied: a working copy of the block, and the snapshot that tells the edits from
// what was there. Where the program runs the project alone (nrRunner) both are the block itself, and an edit takes
// effect when it is stored. Whoever calls holds the project's lock.
#pragma once

#include <map>
#include <set>

#include "forms/core/plant_access.h"

class TFBDraft {
public:
    TFBDraft(TPlantAccess& access, TFB& fb);

    TFB& FB;
    TFB& EditFB() const { return edit ? *edit : FB; }
    bool IsBlockItself() const { return !edit; }

    // Fields go through these, never through the copy's memory or SetFieldValue: a copy lacks the grafted fields, and
    // some of its own stand for values of the running plant.
    TFieldValue Value(int n) const;
    void Store(int n, const TFieldValue& value, bool despiteRefusal = false);
    bool IsEdited(int n) const;
    void TakeLive(int n);  // drops the edit: the copies get the block's present value

    void SetRef(int n, TFBAddr target);
    void Relink(int n, TFBAddr target);  // the same by the rule of the page "Ссылки", now and again at the apply
    void SetTrustMode(int n, int mode);
    void SetRefLocked(int n, bool locked);

    // ── The apply where the block is written directly
    void CheckEdits() const;  // throws the refusal of the first edit that the present level does not allow
    void WriteChanges();      // the edited fields, references and trust modes; nothing else
    void Reload();            // the copies become what the block is now

    // ── The apply in a workstation
    void Send(bool save, TWriteReply reply);
    void Sent();          // the server has answered: the edits count as taken
    void NotConfirmed();  // it has them, but has not answered in time: they stay edits

private:
    bool Holds(int n) const;  // the copy has a value of its own for this field
    std::map<int, TFieldValue> Edits() const;
    bool RefsComparable() const;
    void WriteChangedRefs();
    void RepeatUnconfirmed();

    TPlantAccess& access;
    TFBPtr edit, orig;
    std::vector<bool> held;                     // by field number
    std::map<int, TFieldValue> outside, taken;  // of the other fields: the edits, and those that the server has taken
    // What was sent and not confirmed. The plant may have it or not, so the next apply sends these fields and
    // references even where the edit was taken back.
    std::map<int, TFieldValue> unconfirmed;
    std::map<int, TFBAddr> unconfirmedRefs;
    std::set<int> forced;    // fields stored in spite of a refusal
    std::set<int> relinked;  // references changed by hand; a compiler changes them at any level
};
