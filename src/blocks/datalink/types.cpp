#include "blocks/datalink/companion.h"
#include "blocks/datalink/imitation_port.h"
#include "blocks/datalink/link_blocks.h"
#include "blocks/families.h"
#include "engine/registry.h"

void RegisterDataLinkTypes() {
    RegisterFBTypes<TFBDataConf, TFBDataLinkRead, TFBDataLinkRefRead, TFBDataLinkWrite, TFBDataLinkRefWrite>();
    RegisterFBType<TImitPort>();
    MakeCompanion = [](TDevice& dev, TControllerPasses passes) -> std::unique_ptr<TServedCompanion> {
        return std::make_unique<TDDev>(dev, std::move(passes));
    };
}
