// What the blocks of a controller see of its companion, which exchanges their inputs and outputs with a project that
// simulates the plant.
#pragma once

class TFB;

class TCompanion {
public:
    virtual ~TCompanion() = default;

    bool Linked = false;          // both directions are established
    bool OutputsAllowed = false;  // changed outputs may be handed on now

    virtual bool ChangedFlagFor(const TFB& fb) const = 0;  // data has just come for the level on which fb lives
    virtual void MarkFBChanged(const TFB& fb) = 0;         // its outputs shall go out at once
};
