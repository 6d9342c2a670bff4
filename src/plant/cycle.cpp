#include "plant/cycle.h"

#include "engine/cycle_hooks.h"
#include "engine/line_work.h"
#include "engine/profile.h"
#include "st/project_compiler.h"
#include "st/run_watch.h"

TPlantCycle::TPlantCycle(TProject& project) : project(project) {
    const TProjectScope bound(&project);
    project.TEPInterval = 3600;
    project.OnStopServe = [this] { stopped = true; };
    CompileSwitchedOff(project);
    project.Start();
    tepTimer.Start();
}

void TPlantCycle::Step() {
    if (stopped) return;
    const TProjectDataLock locked(project);  // a doser's thread uses its port between the cycles
    const TWatchedCycle watched;
    EndLineWork();
    project.TEPIntervalEnded = tepTimer.Elapsed() >= quint32(project.TEPInterval) * 100;
    project.Seconds.NextCycle();
    if (CycleHook) Guarded(u"CycleHook", nullptr, CycleHook);
    BeginServeTime();
    for (int n = 1; project.Dev(n); ++n) Guarded(u"TDevice.Serve", project.Dev(n), [&] { project.Dev(n)->Serve(); });
    if (!project.TEPIntervalEnded) return;
    project.ResetTEPs();
    tepTimer.Start();
}

quint32 TSteppedClock::Tick = 0;

TSteppedClock::TSteppedClock() : before(TickSource) {
    Tick = 0;
    TickSource = [] { return Tick & TickMask; };
    SetCachedNow(JoinDateTime({2008, 3, 15, 12}));  // shifts and stamps come out the same on every day
}
TSteppedClock::~TSteppedClock() {
    TickSource = before;
}
