#pragma once

#include <array>

#include "engine/fb.h"

// The small regulator for programs of the lower level: an incremental PID law that measures its own cycle. Others read
// its output field. To try it without a plant it can regulate a built-in model of one.
class TPidLow final : public TFBType<TPidLow, TFBObj> {
public:
    TBool Sim, InvPID;
    float KP = 1, TI = 10, TD = 0.2f, KFF = 0, Sigin = 0, Sigout = 0;
    quint8 TimeBase = 1;
    float SP = 0, PV = 0, FB_PID = 0, FF = 0, OP = 0, TS = 0;

    static TTypeDesc Describe();
    void Serve() override;
    bool SetsGoing(int n, const TFieldValue&) const override { return IsField<&TPidLow::OP>(n); }

private:
    void Regulate();
    void ServeModel(double unit);

    TIn<float> valueIn, setPointIn, feedbackIn, forwardIn;
    TTickTimer stepTimer;
    float error = 0, dPV = 0, dOP = 0, previousPV = 0, previousFF = 0;
    bool starting = false;
    std::array<float, 4> delay{};  // a step takes a tick at least, so the dead time of 3 ticks never fills more
};
