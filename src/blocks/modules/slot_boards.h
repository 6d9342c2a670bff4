// The boards in the eight slots of a controller's own rack, and the lamps on its front. The controller's program works
// them; here they are only described and checked. A module's UnitNo is its slot.
#pragma once

#include "blocks/modules/dispatcher.h"

// Discrete boards. One with inputs and outputs, or with 32 channels, is two modules: groups 0 and 1, by Prop1.
struct TFBDisp8000 final : TFBType<TFBDisp8000, TFBDisp> {
    static TTypeDesc Describe() { return {{fkDispatcher, 10}, fbLink}; }
    TModuleChoices UnitTypeList(const TFBIO* module) const override;
    TModuleChoices Prop1Values(const TFBIO& module) const override;
    int MaxChannels(const TFBIO& module) const override;
    int NumberChannels(TFBIO& module) const override;
    bool Feature2(const TFBIO* module) const override;
    QString CheckConfig() override;
};

struct TFBDisp8024 final : TFBType<TFBDisp8024, TFBDisp> {
    static TTypeDesc Describe() { return {{fkDispatcher, 11}, fbLink}; }
    TModuleChoices Prop1Values(const TFBIO&) const override;
    int MaxChannels(const TFBIO& module) const override;
    QString CheckConfig() override;
};

struct TFBDisp8017 final : TFBType<TFBDisp8017, TFBDisp> {
    static TTypeDesc Describe() { return {{fkDispatcher, 12}, fbLink}; }
    TModuleChoices UnitTypeList(const TFBIO*) const override;
    TModuleChoices Prop1Values(const TFBIO&) const override;
    void ModuleStarted(TFBIO& module) override;
    int MaxChannels(const TFBIO& module) const override;
    bool Feature2(const TFBIO*) const override { return true; }
    QString CheckConfig() override;
};

struct TFBShowLed final : TFBType<TFBShowLed, TFB> {
    TBool Auto, Led1, Led2, Led3;
    quint8 Seg1 = 0, Seg2 = 0, Seg3 = 0, Seg4 = 0, Seg5 = 0;

    static TTypeDesc Describe();
};
