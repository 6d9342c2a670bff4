#include "blocks/modules/imitation.h"

#include "base/format.h"
#include "blocks/modules/channel_sets.h"
#include "engine/device.h"
#include "engine/profile.h"

namespace {

constexpr int sendingsCounter = 4;  // of a block's statistics

// The companion has written the raw word or the channels already.
void TakeImitatedInputs(TFBIO& module, bool firstPass, bool arrived) {
    module.DataArrived = false;
    if (!firstPass && !(arrived && qint64(module.StateTimer.Elapsed()) >= module.MinNoServe)) return;
    module.StateTimer.Start();
    if (!arrived) return;
    module.DataArrived = true;
    if (module.Type != ioDI) return;
    auto& inputs = static_cast<TFBIOBoolInp&>(module);
    inputs.SetRawWord(inputs.RawWord);
}

bool HandOnImitatedOutputs(TFBIO& module) {
    if (!module.ChannelsChanged()) return false;
    if (module.Type == ioDO) {
        auto& outputs = static_cast<TFBIOBoolOut&>(module);
        outputs.RawWord = outputs.Word ^ outputs.Inverse;
    }
    module.MarkChannelsSent();
    AddFBStatistic(module.GlobalId(), sendingsCounter, 1);
    return true;
}

TModuleChoices OnlyChoice(const QString& caption, int value) {
    return {caption, {{QString::number(value), value}}, value};
}

}  // namespace

bool ServeIOImitation(TFBDisp& dispatcher) {
    TCompanion* companion = dispatcher.Device()->Companion.get();
    const bool arrived = !companion || companion->ChangedFlagFor(dispatcher);
    const bool send = !companion || companion->OutputsAllowed;
    const bool noData = companion && !companion->Linked;
    const bool firstPass = !dispatcher.Ok;
    if (!firstPass && !arrived && !send) return true;

    dispatcher.NoDatas = noData ? dispatcher.ModuleCount() : 0;
    bool sent = false;
    for (TFBIO* module : dispatcher.Modules()) {
        if (firstPass) module->Ok = true;
        module->Al_NoData = noData;
        if (!module->IsOutputModule())
            TakeImitatedInputs(*module, firstPass, arrived);
        else if (send && HandOnImitatedOutputs(*module))
            sent = true;
    }
    if (sent && companion) companion->MarkFBChanged(dispatcher);
    dispatcher.Ok = !noData;
    return dispatcher.Ok;
}

TTypeDesc TFBDispImit::Describe() {
    using T = TFBDispImit;
    return {
        kyImitator,
        fbLink,
        {F<&T::ReplacedSubtype>(u"DispKind"_s, u"Подтип диспетчера, который заменяет этот имитатор"_s, dtAutoProject),
         F<&T::ReplacedType>(u"DispType"_s, u"Тип диспетчера, который заменяет этот имитатор"_s, dtAutoProject)}};
}

void TFBDispImit::PresServe() {
    if (RunsElsewhere()) {
        Ok = true;
        TFB::PresServe();
    } else {
        ServeIOImitation(*this);
    }
}

TModuleChoices TFBDispImit::UnitTypeList(const TFBIO* module) const {
    const int model = module ? module->UnitType : 0;
    return {.Items = {{Format(u"Тип %d", model), model}}};
}

TModuleChoices TFBDispImit::Prop1Values(const TFBIO& module) const {
    return OnlyChoice(u"Свойство 1"_s, module.Prop1);
}

TModuleChoices TFBDispImit::Prop2Values(const TFBIO& module) const {
    return OnlyChoice(u"Свойство 2"_s, module.Prop2);
}
