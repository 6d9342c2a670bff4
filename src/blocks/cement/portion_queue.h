#pragma once

#include "engine/fb.h"

// The slurry portions on their way to a horizontal basin, in arrival order, each a vector of component values.
class TFBPortion final : public TFBType<TFBPortion, TFBObj> {
public:
    quint8 NSamples = 0, NPrecGB = 0;
    TFB* Vector = nullptr;

    static TTypeDesc Describe();
    void Constructed() override {
        MenuMask = 0x3FFF;
        SureMenuMask = 80;
    }
    void Start() override { NSamples = NPrecGB = 0; }
};
