// What a form has edited and not yet applied. All else is the plant's: a working copy follows the block in what nobody
// has edited, and a snapshot of the block tells its edits. Where the program runs the project alone (nrRunner) both are
// the block itself, and an edit takes effect when it is stored. Whoever calls holds the project's lock.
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
    TFieldValue Value(int n) const;  // the edited one, or the plant's
    void Store(int n, const TFieldValue& value, bool despiteRefusal = false);
    void Write(int n, const TFieldValue& value);  // at once, without the apply; drops the edit
    bool IsEdited(int n) const { return edits.contains(n); }
    bool IsCommand(int n) const;  // which no apply gives, so it takes no edit
    void Refresh();               // the copy takes over what has changed in the plant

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
    struct TSent {
        TFieldValue Value, Before;  // what was sent, and what the plant had then
    };

    bool Holds(int n) const;  // the copy has a value of its own for this field
    bool RefsComparable() const;
    void WriteChangedRefs();
    void RepeatUnconfirmed();

    TPlantAccess& access;
    TFBPtr edit, orig;
    std::vector<bool> held;  // by field number
    std::map<int, TFieldValue> edits;
    // A workstation shows what it has sent until the plant has answered by the value itself.
    std::map<int, TSent> sent;
    TTickTimer sinceSent;
    // References that were sent and not confirmed. The plant may have them or not, so the next apply sends them even
    // where the edit was taken back.
    std::map<int, TFBAddr> unconfirmedRefs;
    std::set<int> forced;    // fields stored in spite of a refusal
    std::set<int> relinked;  // references changed by hand; a compiler changes them at any level
};
