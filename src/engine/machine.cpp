#include "engine/machine.h"

#include "engine/device.h"

namespace {

struct TListener {
    bool GoesByMachines;
    QSet<const TFB*> Asked;

    bool HasHeard(const TDevice& from, TFBAddr address) {
        const TFB* fb = address ? from.FBByAddr(address) : nullptr;
        if (!fb || Asked.contains(fb) || fb->Device()->TurnedOff) return true;
        Asked.insert(fb);
        if (fb->Kind == fkModule) return fb->Ok;
        if (const auto* machine = dynamic_cast<const TMachine*>(fb)) return !GoesByMachines || machine->KnowsItsState();
        return std::ranges::all_of(fb->Refs, [&](TFBAddr a) { return HasHeard(*fb->Device(), a); });
    }
};

}  // namespace

bool HasHeard(const TFB& who, std::span<const TFBAddr> named) {
    constexpr quint32 longEnough = 1000;
    const TDevice& from = *who.Device();
    if (from.SinceFirstScan.Elapsed() > longEnough) return true;
    const auto* machine = dynamic_cast<const TMachine*>(&who);
    TListener listener{!machine || machine->KnowsItsState(), {&who}};
    return std::ranges::all_of(named, [&](TFBAddr a) { return listener.HasHeard(from, a); });
}
