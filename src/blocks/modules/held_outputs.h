// What a discrete module has switched on, as far as it has taken orders and told of them. An order names all outputs,
// so it would also switch on again what the module has lost with its power, and nobody has ordered that. So the module
// is asked before it. The words are those on the line, on the far side of any inversion.
#pragma once

#include <utility>

#include <QtGlobal>

class THeldOutputs {
public:
    bool MustAsk(quint16 order, bool justHeard) const {
        return (on & order) && (tells ? missed || !justHeard : MayTell());
    }
    bool MayTell() const { return on && !tells && questions > 0; }  // that is found out by asking
    bool Tells() const { return tells; }
    void Asked() {
        if (!tells) --questions;
    }
    void Sent(quint16 order) { on &= order; }
    void Taken(quint16 order) {
        on = order;
        missed = 0;
        fallen &= ~order;
    }
    void Told(quint16 outputs) {
        const quint16 missing = on & ~outputs;
        tells = tells || (on && !missing);
        if (!tells) return;
        if (std::exchange(missed, missing) != missing) return;  // one answer may be garbled, or another's
        Taken(outputs);
        fallen |= missing;
    }
    // The module has been silent or has refused an order. One that doesn't tell must be thought to have lost all. And a
    // start that could not reach it for long is no order any more: nobody reckons with it.
    void CameBack(bool afterLong) {
        questions = mostQuestions;
        if (afterLong) fallen |= ~on;
        if (!tells) fallen |= std::exchange(on, 0);
    }
    bool HaveFallen() const { return fallen != 0; }
    quint16 TakeFallen() { return std::exchange(fallen, 0); }

private:
    static constexpr int mostQuestions = 3;

    quint16 on = 0, missed = 0, fallen = 0;  // missed: has been found off once
    bool tells = false;                      // it has shown what it had taken; some modules never do
    int questions = mostQuestions;
};
