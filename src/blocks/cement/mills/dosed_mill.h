// A mill with its doser. The grade chosen in its menu gives the limits of the two analyses that the operator enters.
#pragma once

#include "engine/aggregate.h"

class TTrvMill final : public TFBType<TTrvMill, TAgr> {
public:
    TAgr* Marks = nullptr;

    static TTypeDesc Describe();
    void Constructed() override;
    int FixedMemberCount() const override { return driver; }
    void Serve() override;

private:
    enum TMember { gradeMenu = 1, finenessInput, gypsumInput, driver };

    void TakeLimits();
    void SetLimits(TMember input, float low, float high);
};
