#include "engine/machine.h"

#include "engine/device.h"

namespace {

bool HasWaitedEnough(const TFB& who) {
    constexpr quint32 longEnough = 1000;
    TTickTimer& served = who.Device()->SinceFirstScan;
    if (served.Elapsed() <= longEnough) return false;
    served.Stop();  // it would come round to 0 in some months
    return true;
}

bool IsHeard(const TDevice& from, TFBAddr address, QSet<const TFB*>& asked) {
    const TFB* fb = address ? from.FBByAddr(address) : nullptr;
    if (!fb || asked.contains(fb) || fb->Device()->TurnedOff) return true;
    asked.insert(fb);
    if (const auto* teller = dynamic_cast<const TPlantTeller*>(fb)) return teller->KnowsItsState();
    return std::ranges::all_of(fb->Refs, [&](TFBAddr a) { return IsHeard(*fb->Device(), a, asked); });
}

}  // namespace

bool HasHeard(const TFB& who, std::span<const TFBAddr> named) {
    if (HasWaitedEnough(who)) return true;
    QSet<const TFB*> asked{&who};
    return std::ranges::all_of(named, [&](TFBAddr a) { return IsHeard(*who.Device(), a, asked); });
}

bool HasHeardModules(const TFB& machine) {
    return HasWaitedEnough(machine) || std::ranges::all_of(machine.Refs, [&](TFBAddr a) {
               const TFB* fb = a ? machine.Device()->FBByAddr(a) : nullptr;
               return !fb || fb->Kind != fkModule || dynamic_cast<const TPlantTeller&>(*fb).KnowsItsState();
           });
}
