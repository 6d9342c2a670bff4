#include "blocks/data/containers.h"
#include "blocks/data/copier.h"
#include "blocks/data/data_input.h"
#include "blocks/data/route_table.h"
#include "blocks/data/script_player.h"
#include "blocks/data/shifts.h"
#include "blocks/data/sql_writer.h"
#include "blocks/families.h"
#include "engine/data_container.h"
#include "engine/registry.h"

void RegisterDataTypes() {
    RegisterFBType<TFBData>();
    RegisterFBType<TFBDataInp>();
    RegisterFBType<TFBCopy>();
    RegisterFBType<TFBICopy>();
    RegisterFBType<TFBTabStr>();
    RegisterFBType<TFBDataRef>();
    RegisterFBType<TMarshTab>();
    RegisterFBType<TFBShift>();
    RegisterFBType<TSQLWriter>();
    RegisterFBType<TFBSimulator>();
}
