#include "blocks/families.h"
#include "blocks/opc/opc_blocks.h"
#include "engine/registry.h"

void RegisterOpcTypes() {
    RegisterFBTypes<TFBOPCParam, TFBOPCRead, TFBOPCGroup, TFBOPCRefGroup>();
}
