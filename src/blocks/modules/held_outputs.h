// What a discrete module has switched on. An order names all outputs, so it would also switch on again what the module
// has lost with its power, and nobody has ordered that. So the module is asked before it. The words are those on the
// line, on the far side of any inversion.
#pragma once

#include <optional>
#include <utility>

#include <QtGlobal>

class THeldOutputs {
public:
    bool MustAsk(quint16 order, bool justHeard) const { return missed || ((on & order) && !justHeard); }
    bool Stops(quint16 order) const { return perhaps & ~order; }
    quint16 Late(quint16 order) const { return order & ~on; }  // what has not got through yet

    void Sent(quint16 order) {  // it may have heard that
        on &= order;
        perhaps |= order;
    }
    void Taken(quint16 order) {
        on = perhaps = order;
        missed = 0;
    }
    void Told(quint16 outputs) {
        const quint16 missing = on & ~outputs;
        if (std::exchange(missed, missing) != missing) return;  // one answer may be garbled
        Taken(outputs);
        if (missing) Lose(missing);
    }
    // It has been away for long. A start that could not reach it is no order any more: nobody reckons with it.
    void WasAway(quint16 order) { Lose(Late(order)); }

    bool HasLost() const { return lost.has_value(); }
    quint16 TakeLost() { return *std::exchange(lost, {}); }  // what had been ordered on until then

private:
    void Lose(quint16 outputs) { lost = lost.value_or(0) | outputs; }

    quint16 on = 0, perhaps = 0;  // for sure, and at most
    quint16 missed = 0;           // has been found off once
    std::optional<quint16> lost;  // with its power, and the machines have not been told yet
};
