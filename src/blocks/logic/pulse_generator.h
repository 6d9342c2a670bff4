#pragma once

#include "blocks/drives/discrete_output.h"

// Switches its output on and off in turn while it is told to: a given number of times or without end.
class TPls final : public TFBType<TPls, TDoFB> {
public:
    qint32 CntPrj = 0, Cnt = 0, Tm0 = 0, Tm1 = 0;
    TBool ShowStatus, Status, StartImmediately;
    TIn<TBool> Control;

    static TTypeDesc Describe();
    void Start() override;
    void Serve() override;

private:
    void ServeSeries();
    void Rest();
    void Switch(bool on);

    bool level = false, before = false;
    TTickTimer levelTimer;
};
