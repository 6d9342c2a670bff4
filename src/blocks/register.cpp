#include "blocks/register.h"

#include "blocks/families.h"
#include "blocks/st_library/library.h"
#include "engine/device.h"
#include "engine/registry.h"
#include "ports/types.h"

void RegisterBlocks() {
    if (FindFBType(TDevice::StaticInfo().Key)) return;
    RegisterBlockCatalogue();
    RegisterTypeGroups();
    RegisterPortTypes();
    RegisterAggregateTypes();
    RegisterAnalogTypes();
    RegisterArchitectureTypes();
    RegisterCalcTypes();
    RegisterCementTypes();
    RegisterBasinTypes();
    RegisterBasinManagerTypes();
    RegisterMillTypes();
    RegisterDataTypes();
    RegisterDataLinkTypes();
    RegisterDoserTypes();
    RegisterDriveTypes();
    RegisterLogicTypes();
    RegisterModuleTypes();
    RegisterMonitorTypes();
    RegisterOpcTypes();
    RegisterOperatorTypes();
    RegisterRegulationTypes();
    RegisterVectorTypes();
    RegisterStLibrary();
}
