#pragma once

#include "engine/param_vector.h"

// The factors from which regulating valves make their diagnostic zones, held in one place for many valves.
class TIvcLim final : public TFBType<TIvcLim, TFBVectorBase> {
public:
    static TTypeDesc Describe();
    void Constructed() override;
    float Factor(QStringView zone) { return At<float>(StaticInfo().FieldNamed(zone)); }
};
