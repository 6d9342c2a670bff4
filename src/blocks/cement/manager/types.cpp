#include "blocks/cement/manager/air_meter.h"
#include "blocks/cement/manager/participant_queue.h"
#include "blocks/cement/manager/silo_complex.h"
#include "blocks/cement/manager/silo_kinds.h"
#include "blocks/cement/manager/sink_simulator.h"
#include "blocks/cement/manager/transport_link.h"
#include "blocks/cement/manager/work_silo.h"
#include "blocks/families.h"
#include "engine/registry.h"

void RegisterBasinManagerTypes() {
    RegisterFBTypes<THorSilo, TVertSilo, TAgitatorSilo, TVirtualSilo, TWrkSilo, TSiloComplex>();
    RegisterFBTypes<TFBQMdl, TShlamSinkSimulator, TFBSequence, TAirMtr>();
}
