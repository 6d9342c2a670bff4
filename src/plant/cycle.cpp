#include "plant/cycle.h"

TPlantCycle::TPlantCycle(TProject& project) : project(project) {
    const TProjectScope bound(&project);
    project.Start();
}

void TPlantCycle::Step() {
    const TProjectScope bound(&project);
    for (int n = 1; project.Dev(n); ++n) Guarded(u"TDevice.Serve", project.Dev(n), [&] { project.Dev(n)->Serve(); });
}

quint32 TSteppedClock::Tick = 0;

TSteppedClock::TSteppedClock() : before(TickSource) {
    Tick = 0;
    TickSource = [] { return Tick & TickMask; };
}
TSteppedClock::~TSteppedClock() {
    TickSource = before;
}
