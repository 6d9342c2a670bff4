// Modules without hardware: their inputs come from a project that simulates the plant, and their outputs go there. The
// controller's companion carries the values; the pass here takes them in and hands them on.
#pragma once

#include "blocks/modules/dispatcher.h"

// One pass over the modules of a dispatcher, in the place of its own exchange. Returns its Ok.
bool ServeIOImitation(TFBDisp& dispatcher);

// Stands in the simulating project where the simulated one has a real dispatcher, and gives the modules that one's
// identity.
class TFBDispImit final : public TFBType<TFBDispImit, TFBDisp> {
public:
    qint16 ReplacedSubtype = 0, ReplacedType = 0;

    static TTypeDesc Describe();
    void PresServe() override;
    quint16 DispType() const override { return quint16(ReplacedType); }
    quint16 DispSubtype() const override { return quint16(ReplacedSubtype); }
    TModuleChoices UnitTypeList(const TFBIO* module) const override;
    TModuleChoices Prop1Values(const TFBIO& module) const override;
    TModuleChoices Prop2Values(const TFBIO& module) const override;
    int MaxChannels(const TFBIO& module) const override { return module.Channels; }
    bool Feature4() const override { return true; }
};

constexpr TFBKey kyImitator{fkDispatcher, 13};
