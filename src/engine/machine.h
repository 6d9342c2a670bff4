// A block that switches machines on and off, be it a drive, a pair of them, a pump or a doser. The module behind its
// outputs tells it what has become of them, and whoever orders it about asks first whether it knows its state.
#pragma once

#include <functional>
#include <span>

#include "engine/declare.h"

class TMachine {
public:
    using TOutputs = std::function<bool(const TOut<TBool>&)>;  // whether one is among them

    virtual ~TMachine() = default;

    // Since its start it has found out whether its machine runs. Until then it takes no orders from programs.
    virtual bool KnowsItsState() const { return true; }
    virtual TBool* Directive() { return nullptr; }  // by which programs start and stop it

    // A module has told for the first time since the server's start which of its outputs are on.
    virtual void TakeOverOutputs(const TOutputs& /*areOn*/) {}
    // A module had lost its power, so whatever ran on its outputs has fallen off. Some had been ordered on; they hold
    // their orders still, and are written when the blocks have been served once more.
    virtual void ModuleLost(const TOutputs& /*its*/, const TOutputs& /*orderedOn*/) {}
    // Since these were switched on contacts have changed, and their module has not been told yet. It will be when the
    // blocks have been served once more.
    virtual void OutputsLate(const TOutputs& /*late*/) {}
};

// After a start of the server the plant is heard bit by bit: modules, controllers, machines. What has not been heard
// yet seems to stand. So whoever goes by others asks here whether all has been heard that they are, directly or through
// programs, and waits until then: ten seconds at most, since something may be away for long.
bool HasHeard(const TFB& who, std::span<const TFBAddr> named);
// The same for a machine that is about to find its own state. It needs no other for that.
bool HasHeardModules(const TFB& machine);
