#include "blocks/aggregates/module_basket.h"
#include "blocks/aggregates/table_aggregate.h"
#include "blocks/aggregates/unit_aggregate.h"
#include "blocks/families.h"
#include "engine/aggregate.h"
#include "engine/device.h"
#include "engine/registry.h"

void RegisterAggregateTypes() {
    RegisterFBType<TDevice>();
    RegisterFBType<TAgr>();
    RegisterFBType<TTableAgr>();
    RegisterFBType<TUluAgr>();
    RegisterFBType<TIOAgr>();
    RegisterFBType<TDesignAgr>();
}
