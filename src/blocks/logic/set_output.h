#pragma once

#include "engine/fb.h"

// Latches a discrete output: one condition sets it, another or the end of a pulse resets it.
class TSetD final : public TFBType<TSetD, TFBObj> {
public:
    qint32 TImp = 0;
    TBool Status;
    TOut<TBool> Output;
    TIn<TBool> SetOn, ResetOn;

    static TTypeDesc Describe();
    void Start() override { Status = false; }
    void Serve() override;

private:
    TTickTimer pulse;
};
