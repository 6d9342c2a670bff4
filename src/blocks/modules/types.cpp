#include "blocks/families.h"
#include "blocks/modules/channel_sets.h"
#include "blocks/modules/dcon_bus.h"
#include "blocks/modules/imitation.h"
#include "blocks/modules/isa_boards.h"
#include "blocks/modules/slot_boards.h"
#include "engine/registry.h"

void RegisterModuleTypes() {
    RegisterFBTypes<TFBIOBoolInp, TFBIOBoolOut, TFBIOFltInp, TFBIOFltOut, TFBIORealInp, TFBIORealOut>();
    RegisterFBTypes<TFBDisp7188, TFBDispImit>();
    RegisterFBTypes<TFBDisp8000, TFBDisp8024, TFBDisp8017, TFBShowLed>();
    RegisterFBTypes<TFBDispA821, TFBDispP48D, TFBDispDO32, TFBDispDI32, TFBDispU96, TFBDispAI16, TFBDisp7122>();
}
