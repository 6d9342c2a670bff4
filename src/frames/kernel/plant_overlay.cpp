#include "frames/kernel/plant_overlay.h"

#include <QScopeGuard>

#include "frames/kernel/component.h"

namespace {

std::vector<TPropState> PresentStates(const TComponent& c) {
    return PropStates(c, c.Class().Fresh(), c.Class());
}

}  // namespace

// A property that no longer has the value that the plant gave it has been changed by the engineer: he dragged the
// element, or a layout moved it.
std::vector<TPropState> TPlantOverlay::Designed() const {
    std::vector<TPropState> states = PresentStates(owner);
    for (const TCovered& c : covered)
        if (states[c.Index] == c.Live) states[c.Index] = c.Designed;
    return states;
}

const TValue* TPlantOverlay::DesignedValue(const TPlace& place) const {
    for (const TCovered& c : covered)
        if (c.Live.Prop == place.Prop && c.Live.Object == place.Object &&
            c.Live.Value == place.Prop->Get(*place.Object))
            return &c.Designed.Value;
    return nullptr;
}

void TPlantOverlay::Cover(const std::function<void()>& bind) {
    const std::vector<TPropState> designed = Designed();
    const auto note = qScopeGuard([&, alive = TComponentPtr(&owner)] {  // a bind that throws may have changed some
        if (!alive) return;
        const std::vector<TPropState> live = PresentStates(owner);
        covered.clear();
        for (size_t i = 0; i < live.size(); ++i)
            if (live[i] != designed[i]) covered.push_back({i, designed[i], live[i]});
    });
    bind();
}

// Values go back as they come from a file. One setter may change another property (a font ends ParentFont, a value
// makes a caption), so a second round mends what the first one disturbed.
void TPlantOverlay::Lift(const std::function<void()>& forget) {
    const std::vector<TPropState> designed = Designed();
    covered.clear();
    forget();
    owner.SetReading(true);
    const auto done = qScopeGuard([&] { owner.SetReading(false); });
    for (int round = 0; round < 2; ++round) {
        const std::vector<TPropState> present = PresentStates(owner);
        if (present == designed) return;
        for (size_t i = 0; i < designed.size(); ++i)
            if (present[i].Value != designed[i].Value && !designed[i].Value.IsNull())
                SetValue(owner, owner.Class(), designed[i].Name, designed[i].Value);
    }
}
