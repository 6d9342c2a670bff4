// The trust mode of one reference of the live block, as simulation pages offer it: a choice takes effect at once.
#pragma once

#include "forms/core/choice_box.h"
#include "forms/core/plant_access.h"

class TTrustRefFrame final : public TChoiceBox {
public:
    TTrustRefFrame(TPlantAccess& access, TFB& fb, int ref);
    void Refresh();  // hides it when the reference has no trust mode, or this node does not know it

private:
    TPlantAccess& access;
    TFB& fb;
    const int ref;
};
