#include "blocks/cement/basins/basin_complex.h"
#include "blocks/cement/basins/basin_shape.h"
#include "blocks/cement/basins/mechanism.h"
#include "blocks/cement/basins/tech_card.h"
#include "blocks/families.h"
#include "engine/registry.h"

void RegisterBasinTypes() {
    RegisterFBTypes<TRawSilo, TRawSilo2, TBCTechCard, TBasComplex, TMechSt>();
}
