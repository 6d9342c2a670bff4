#include "blocks/calc/alarm_modifier.h"
#include "blocks/calc/calc_template.h"
#include "blocks/calc/calculator.h"
#include "blocks/calc/data_calculator.h"
#include "blocks/calc/data_procedure.h"
#include "blocks/calc/declarator.h"
#include "blocks/calc/sequence.h"
#include "blocks/calc/sequence_step.h"
#include "blocks/families.h"
#include "engine/registry.h"

void RegisterCalcTypes() {
    RegisterFBType<TDCV>();
    RegisterFBType<TACV>();
    RegisterFBType<TSCV>();
    RegisterFBType<TBHKU>();
    RegisterFBType<TFBDataCalc>();
    RegisterFBType<TFBDataProc>();
    RegisterFBType<TDataClass>();
    RegisterFBType<TDataExample>();
    RegisterFBType<TDeclare>();
    RegisterFBType<TFBSfc>();
    RegisterFBType<TFBSFCBlk>();
    RegisterFBType<TFBAlm>();
    RegisterFBType<TEnumAlm>();
    RegisterDataProcedures();
    InstallAlarmModifiers();
}
