#include "blocks/datalink/link_blocks.h"
#include "blocks/families.h"
#include "engine/registry.h"

void RegisterDataLinkTypes() {
    RegisterFBTypes<TFBDataConf, TFBDataLinkRead, TFBDataLinkRefRead, TFBDataLinkWrite, TFBDataLinkRefWrite>();
}
