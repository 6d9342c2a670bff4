// One function a folder: every class there that a frame file may name.
#pragma once

#include "frames/kernel/registry.h"

TClasses LibraryClasses();
TClasses IndicatorClasses();
TClasses PictureClasses();
TClasses EquipmentClasses();
TClasses OperatorClasses();
TClasses FieldClasses();
TClasses NavigationClasses();
TClasses CellClasses();
