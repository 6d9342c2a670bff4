// In the designer an element shows the plant's values, and may put them into any of its published properties: a bar's
// Value, a button's Enabled, a label's Width. The overlay notices which properties a bind has changed and keeps what
// the engineer had given them; that is what files, the clipboard and the inspector get. Elements do nothing for it.
#pragma once

#include "frames/kernel/properties.h"

class TPlantOverlay {
public:
    explicit TPlantOverlay(TComponent& owner) : owner(owner) {}

    void Cover(const std::function<void()>& bind);           // what this changes is the plant's
    void Lift(const std::function<void()>& forget);          // runs this, then puts the engineer's values back
    std::vector<TPropState> Designed() const;                // every property as the engineer has it
    const TValue* DesignedValue(const TPlace& place) const;  // of one that the plant has changed, else null

private:
    struct TCovered {
        size_t Index;  // in the list of all properties
        TPropState Designed, Live;
    };

    TComponent& owner;
    std::vector<TCovered> covered;
};
