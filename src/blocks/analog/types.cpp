#include "blocks/analog/analog_input.h"
#include "blocks/analog/composite_point.h"
#include "blocks/analog/derivative.h"
#include "blocks/analog/integrator.h"
#include "blocks/analog/sensor_simulator.h"
#include "blocks/analog/set_point.h"
#include "blocks/families.h"
#include "engine/registry.h"

void RegisterAnalogTypes() {
    RegisterFBType<TAsp>();
    RegisterFBType<TIAPoint>();
    RegisterFBType<TAIntegr>();
    RegisterFBType<TSAPoint>();
    RegisterFBType<TDerAP>();
    RegisterFBType<TIAOut>();
    RegisterFBType<TSimAP>();
}
