// A block that switches machines on and off, be it a drive, a pair of them, a pump or a doser. The module behind its
// outputs tells it what has become of them, and whoever orders it about asks first whether it knows its state.
#pragma once

#include <functional>

#include "engine/declare.h"

class TMachine {
public:
    using TOutputs = std::function<bool(const TOut<TBool>&)>;  // whether one is among them

    virtual ~TMachine() = default;

    // Since its start it has found out whether its machine runs.
    virtual bool KnowsItsState() const { return true; }

    // A module has told that some outputs are on which the server had not switched on since its start.
    virtual void TakeOverOutputs() {}
    // A module had lost its power, so whatever ran on its outputs has fallen off. Some had been ordered on; they hold
    // their orders still, and are written when the blocks have been served once more.
    virtual void ModuleLost(const TOutputs& /*its*/, const TOutputs& /*orderedOn*/) {}
    // One of these turns it over with each push, so before that it must know how its machine stands.
    virtual bool IsPushedBy(const TOutputs& /*these*/) const { return false; }
    // Since these were switched on contacts have changed, and their module has not been told yet. It will be when the
    // blocks have been served once more.
    virtual void OutputsLate(const TOutputs& /*late*/) {}
};
