// The life of a machine with discrete signals. They are wired to the server itself, or to modules in a cabinet.
#pragma once

#include "lives/cabinet.h"
#include "lives/life.h"

class TFBData;

class TWiredLife : public TLife {
protected:
    // The fields of the block "A.W": wires, an interlock, an inner fault, the code of a sensor, the key for work at the
    // machine itself, and its breaker.
    enum TWire { wrOut1 = 1, wrOut2, wrIn1, wrIn4 = wrIn1 + 3, wrStop, wrFault, wrCode, wrLocal, wrReady };

    // The text begins the plant and its aggregate "A"; the kind adds its blocks.
    TWiredLife(const TFate& fate, bool inCabinet, bool hasInputs);
    QString Out(int n) const { return outputs + u".DO%1"_s.arg(n); }  // as references name them
    QString In(int n) const { return inputs + u".DI%1"_s.arg(n); }

    virtual void Machine() = 0;  // its 1/100 s, between its wires
    bool Voltage(int output) const;
    void Signal(int input, bool on);
    void Code(quint16 code);
    bool Powered() const { return Now() >= std::max(Cabinet.Dead, switchedOff); }
    bool Wired() const { return ServerRuns() && Cabinet.Answers() && Now() >= heardAt; }
    TBool& Wire(int n) const;  // while the server runs
    // The line has been in order for so long that every output has been asked.
    bool Calm() const { return Now() - disturbed > 1000; }
    void Served() override;
    void Work() final;

    TCabinet Cabinet;
    quint32 workedThere = 0, switchedOff = 0;  // until then

private:
    const bool inCabinet, hasInputs, hearsLate;
    TFBData* wires = nullptr;
    TCrossPort* line = nullptr;
    QString outputs = u"A.W"_s, inputs = u"A.W"_s;
    quint32 disturbed = 0, heardAt = 0;
    int outputAddress = 3, inputAddress = 3;
};
