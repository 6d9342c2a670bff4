// The form of the air flow meter: its limits and the geometry of its plate, the flow, and what is wrong with it.
#pragma once

#include "forms/core/fb_props.h"

class TAirMtrProps final : public TFbProps {
    void Build() override;
    void BuildTunings();
    void BuildAlarms();
};
