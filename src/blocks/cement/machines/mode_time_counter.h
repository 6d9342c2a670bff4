// Counts the seconds that a doser works by hand and automatically in the accounting interval.
#pragma once

#include "engine/fb.h"

class TManAutoCounter final : public TFBType<TManAutoCounter, TFB> {
public:
    float AutoModeInHour = 0, ManModeInHour = 0;
    TIn<TBool> Manual, Working;

    static TTypeDesc Describe();
    void Serve() override;
    void ResetTEPField(int n) override;
};
