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
    }
    void Told(quint16 outputs) {
        const quint16 missing = on & ~outputs;
        if (std::exchange(missed, missing) != missing) return;  // one answer may be garbled
        Taken(outputs);
        if (missing) Lose(missing);
    }
    // It has been away for long. A start that could not reach it is no order any more: nobody reckons with it.
    void WasAway(quint16 order) { Lose(order & ~on); }
    quint16 Late(quint16 order) const { return order & ~on; }  // what has not got through yet
    bool HasLost() const { return hasLost; }
    quint16 TakeLost() {  // what had been ordered on until then
        hasLost = false;
        return std::exchange(lost, 0);
    }

private:
    void Lose(quint16 outputs) {
        hasLost = true;
        lost |= outputs;
    }

    quint16 on = 0, lost = 0;
    quint16 missed = 0;    // has been found off once
    bool hasLost = false;  // its power, and the machines have not been told yet
};
