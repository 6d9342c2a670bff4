// One feeder of a doser line: the share that the operator enters for it, and what the instrument reports of it. Its
// driver fills the fields and clears Edited.
#pragma once

#include "blocks/operator/operator_interface.h"

class TFeeder final : public TFBType<TFeeder, TInterf> {
public:
    quint8 St = 0;  // TFeederStatusBit
    float FB = 0, CmpPercent = 0, LoadPercent = 0, Mass = 0, HourMass = 0;
    float MAX_OUTPUT = 0, EdVal = 0, XBMin = 0, XBMax = 0, Mass_old = 0;

    TFeeder() { Ilock = false; }
    static TTypeDesc Describe();
    void Serve() override;
    void ResetTEPField(int n) override;
    QString CheckConfig() override;
};
