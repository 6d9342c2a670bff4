#pragma once

#include "engine/field_vector.h"

struct TLimited : TInput<float> {
    float Min = 0, Max = 0;
    TBool AL_Min, AL_Max;
    float Lim = 0;
};

// Keeps a value between two limits of its own and tells when it has reached one.
class TFBMinMax final : public TFBVector<TFBMinMax, TLimited> {
public:
    static TVectorDesc Describe();
    void ServeElement(TLimited& e);
};
