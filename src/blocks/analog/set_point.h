#pragma once

#include "blocks/analog/channel.h"

// An analog set point that an output follows step by step, or a saw-tooth that climbs to it again and again.
class TAsp final : public TFBType<TAsp, TFB> {
public:
    TBool Follow = true;
    quint16 SP = 0, PV = 0, ZH = 5, TZH = 150;
    TChannel AOut;

    static TTypeDesc Describe();
    void Serve() override;
    bool SetsGoing(int n, const TFieldValue&) const override { return IsField<&TAsp::PV>(n); }

protected:
    const TFieldInfo* OwnFieldInfo(int n) const override;

private:
    TTickTimer stepTimer;
    bool reached = false;
};
