// External simulation: another project, whose file name begins with "_", stands in for the field inputs and outputs of
// this one's controllers. Each controller then has a companion, and waits for it. What blocks see of the companion is
// in companion.h; here is what the controller and the program see.
#pragma once

#include <functional>
#include <memory>

#include "engine/companion.h"

class TDevice;

// Set for the whole process, before its project starts.
inline bool ExternalSimulation = false;
inline bool SimulationOverSharedMemory = false;  // otherwise over UDP

class TServedCompanion : public TCompanion {
public:
    virtual void Allow(bool allowed) = 0;    // told in every cycle what CanImit says
    virtual bool Serve() = 0;                // gives Linked
    virtual void Forget(const TFB& fb) = 0;  // the block leaves the project
};

// The two halves of a controller's cycle, by which the simulating side computes its first outputs.
struct TControllerPasses {
    std::function<void()> Aggregates, PreServe;
};

// Installed by the room that has DataLink.
inline std::unique_ptr<TServedCompanion> (*MakeCompanion)(TDevice& dev, TControllerPasses passes) = nullptr;
