#include "blocks/families.h"
#include "blocks/regulation/pid.h"
#include "blocks/regulation/pid_low.h"
#include "blocks/regulation/regulating_valve.h"
#include "blocks/regulation/valve_limits.h"
#include "blocks/regulation/valve_simulator.h"
#include "engine/registry.h"

void RegisterRegulationTypes() {
    RegisterFBType<TPid>();
    RegisterFBType<TPidLow>();
    RegisterFBType<TIVC>();
    RegisterFBType<TIvcI>();
    RegisterFBType<TIvcLim>();
}
