#include "blocks/register.h"

#include "blocks/cement/portion_queue.h"
#include "blocks/logic/set_output.h"
#include "engine/device.h"
#include "engine/registry.h"

void RegisterBlocks() {
    RegisterFBType<TDevice>();
    RegisterFBType<TAgr>();
    RegisterFBType<TSetD>();
    RegisterFBType<TFBPortion>();
    RegisterBlockCatalogue();
}
