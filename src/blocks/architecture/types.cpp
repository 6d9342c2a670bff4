#include "blocks/architecture/architectures.h"
#include "blocks/architecture/platform.h"
#include "blocks/architecture/settings_link.h"
#include "blocks/families.h"
#include "engine/registry.h"

void RegisterArchitectureTypes() {
    RegisterFBTypes<TFBArchNoLow, TArchGremt, TASCV, TIPodd, TFBIs7188, TFBSettingsLink>();
}
