#include "plant/cycle.h"

#include "archive/hour_file.h"
#include "base/scoped.h"
#include "base/shift_list.h"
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
    project.TEPIntervalEnded = false;
    project.Start();
    seen = CachedNow();
    hour = HourStart(seen);
    const bool knows = project.LastServed > 0;
    if (!knows && !project.StoodLong) return;                  // nothing has outlived anything
    if (HourStart(project.LastServed) != hour) EndInterval();  // sums of an hour that is over, or that nobody knows
    if (knows) seen = std::min(seen, project.LastServed);      // the blocks are told of the shifts in between
}

// The sums begin anew.
void TPlantCycle::EndInterval() {
    const TScoped ended(project.TEPIntervalEnded, true);
    project.ResetTEPs();
}

// A project may have a program that tells of its shifts: only what was raised here is lowered here.
void TPlantCycle::FollowClock() {
    if (std::exchange(endsShift, false)) project.ShiftEnd = false;
    if (std::exchange(beginsShift, false)) project.ShiftBegin = false;
    project.TEPIntervalEnded = false;
    constexpr double minute = 1.0 / 1440;
    const TDateTime now = CachedNow();
    if (now <= seen && seen - now < minute) return;  // a clock that is put right a little ends nothing twice
    const TDateTime before = std::exchange(seen, now);
    project.TEPIntervalEnded = std::exchange(hour, HourStart(now)) != hour;
    if (!project.Shifts) return;
    const TShiftList::TChange change = project.Shifts->ChangeBetween(before, now);
    if (change.Ends && !project.ShiftEnd) project.ShiftEnd = endsShift = true;
    if (change.Begins && !project.ShiftBegin) project.ShiftBegin = beginsShift = true;
}

void TPlantCycle::Step() {
    if (stopped) return;
    const TProjectDataLock locked(project);  // a doser's thread uses its port between the cycles
    const TWatchedCycle watched;
    EndLineWork();
    // A controller spends its first cycle on becoming the master: no block would hear.
    if (std::exchange(begun, true)) FollowClock();
    project.Seconds.NextCycle();
    if (CycleHook) Guarded(u"CycleHook", nullptr, CycleHook);
    BeginServeTime();
    for (int n = 1; project.Dev(n); ++n) Guarded(u"TDevice.Serve", project.Dev(n), [&] { project.Dev(n)->Serve(); });
    if (project.TEPIntervalEnded) EndInterval();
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
