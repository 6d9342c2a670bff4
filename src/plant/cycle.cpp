#include "plant/cycle.h"

#include <cmath>

#include "archive/hour_file.h"
#include "base/log.h"
#include "base/scoped.h"
#include "base/shift_list.h"
#include "engine/cycle_hooks.h"
#include "engine/line_work.h"
#include "engine/profile.h"
#include "st/project_compiler.h"
#include "st/run_watch.h"

namespace {

constexpr quint32 ticksInHour = 360'000;

}  // namespace

TPlantCycle::TPlantCycle(TProject& project) : project(project) {
    const TProjectScope bound(&project);
    project.TEPInterval = 3600;
    project.OnStopServe = [this] { stopped = true; };
    CompileSwitchedOff(project);
    sinceCompiled.Start();
    project.TEPIntervalEnded = false;
    project.ShiftBegin = false;  // an image that was saved in such a cycle would tell of it for ever
    project.ShiftEnd = false;
    project.Start();
    seen = CachedNow();
    hour = HourStart(seen);
    interval.StartAt(qint32((seen - hour) * 24 * ticksInHour));
    const bool isKnown = project.LastServed > 0;
    // Sums of an hour that is over. After a clock was put back nobody knows of which they are.
    if (isKnown ? HourStart(project.LastServed) != hour : project.StoodLong) EndInterval();
    if (!isKnown || project.LastServed >= seen) return;
    seen = project.LastServed;  // the blocks are told of the shifts in between
    away = true;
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
    const TDateTime now = CachedNow(), before = std::exchange(seen, now);

    // In autumn an hour comes twice. When the clock is set near a full hour, a few minutes are no interval.
    const bool newHour = std::exchange(hour, HourStart(now)) != hour || before - now > 0.5 / 24;
    project.TEPIntervalEnded = newHour && interval.Elapsed() > ticksInHour / 12;
    if (project.TEPIntervalEnded) interval.Start();
    if (!project.Shifts) return;

    // A clock that is put back comes once more to what has been told; whole days are only another date. One that leaps
    // ahead was wrong before, and the shift goes on.
    constexpr double leap = 4.0 / 24;
    if (told > now) told -= std::floor(told - now + leap);
    if (!std::exchange(away, false) && now - before > leap) return;
    const TShiftList::TChange change = project.Shifts->ChangeBetween(std::max(before, told), now);
    if (change.Ends || change.Begins) told = now;
    if (change.Ends && !project.ShiftEnd) project.ShiftEnd = endsShift = true;
    if (change.Begins && !project.ShiftBegin) project.ShiftBegin = beginsShift = true;
}

void TPlantCycle::Step() {
    if (stopped) return;
    const TProjectDataLock locked(project);  // a doser's thread uses its port between the cycles
    const TWatchedCycle watched;
    EndLineWork();
    if (constexpr quint32 minute = 6000; toCompile == 0 && sinceCompiled.Elapsed() >= minute) {
        sinceCompiled.Start();
        toCompile = 1;
    }
    if (toCompile != 0) {
        constexpr int atOnce = 2;
        const TMutedMessages told;  // what does not compile
        toCompile = CompileSwitchedOff(project, toCompile, atOnce);
    }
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
