#pragma once

#include "engine/fb.h"

// Measures how fast a change comes back: it switches an output that is wired, perhaps through other systems, to an
// input, and switches again as soon as the input follows.
class TFBPing final : public TFBType<TFBPing, TFB> {
public:
    quint16 Count = 0, Count30sec = 0;
    quint32 Loops = 0, Loops30sec = 0;  // their fields show the lower half
    TIn<TBool> DI;
    TOut<TBool> DO;

    static TTypeDesc Describe();
    void Start() override;
    void Serve() override;

private:
    void Toggle();

    TBool lastDI, lastDO;
    TTickTimer window;
};
