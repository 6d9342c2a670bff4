#include "blocks/cement/manager/air_meter.h"
#include "blocks/cement/manager/basin_kinds.h"
#include "blocks/cement/manager/basin_manager.h"
#include "blocks/cement/manager/participant_queue.h"
#include "blocks/cement/manager/sink_simulator.h"
#include "blocks/cement/manager/transport_link.h"
#include "blocks/cement/manager/work_basin.h"
#include "blocks/families.h"
#include "engine/registry.h"

void RegisterBasinManagerTypes() {
    RegisterFBTypes<THorSilo, TVertSilo, TAgitatorSilo, TVirtualSilo, TWrkSilo, TSiloComplex>();
    RegisterFBTypes<TFBQMdl, TShlamSinkSimulator, TFBSequence, TAirMtr>();
}
