#include "engine/machine.h"

#include "engine/device.h"

namespace {

bool IsHeard(const TFB& who, bool machinesToo, QSet<const TFB*>& asked) {
    return std::ranges::all_of(who.Refs, [&](TFBAddr a) {
        const TFB* fb = a ? who.Device()->FBByAddr(a) : nullptr;
        if (!fb || asked.contains(fb) || fb->Device()->TurnedOff) return true;
        asked.insert(fb);
        const auto* teller = dynamic_cast<const TPlantTeller*>(fb);
        if (!teller) return IsHeard(*fb, machinesToo, asked);
        return teller->KnowsItsState() || (!machinesToo && dynamic_cast<const TMachine*>(fb));
    });
}

}  // namespace

bool HasHeard(const TFB& who, bool machinesToo) {
    constexpr quint32 longEnough = 1000;
    QSet<const TFB*> asked{&who};
    return who.Device()->SinceFirstScan.Elapsed() > longEnough || IsHeard(who, machinesToo, asked);
}
