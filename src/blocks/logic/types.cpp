#include "blocks/families.h"
#include "blocks/logic/control_timer.h"
#include "blocks/logic/discrete_point.h"
#include "blocks/logic/group_mode.h"
#include "blocks/logic/logic_condition.h"
#include "blocks/logic/ping.h"
#include "blocks/logic/pulse_generator.h"
#include "blocks/logic/set_output.h"
#include "blocks/logic/speed_meter.h"
#include "engine/registry.h"

void RegisterLogicTypes() {
    RegisterFBType<TSetD>();
    RegisterFBType<TOR>();
    RegisterFBType<TAND>();
    RegisterFBType<TGroupMode>();
    RegisterFBType<TDPoint>();
    RegisterFBType<TPls>();
    RegisterFBType<TFBCtrlTimer>();
    RegisterFBType<TFBPing>();
    RegisterFBType<TSpeedMeter>();
}
