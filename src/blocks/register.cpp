#include "blocks/register.h"

#include "blocks/aggregates/module_basket.h"
#include "blocks/aggregates/table_aggregate.h"
#include "blocks/aggregates/unit_aggregate.h"
#include "blocks/analog/analog_input.h"
#include "blocks/analog/composite_point.h"
#include "blocks/analog/derivative.h"
#include "blocks/analog/integrator.h"
#include "blocks/analog/sensor_simulator.h"
#include "blocks/analog/set_point.h"
#include "blocks/calc/alarm_modifier.h"
#include "blocks/calc/calc_template.h"
#include "blocks/calc/calculator.h"
#include "blocks/calc/data_procedure.h"
#include "blocks/calc/declarator.h"
#include "blocks/calc/sequence_step.h"
#include "blocks/cement/portion_queue.h"
#include "blocks/data/containers.h"
#include "blocks/data/copier.h"
#include "blocks/data/data_input.h"
#include "blocks/data/route_table.h"
#include "blocks/data/shifts.h"
#include "blocks/drives/calculated_unit.h"
#include "blocks/drives/gate_valve.h"
#include "blocks/drives/motor.h"
#include "blocks/drives/sequenced_unit.h"
#include "blocks/drives/starter_motor.h"
#include "blocks/drives/transfer_switch.h"
#include "blocks/logic/control_timer.h"
#include "blocks/logic/discrete_point.h"
#include "blocks/logic/group_mode.h"
#include "blocks/logic/logic_condition.h"
#include "blocks/logic/ping.h"
#include "blocks/logic/pulse_generator.h"
#include "blocks/logic/set_output.h"
#include "blocks/logic/speed_meter.h"
#include "blocks/operator/inputs.h"
#include "blocks/operator/menus.h"
#include "blocks/regulation/pid.h"
#include "blocks/regulation/pid_low.h"
#include "blocks/regulation/regulating_valve.h"
#include "blocks/regulation/valve_simulator.h"
#include "blocks/st_library/library.h"
#include "blocks/vectors/conversions.h"
#include "blocks/vectors/debounce.h"
#include "blocks/vectors/limits.h"
#include "blocks/vectors/masks.h"
#include "blocks/vectors/pulses.h"
#include "blocks/vectors/reference_vector.h"
#include "blocks/vectors/running_time.h"
#include "blocks/vectors/universal_vector.h"
#include "engine/data_container.h"
#include "engine/device.h"
#include "engine/registry.h"

void RegisterBlocks() {
    if (FindFBType(TDevice::StaticInfo().Key)) return;
    RegisterFBType<TDevice>();
    RegisterFBType<TAgr>();
    RegisterFBType<TTableAgr>();
    RegisterFBType<TUluAgr>();
    RegisterFBType<TIOAgr>();
    RegisterFBType<TDesignAgr>();
    RegisterFBType<TFBData>();
    RegisterFBType<TSetD>();
    RegisterFBType<TMotor>();
    RegisterFBType<TMtr2>();
    RegisterFBType<TMtr3>();
    RegisterFBType<TVLV2>();
    RegisterFBAlias<TVLV2>({fkUlu, 19});
    RegisterFBType<TABP>();
    RegisterFBTypes<TSfcUlu, TCalcUlu>();
    RegisterFBType<TAsp>();
    RegisterFBType<TIAPoint>();
    RegisterFBType<TAIntegr>();
    RegisterFBType<TSAPoint>();
    RegisterFBType<TDerAP>();
    RegisterFBType<TIAOut>();
    RegisterFBType<TSimAP>();
    RegisterFBType<TPid>();
    RegisterFBType<TPidLow>();
    RegisterFBType<TIVC>();
    RegisterFBType<TIvcI>();
    RegisterFBType<TIvcLim>();
    RegisterFBType<TInterf>();
    RegisterFBType<TFBBtn>();
    RegisterFBType<TFBMenuSt>();
    RegisterFBType<TFBMenuDin>();
    RegisterFBType<TFBInpFP>();
    RegisterFBType<TFBInpInt>();
    RegisterFBType<TFBInpStr>();
    RegisterFBType<TFBStrMenu>();
    RegisterFBType<TCommonMenu>();
    RegisterFBType<TFBPortion>();
    RegisterFBType<TDCV>();
    RegisterFBType<TACV>();
    RegisterFBType<TSCV>();
    RegisterFBType<TBHKU>();
    RegisterFBType<TFBDataCalc>();
    RegisterFBType<TFBDataProc>();
    RegisterFBType<TDataClass>();
    RegisterFBType<TDataExample>();
    RegisterFBType<TFBSfc>();
    RegisterFBType<TFBSFCBlk>();
    RegisterFBTypes<TDeclare, TFBAlm, TEnumAlm>();
    RegisterDataProcedures();
    InstallAlarmModifiers();
    RegisterStLibrary();

    RegisterFBTypes<TOR, TAND, TGroupMode, TDPoint, TPls, TFBCtrlTimer, TFBPing, TSpeedMeter>();
    RegisterFBTypes<TFBDataInp, TFBCopy, TFBICopy, TFBTabStr, TFBDataRef, TMarshTab, TFBShift>();
    RegisterFBTypes<TFBUniVector, TFBRefVector, TFBVSet>();
    RegisterFBTypes<TFBTOn, TFBOnTime, TFBSOnTime, TFBLCnt, TFBCnt2, TFBInvE, TFBEnumOR, TFBSetOR, TFBSetAND, TFBMinMax,
                    TFBFltr, TFBI2W, TFBW2I>();
    RegisterBlockCatalogue();
}
