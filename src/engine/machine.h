// The machines of the plant, as those see them who go by what they do.
#pragma once

#include <functional>

#include "engine/declare.h"

// Tells how the plant stands: a module by its signals, a machine by its state.
class TPlantTeller {
public:
    virtual ~TPlantTeller() = default;

    virtual bool KnowsItsState() const { return true; }  // since its start it has found that out
};

// A block that switches machines on and off, be it a drive, a pair of them, a pump or a doser. The module behind its
// outputs tells it what has become of them.
class TMachine : public TPlantTeller {
public:
    using TOutputs = std::function<bool(const TOut<TBool>&)>;  // whether one is among them

    virtual TBool* Directive() { return nullptr; }  // by which programs start and stop it
    // What a sequence has said before it knew its state. It starts nothing then, but a stop counts.
    virtual void ToldUnheard(bool /*on*/) {}

    // A module has told for the first time since the server's start which of its outputs are on.
    virtual void TakeOverOutputs(const TOutputs& /*areOn*/) {}
    // A module had lost its power, so whatever ran on its outputs has fallen off. Some had been ordered on; they hold
    // their orders still, and are written when the blocks have been served once more.
    virtual void ModuleLost(const TOutputs& /*its*/, const TOutputs& /*orderedOn*/) {}
    // One of these turns it over with each push, so before that it must know how its machine stands.
    virtual bool IsPushedBy(const TOutputs& /*these*/) const { return false; }
    // Since then contacts have changed, and the module has not been told to push yet. It will be when the blocks have
    // been served once more.
    virtual void PushIsLate() {}
};

// After a start of the server the plant is heard bit by bit: modules, controllers, machines. What has not been heard
// yet seems to stand. So whoever goes by others asks here whether all has been heard that it names, directly or through
// programs, and waits until then: ten seconds at most, since something may be away for long.
// A machine that is about to find its own state needs no other for that.
bool HasHeard(const TFB& who, bool machinesToo = true);
