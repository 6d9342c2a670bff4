#include "runner/alerter.h"

void CreateAlerter(TClientDataCache&) {}
void ShowAlerter() {}
void FreeAlerter() {}
