#include "blocks/families.h"
#include "blocks/monitors/form_monitors.h"
#include "engine/registry.h"

void RegisterMonitorTypes() {
    RegisterFBTypes<TFBListMon, TFBGUIMon, TFBArchMon>();
}
