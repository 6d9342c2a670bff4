// What a discrete module has switched on, as far as it has taken orders and told of them. An order names all outputs,
// so it would also switch on again what the module has lost with its power, and nobody has ordered that. So the module
// is asked before it. The words are those on the line, on the far side of any inversion.
#pragma once

#include <utility>

#include <QtGlobal>

class THeldOutputs {
public:
    bool MustAsk(quint16 order, bool justHeard) const { return missed || ((on & order) && !justHeard); }
    void Sent(quint16 order) { on &= order; }
    void Taken(quint16 order) {
        on = order;
        missed = 0;
        fallen &= ~order;
        dropped &= ~order;
    }
    void Told(quint16 outputs) {
        const quint16 missing = on & ~outputs;
        if (std::exchange(missed, missing) != missing) return;  // one answer may be garbled
        Taken(outputs);
        fallen |= missing;
        dropped |= missing;
    }
    // It has been away for long. A start that could not reach it is no order any more: nobody reckons with it.
    void WasAway(quint16 order) {
        fallen |= ~on;
        dropped |= order & ~on;
    }
    quint16 Late(quint16 order) const { return order & ~on; }  // what has not got through yet
    bool HaveFallen() const { return fallen != 0; }
    quint16 TakeFallen() { return std::exchange(fallen, 0); }
    quint16 TakeDropped() { return std::exchange(dropped, 0); }  // of those what had been ordered on until then

private:
    quint16 on = 0, missed = 0, fallen = 0, dropped = 0;  // missed: has been found off once
};
