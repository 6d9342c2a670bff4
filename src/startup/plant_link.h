// A program's way to the master server of its default project. While one exists, it is the data source of all frames.
#pragma once

#include "exchange/data_cache.h"
#include "frames/plant_source.h"
#include "startup/detail_door.h"

class TPlantLink {
public:
    TPlantLink();  // by PlantSettings; Cache.Start() begins to look for the server
    ~TPlantLink();

    TClientDataCache Cache;

private:
    TPlantSource source;
    TDataSourceScope installed;
    TDetailDoor door{source, Cache};
};
