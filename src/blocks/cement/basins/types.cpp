#include "blocks/cement/basins/tech_card.h"
#include "blocks/families.h"
#include "engine/registry.h"

void RegisterBasinTypes() {
    RegisterFBType<TBCTechCard>();
}
