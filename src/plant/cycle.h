// Drives a project as the node that runs it: started once, then one cycle of every controller per step. By the plant's
// clock it ends the accounting interval with each full hour, and tells the blocks for one cycle that a shift ends or
// begins.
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
    void FollowClock();
    void EndInterval();

    TProject& project;
    TDateTime hour = 0, seen = 0;  // the hour whose sums are kept; until when the clock has been followed
    TDateTime told = 0;            // when a shift was last told to end or to begin
    TTickTimer interval;           // since the sums began
    bool away = false;             // nobody has served the plant since the clock was seen
    bool endsShift = false, beginsShift = false;
    bool begun = false, stopped = false;
    TTickTimer sinceCompiled;  // what faults have switched off
    int toCompile = 0;         // the GlobalId with which the next cycle goes on; 0: all have had their turn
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
