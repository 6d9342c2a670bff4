#include "blocks/families.h"
#include "blocks/operator/inputs.h"
#include "blocks/operator/menus.h"
#include "blocks/operator/operator_interface.h"
#include "engine/registry.h"

void RegisterOperatorTypes() {
    RegisterFBType<TInterf>();
    RegisterFBType<TFBBtn>();
    RegisterFBType<TFBMenuSt>();
    RegisterFBType<TFBMenuDin>();
    RegisterFBType<TFBStrMenu>();
    RegisterFBType<TCommonMenu>();
    RegisterFBType<TFBInpFP>();
    RegisterFBType<TFBInpInt>();
    RegisterFBType<TFBInpStr>();
}
