// Each family of blocks lists its types in the types.cpp of its folder.
#pragma once

void RegisterAggregateTypes();
void RegisterAnalogTypes();
void RegisterArchitectureTypes();
void RegisterCalcTypes();
void RegisterCementTypes();
void RegisterBasinTypes();
void RegisterBasinManagerTypes();
void RegisterMillTypes();
void RegisterDataTypes();
void RegisterDataLinkTypes();
void RegisterDoserTypes();
void RegisterDriveTypes();
void RegisterLogicTypes();
void RegisterModuleTypes();
void RegisterMonitorTypes();
void RegisterOpcTypes();
void RegisterOperatorTypes();
void RegisterRegulationTypes();
void RegisterVectorTypes();

void RegisterBlockCatalogue();
void RegisterTypeGroups();
