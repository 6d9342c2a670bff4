#include "blocks/drives/calculated_unit.h"
#include "blocks/drives/gate_valve.h"
#include "blocks/drives/motor.h"
#include "blocks/drives/sequenced_unit.h"
#include "blocks/drives/starter_motor.h"
#include "blocks/drives/transfer_switch.h"
#include "blocks/families.h"
#include "engine/registry.h"

void RegisterDriveTypes() {
    RegisterFBType<TMotor>();
    RegisterFBType<TMtr2>();
    RegisterFBType<TMtr3>();
    RegisterFBType<TVLV2>();
    RegisterFBAlias<TVLV2>({fkUlu, 19});
    RegisterFBType<TABP>();
    RegisterFBType<TSfcUlu>();
    RegisterFBType<TCalcUlu>();
}
