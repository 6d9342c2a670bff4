// What a form has edited and not yet applied, by the numbers of fields and references. All else is the plant's, and a
// working copy shows the two together. Where the program runs the project alone (nrRunner) that is the block itself,
// and an edit takes effect when it is stored. Whoever calls holds the project's lock.
#pragma once

#include <map>
#include <set>

#include "forms/core/plant_access.h"

class TFBDraft {
public:
    TFBDraft(TPlantAccess& access, TFB& fb);

    TFB& FB;
    TFB& EditFB() const { return copy ? *copy : FB; }
    bool IsBlockItself() const { return !copy; }

    // Fields go through these, never through the copy's memory or SetFieldValue: a copy lacks the grafted fields, and
    // some of its own stand for values of the running plant.
    TFieldValue Value(int n) const;  // the edited one, or the plant's
    void Store(int n, const TFieldValue& value, bool despiteRefusal = false);
    void Write(int n, const TFieldValue& value);  // at once, without the apply; drops the edit
    bool IsEdited(int n) const { return edits.Fields.contains(n); }
    bool IsCommand(int n) const;  // which no apply gives, so it takes no edit
    void Refresh();               // the copy takes over what has changed in the plant

    void SetRef(int n, TFBAddr target);
    void Relink(int n, TFBAddr target);  // the same by the rule of the page "Ссылки", now and again at the apply
    void SetTrustMode(int n, int mode);
    void SetRefLocked(int n, bool locked);

    // ── The apply
    void CheckEdits() const;                  // throws the refusal of the first that the present level does not allow
    void WriteChanges();                      // into the block
    void Send(bool save, TWriteReply reply);  // from a workstation
    void Applied();                           // the plant has them; until then they stay edits

private:
    struct TSent {
        TFieldValue Value, Before;  // what was sent, and what the plant had then
    };

    TPlantAccess& access;
    TFBPtr copy;
    TFBEdits edits;
    std::set<int> retrusted, relocked;  // references whose trust mode or lock was edited; the copy has the new ones
    std::set<int> relinked;             // references changed by hand; a compiler changes them at any level
    std::set<int> forced;               // fields stored in spite of a refusal
    // A workstation shows what it has sent until the plant has answered by the value itself.
    std::map<int, TSent> sent;
    TTickTimer sinceSent;
};
