#include "startup/plant_link.h"

TPlantLink::TPlantLink() : Cache(TClientOptions::FromSettings()), source(Cache), installed(&source) {}

TPlantLink::~TPlantLink() {
    Cache.Stop();
    NotifyTags(false);
}
