#include "trends/register.h"

#include "frames/kernel/registry.h"
#include "trends/archive_trend.h"
#include "trends/live_trend.h"

void RegisterTrends() {
    RegisterClass({TRTTrend::Info, PalettePage::Plant, u"График"});
    RegisterClass({THistTrend::Info, PalettePage::Plant, u"Архивный график"});
}
