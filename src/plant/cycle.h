// Drives a project as the node that runs it: started once, then one cycle of every controller per step.
#pragma once

#include "engine/project.h"

class TPlantCycle {
public:
    explicit TPlantCycle(TProject& project);  // starts it
    ~TPlantCycle() { project.OnStopServe = {}; }
    TPlantCycle(const TPlantCycle&) = delete;
    void Step();  // does nothing once a block has asked to stop
    bool Stopped() const { return stopped; }

private:
    TProject& project;
    TTickTimer tepTimer;
    bool stopped = false;
};

// The clock that scenarios step by hand.
class TSteppedClock {
public:
    TSteppedClock();
    ~TSteppedClock();
    static quint32 Tick;

private:
    TTickSource before;
};
