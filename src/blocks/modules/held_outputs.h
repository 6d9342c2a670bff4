// What a discrete module has switched on, as far as it has taken orders and told of them. An order names all outputs,
// so it would also switch on again what the module has lost with its power, and nobody has ordered that. So the module
// is asked before it. The words are those on the line, on the far side of any inversion.
#pragma once

#include <utility>

#include <QtGlobal>

class THeldOutputs {
public:
    bool MustAsk(quint16 order, bool justHeard) const {
        return missed || ((on & order) && (tells ? !justHeard : MayTell()));  // or an order would hide the loss
    }
    bool MayTell() const { return on && !tells && !asked && questions > 0; }  // that is found out by asking
    bool Tells() const { return tells; }
    void Asked() { asked = true; }
    void Sent(quint16 order) { on &= order; }
    void Taken(quint16 order) {
        NoteQuestion();
        on = order;
        missed = 0;
        fallen &= ~order;
        dropped &= ~order;
    }
    void Told(quint16 outputs) {
        const quint16 missing = on & ~outputs;
        tells = tells || (on && !missing);
        NoteQuestion();
        if (!tells) return;
        if (std::exchange(missed, missing) != missing) return;  // one answer may be garbled, or another's
        Taken(outputs);
        fallen |= missing;
        dropped |= missing;
    }
    // The module answers again. A start that could not reach it for long is no order any more: nobody reckons with it.
    // And a module that doesn't tell must be thought to have lost all by then.
    void CameBack(bool afterLong, quint16 order) {
        NoteQuestion();
        if (!afterLong) return;
        if (!tells) on = 0;
        fallen |= ~on;
        dropped |= order & ~on;
    }
    quint16 Late(quint16 order) const { return order & ~on; }  // what has not got through yet
    bool HaveFallen() const { return fallen != 0; }
    quint16 TakeFallen() { return std::exchange(fallen, 0); }
    quint16 TakeDropped() { return std::exchange(dropped, 0); }  // of those what had been ordered on until then

private:
    // The module has answered to this or something else.
    void NoteQuestion() {
        if (std::exchange(asked, false) && !tells) --questions;
    }

    quint16 on = 0, missed = 0, fallen = 0, dropped = 0;  // missed: has been found off once
    bool tells = false;                                   // it has shown what it had taken; some modules never do
    bool asked = false;
    int questions = 3;  // as often it is asked in vain
};
