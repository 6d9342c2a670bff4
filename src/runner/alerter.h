// The alerter: counts the alarms that stand, lists them, sounds them until somebody acknowledges.
#pragma once

class TClientDataCache;

void CreateAlerter(TClientDataCache& cache);  // only when the settings switch it on
void ShowAlerter();
void FreeAlerter();
