// A plant with a block of every type there is.
#pragma once

#include "engine/project.h"
#include "engine/registry.h"

inline void BuildEverything(TProject& project) {
    TDevice& dev = project.AddDevice(1);
    TAgr* agr = nullptr;
    const auto addAggregate = [&](TFBKey key) {
        TFBPtr made = CreateRegisteredFB(dev, {dev.ChildCount() + 1, 0}, key);
        agr = static_cast<TAgr*>(made.release());
        dev.SetAgr(agr->AgrNo, TFBOwner<TAgr>(agr));
        agr->InitFields();
        agr->SetName(u"A%1"_s.arg(agr->AgrNo));
    };
    for (const TFBTypeReg* reg : AllFBTypes())
        if (reg->Key.Kind == fkAggregate) addAggregate(reg->Key);
    addAggregate({fkAggregate, 1});
    for (const TFBTypeReg* reg : AllFBTypes()) {
        if (reg->Key.Kind == fkAggregate || reg->Key.Kind == fkController) continue;
        TFB* fb = agr->AddMember(CreateRegisteredFB(dev, {agr->AgrNo, agr->ChildCount() + 1}, reg->Key));
        fb->InitFields();
        fb->SetName(u"B%1"_s.arg(fb->Index));
    }
}
