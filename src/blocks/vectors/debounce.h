#pragma once

#include "engine/field_vector.h"

struct TDebounced : TInput<TBool> {
    quint16 Delay = 0;
    quint8 FType = 0;
    TBool Filtr;

    TBool Raw;
    TTickTimer Pause;
};

// Passes a contact on after it has rested for a while; either edge may pass at once.
class TFBFltr final : public TFBVector<TFBFltr, TDebounced> {
public:
    static TVectorDesc Describe();
    void Start() override;
    void ServeElement(TDebounced& e);
};
