#include "blocks/families.h"
#include "engine/registry.h"

void RegisterBasinManagerTypes() {}
