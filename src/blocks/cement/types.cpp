#include "blocks/cement/portion_queue.h"
#include "blocks/families.h"
#include "engine/registry.h"

void RegisterCementTypes() {
    RegisterFBType<TFBPortion>();
}
