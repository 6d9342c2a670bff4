// A controller has at most one architecture block. In every cycle, before the aggregates are served, it decides in the
// controller's place whether this is the master, whether the lower level is reached and whether outputs may be driven.
#pragma once

#include "blocks/calc/calculator.h"
#include "ports/port.h"

// A controller without a lower level. Its logic settles for some scans before the outputs are switched on.
class TFBArchNoLow final : public TFBType<TFBArchNoLow, TFB> {
public:
    quint16 OutputDelay = 10;

    static TTypeDesc Describe();
    void Start() override { Device()->CanLocalOutput = false; }
    void PresServe() override;
};

// A controller that reaches its lower level over several channels: the link is lost only when all of them are.
class TArchGremt final : public TFBType<TArchGremt, TFB> {
public:
    static TTypeDesc Describe() { return {{fkArchitecture, 2}, fbUpperOnly}; }
    void Start() override;
    void PresServe() override;

private:
    std::vector<TFBAddr> channels;  // no pointers: a port may be removed while the controller runs
};

// A program decides.
class TASCV final : public TFBType<TASCV, TFBCalc> {
public:
    TASCV();
    static TTypeDesc Describe();
    void PresServe() override { TFBCalc::Serve(); }
    void Serve() override {}
};
