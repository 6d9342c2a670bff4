// The forms of a doser line: one feeder, and the driver of them all.
#pragma once

#include "forms/core/fb_props.h"

class TFeederProps final : public TFbProps {
    void Build() override;
};

class TDriverProps final : public TFbProps {
    void Build() override;
    void BuildTunings();
    void BuildStatus();
    void BuildAlarms();
};
