// The forms of the pulse generator and of the discrete point.
#pragma once

#include "forms/core/fb_props.h"

class TPlsProps final : public TFbProps {
    void Build() override;
};

class TDPointProps final : public TFbProps {
    void Build() override;
};
