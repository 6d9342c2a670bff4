#include "blocks/register.h"

#include "blocks/cement/portion_queue.h"
#include "blocks/drives/motor.h"
#include "blocks/drives/starter_motor.h"
#include "blocks/logic/set_output.h"
#include "engine/data_container.h"
#include "engine/device.h"
#include "engine/registry.h"

void RegisterBlocks() {
    RegisterFBType<TDevice>();
    RegisterFBType<TAgr>();
    RegisterFBType<TFBData>();
    RegisterFBType<TSetD>();
    RegisterFBType<TMotor>();
    RegisterFBType<TMtr2>();
    RegisterFBType<TMtr3>();
    RegisterFBType<TFBPortion>();
    RegisterBlockCatalogue();
}
